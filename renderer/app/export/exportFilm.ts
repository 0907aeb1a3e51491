import { t } from '../../../packages/app-core/i18n/translator';
import type { Project } from '../../../src/core/model/project';
import type { MadeFile } from '../../bridge/exportFile';
import { openMediaUrl } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { runMediaJob } from '../../bridge/mediaJob';
import type { VideoExportOptions } from '../../media/export/exportVideo';
import { exportVideo } from '../../media/export/exportVideo';
import { exportWav } from '../../media/export/exportWav';
import { SourceFrameCache } from '../../media/frames/sourceFrameCache';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { withReadableOriginals } from './originals';
import type { RunningExport } from './runExport';
import { runExport } from './runExport';

const GIF = /\.gif$/i;
/** Frames a second. */
export const GIF_RATE = 15;

/** Frames a second of a film. */
export function rateOf(project: Project): number {
  const { num, den } = seqOf(project).settings.timebase;
  return num / den;
}

/** Does something with decoded pictures of its own: the preview keeps all of its. */
async function withFrames<Result>(work: (frames: SourceFrameCache) => Promise<Result>): Promise<Result> {
  const frames = new SourceFrameCache(openMediaUrl);
  try {
    return await work(frames);
  } finally {
    frames.dispose();
  }
}

const temporaryPath = async (job: RunningExport, ending: string): Promise<string> =>
  `${await invokeMain<string>('project:proxyDir')}/${job.id}.${ending}`;

function filmTo(path: string, project: Project, options: VideoExportOptions, job: RunningExport): Promise<MadeFile> {
  return job.inTurn(() => withFrames(async (frames) => {
    const film = await withReadableOriginals(project, job);
    const file = await job.openFile(path);
    await exportVideo({ project: film, sequence: seqOf(film) }, options, {
      frames, sink: file, onProgress: job.reportFrames, isCancelled: job.isCancelled,
    });
    return file.finish();
  }));
}

/**
 * Exports a film as it is now into a video file, or a GIF when the target is one. Resolves when it has ended; how it
 * ended stands in the store.
 */
export async function runVideoExport(project: Project, target: string, options: VideoExportOptions, label: string): Promise<void> {
  const total = Math.max(1, filmLength(seqOf(project)));
  await runExport({ target, preset: label, total, rate: rateOf(project) }, async (job) => {
    if (!GIF.test(target)) return filmTo(target, project, options, job);
    const { output: film } = await filmTo(await temporaryPath(job, 'movri-gif.webm'), project, options, job);
    job.removeLater(film);
    job.beginStage(t('making the GIF'));
    return runMediaJob({
      input: film, output: target, video: { encoder: 'gif', fps: GIF_RATE }, audio: { mode: 'none' },
    }, job.reportShare, job.isCancelled);
  });
}

/** Exports a film's sound as it is now into an MP3 file, at a loudness in LUFS or as it is mixed. */
export async function exportSoundOnly(project: Project, target: string, loudness?: number): Promise<void> {
  await runExport({ target, preset: t('Sound only, MP3'), total: 100 }, async (job) => {
    const { output: sound } = await withFrames(async (frames) => {
      const file = await job.openFile(await temporaryPath(job, 'wav'));
      await exportWav({ project, sequence: seqOf(project) }, { loudness }, {
        frames, sink: file, onProgress: job.reportShare, isCancelled: job.isCancelled,
      });
      return file.finish();
    });
    job.removeLater(sound);
    return runMediaJob({
      input: sound, output: target, video: { mode: 'none' }, audio: { encoder: 'libmp3lame', bitrateKbps: 192 },
    }, (share) => job.reportShare(0.9 + 0.1 * share), job.isCancelled);
  });
}
