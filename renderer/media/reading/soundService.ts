import { askWorker } from '../../audio/mix/portCalls';
import type { ReadSound } from '../../audio/types';
import type { PeaksQuestion, SamplesQuestion, SoundQuestion } from './soundFile';

/** A worker decodes the sound of files: changing its rate would hold up the page. */
const openWorker = () => new Worker(new URL('./sound.worker.ts', import.meta.url), { type: 'module' });
const ask = askWorker<SoundQuestion>(openWorker);
/** Whoever listens or exports doesn't wait until the waveforms of a film that was just opened are drawn. */
const askForPeaks = askWorker<SoundQuestion>(openWorker);

let version = 0;

/** Lets the sound of every file be opened anew. */
export const forgetSounds = (): void => { version += 1; };

/** Samples of the file at an address, as {@link ReadSound} answers them. */
export const readSamples = (question: SamplesQuestion): Promise<Float32Array[]> => ask({ ...question, version });

/** The loudest sample, 0 to 1, in each span of a file; an empty list for one without sound that can be decoded. */
export const readPeaks = async (question: PeaksQuestion): Promise<Float32Array> => (await askForPeaks({ ...question, version }))[0] ?? new Float32Array(0);

/** For each channel of a file's only track, the loudest sample, 0 to 1, in each span. */
export const readPeaksApart = (question: PeaksQuestion): Promise<Float32Array[]> => askForPeaks({ ...question, apart: true, version });

/** Reads sound for mixers. */
export function soundReader(addressOf: (path: string) => Promise<string>): ReadSound {
  return async ({ path, ...request }) => readSamples({ ...request, url: await addressOf(path) });
}
