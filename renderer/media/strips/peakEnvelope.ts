import { mediaReaderFor } from '../reading/mediaReaders';
import { readPeaks } from '../reading/soundService';
import type { Queued } from './workQueue';
import { WorkQueue } from './workQueue';

/** Values a second. */
export const PEAKS_PER_SECOND = 50;
/** Quieter sounds are not blown up to the full height. */
const QUIETEST = 0.05;

const queue = new WorkQueue<Float32Array>(2);

async function envelopeOf(path: string): Promise<Float32Array | null> {
  const { facts, url } = await mediaReaderFor(path);
  if (!facts.hasAudio) return null;
  const peaks = await readPeaks({ url, peakSeconds: 1 / PEAKS_PER_SECOND });
  if (peaks.length === 0) return null;
  const loudest = peaks.reduce((most, peak) => Math.max(most, peak), QUIETEST);
  return peaks.map((peak) => peak / loudest);
}

/** The loudest sample, 0 to 1, in each fiftieth of a second of a file; null for one without sound that can be decoded. */
export const requestPeakEnvelope = (path: string): Queued<Float32Array | null> => queue.ask(path, () => envelopeOf(path));

export const peakEnvelope = (path: string): Promise<Float32Array | null> => requestPeakEnvelope(path).value;
