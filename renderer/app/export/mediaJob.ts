import { callHelper } from '../../bridge/helper';

/** What a helper job turns a file into. */
export interface MediaJobSpec {
  input: string;
  output: string;
  video: { mode: 'none' } | { encoder: 'gif'; fps: number } | { encoder: 'libvpx-vp9'; quality: number; maxHeight: number };
  audio: { mode: 'none' } | { encoder: 'libopus' | 'libmp3lame'; bitrateKbps: number };
}

export interface MadeFile {
  /** Where it went: the wanted name may have been taken. */
  output: string;
  bytes: number;
}

interface MediaJobStatus extends Partial<MadeFile> {
  state: string;
  /** 0 to 1. */
  progress?: number;
  message?: string;
}

const ASK_MS = 250;

/**
 * Runs a media job of the helper to its end and closes it, whatever happens. Once `isCancelled` answers true, the job is
 * cancelled, and this fails.
 */
export async function runMediaJob(
  spec: MediaJobSpec, report: (progress: number) => void = () => undefined, isCancelled: () => boolean = () => false,
): Promise<MadeFile> {
  const { job } = await callHelper<{ job: number }>('media.job.start', { spec });
  try {
    for (;;) {
      if (isCancelled()) throw new Error('cancelled');
      const status = await callHelper<MediaJobStatus>('media.job.status', { job });
      if (status.state === 'done') return { output: status.output ?? spec.output, bytes: status.bytes ?? 0 };
      if (status.state === 'failed' || status.state === 'cancelled') throw new Error(status.message || status.state);
      report(status.progress ?? 0);
      await new Promise((wait) => { setTimeout(wait, ASK_MS); });
    }
  } finally {
    // Closing a job that still runs ends it.
    await callHelper('media.job.close', { job }).catch(() => undefined);
  }
}
