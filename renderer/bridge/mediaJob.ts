import type { SentFailure } from '../../packages/app-core/i18n/messageError';
import { translateValue } from '../../packages/app-core/i18n/translator';
import type { MadeFile } from './exportFile';
import { faultIn } from './faults';
import { callHelper } from './helper';

/** What a helper job turns a file into. */
export interface MediaJobSpec {
  input: string;
  output: string;
  video: { mode: 'none' } | { encoder: 'gif'; fps: number } | { encoder: 'libvpx-vp9'; quality: number; maxHeight: number };
  audio: { mode: 'none' } | { encoder: 'libopus' | 'libmp3lame'; bitrateKbps: number };
}

interface MediaJobStatus extends Partial<MadeFile>, Partial<SentFailure> {
  state: string;
  /** 0 to 1. */
  progress?: number;
}

const ASK_MS = 200;

/**
 * Runs a media job of the helper to its end and closes it, whatever happens. Once `isCancelled` answers true, the job is
 * cancelled, and this fails, unless the file was finished by then.
 */
export async function runMediaJob(
  spec: MediaJobSpec, report: (progress: number) => void = () => undefined, isCancelled: () => boolean = () => false,
): Promise<MadeFile> {
  const { job } = await callHelper<{ job: number }>('media.job.start', { spec });
  try {
    for (;;) {
      const { state, progress = 0, output, bytes = 0, message, values } = await callHelper<MediaJobStatus>('media.job.status', { job });
      if (state === 'done' || output !== undefined) return { output: output ?? spec.output, bytes };
      if (state === 'failed' || state === 'cancelled') throw new Error(message ? translateValue(message, values) : state);
      if (isCancelled()) await callHelper('media.job.cancel', { job });
      else report(progress);
      await new Promise((wait) => { setTimeout(wait, ASK_MS); });
    }
  } finally {
    await callHelper('media.job.close', { job }).catch(faultIn('media.job.close'));
  }
}

/** Makes a JPEG of a photo that can only be seen by a copy. Whatever ending `output` has, the answer tells where it is. */
export const copyPhoto = (input: string, output: string, ...run: [report?: (progress: number) => void, isCancelled?: () => boolean]): Promise<MadeFile> =>
  runMediaJob({ input, output, video: { encoder: 'libvpx-vp9', quality: 0, maxHeight: 0 }, audio: { mode: 'none' } }, ...run);
