import type { ExportJob, FilePicture, ToneStretch } from '../../../../src/core/export/exportJob';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { sentPixels, sentSize } from '../../../../src/core/export/pictures';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { framesToSeconds } from '../../../../src/core/time/rational';
import type { Film } from '../../../audio/soundMixer';
import { faultIn } from '../../../bridge/faults';
import { placeInFile } from '../../../media/export/copyingCamera';
import { heardWithCopies, withCopies, withOriginals } from '../../../media/export/editingCopies';
import type { FrameRange } from '../../../media/export/filmedFrames';
import { openedLayers } from '../../../media/export/planarMix';
import type { Shot } from '../../../media/frames/shot';
import { graphOfShot } from '../../../media/frames/shot';
import { clipEnd, heardClips } from '../../../model/timeline/lookup';
import { loadFonts } from '../../../render/overlay/fonts';
import { otherFilesOf } from '../../../render/files/projectFiles';
import { host } from '../../core/host/hostAdapter';
import { getState } from '../../core/store/store';
import { exportRenderer } from './exportDrawer';
import { dropFilm, keepFilm } from './frameServer';

export interface WantedExport extends Film, FrameRange {
  id: string;
  /** With the full path of the film. */
  settings: ExportSettings;
}

/** Every file that a project and an export are made of. */
function filesOf(project: Project, { effects: { ruzudodLook, imageOverlay } }: ExportSettings): string[] {
  const files = [
    project.path, ruzudodLook?.lookFile, imageOverlay?.path, ...otherFilesOf(project),
    ...Object.values(project.items).flatMap(({ media, proxyPath }) => [media?.path, proxyPath]),
  ];
  return [...new Set(files)].filter((file) => file != null && file !== '') as string[];
}

/** Where a file has the lowest picture that a film begins with. */
function firstPlace(shot: Shot, start: number): FilePicture | undefined {
  const first = openedLayers(graphOfShot(shot, start))[0]?.source;
  return first && placeInFile(shot, first);
}

function tonesIn({ project, sequence, start, end }: Film & FrameRange): ToneStretch[] {
  const seconds = (frame: number) => framesToSeconds(Math.min(Math.max(frame, start), end) - start, sequence.settings.timebase);
  const tones = heardClips(sequence).filter(({ enabled, itemId }) => enabled && project.items[itemId ?? '']?.kind === 'bars-tone');
  return tones.map((clip) => ({ from: seconds(clip.start), to: seconds(clipEnd(clip)) }));
}

/** While a person still chooses how a film is made, its letters are read, and the main process looks into its first file. */
export function expectExport(project: Project, sequence: Sequence, start: number): void {
  void loadFonts();
  const { frameWidth: width, frameHeight: height } = sequence.settings;
  const first = firstPlace({ project, sequence, width, height }, start);
  if (first) void host.exports.expect(first.path).catch(faultIn('exports.expect'));
}

/**
 * Hands a film to the render queue. Its pictures and sound are those of the moment, whatever is edited or opened until it is
 * made. Fails with the reason when the queue refuses it. `ended`: the job as it ended, which never fails.
 */
export async function queueExport({ id, settings, ...range }: WantedExport): Promise<{ ended: Promise<ExportJob> }> {
  const { project, sequence, start, end } = range;
  const size = sentSize(sequence.settings, settings);
  const renderer = exportRenderer();
  const pixels = renderer === 'software' ? 'rgba' : sentPixels(settings);
  const drawn = settings.useProxies ? withCopies(project) : project;
  const heard = settings.useProxies ? heardWithCopies(project, getState().lostFiles) : withOriginals(project);
  const ended = keepFilm(id, { ...range, project: drawn, heard, settings, size, pixels, renderer });
  try {
    await host.exports.start({
      id, sequenceId: sequence.id, settings, startFrame: start, endFrame: end, renderWidth: size.width, renderHeight: size.height,
      pixels, timebase: sequence.settings.timebase, reads: filesOf(project, settings),
      begins: firstPlace({ project: drawn, sequence, ...size }, start), tones: tonesIn(range),
    });
  } catch (error) {
    dropFilm(id);
    throw error;
  }
  return { ended };
}
