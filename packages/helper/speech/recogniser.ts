import { existsSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import path from 'node:path';
import { programPath, runProgram } from '../../app-core/media/programs';
import type { Word } from './captions';
import type { Stretch } from './pieces';

/** Sound as the recogniser takes it: one channel of 16-bit samples. */
export const SPEECH_RATE = 16_000;

/** The system's model, unless a folder of models was named. */
const modelFolder = () => path.join(process.env.MOVRI_MODELS_DIR || '/usr/share/pocketsphinx/model', 'en-us');

export const hasRecogniser = (): boolean =>
  programPath('pocketsphinx_batch') !== null && existsSync(path.join(modelFolder(), 'en-us.lm.bin'));

/** Reads lines of piece, channel, start, length, word and certainty. Noises and silence stand in brackets. */
function wordsIn(table: string, pieces: readonly Stretch[]): Word[] {
  return table.split('\n').flatMap((line) => {
    const [piece, , start, length, word] = line.split(' ');
    const text = word?.replace(/\(\d+\)$/, '');
    if (!text || /^[<[+]/.test(text)) return [];
    const from = pieces[Number(piece)]!.from + Number(start);
    return [{ text, start: from, end: from + Number(length) }];
  });
}

/**
 * Listens to pieces of the file `NAME.raw` in a folder, on all processors at once. `heard` is called after each piece.
 * Words come back in time order, in seconds from the start of the file.
 */
export async function recognise(folder: string, name: string, pieces: readonly Stretch[], signal: AbortSignal, heard: () => void): Promise<Word[]> {
  const model = modelFolder();
  const listeners = Math.min(availableParallelism(), pieces.length);
  const listen = async (listener: number) => {
    const control = path.join(folder, `${listener}.ctl`);
    const result = path.join(folder, `${listener}.ctm`);
    const hundredths = (seconds: number) => Math.floor(seconds * 100);
    const lines = pieces.flatMap(({ from, to }, index) =>
      (index % listeners === listener ? [`${name} ${hundredths(from)} ${hundredths(to)} ${index}\n`] : []));
    await writeFile(control, lines.join(''));
    // Without the silence that it would leave out by itself, all words behind a pause would come too early.
    await runProgram(programPath('pocketsphinx_batch') ?? 'pocketsphinx_batch', [
      '-adcin', 'yes', '-remove_silence', 'no', '-cepdir', folder, '-cepext', '.raw', '-ctl', control, '-ctm', result,
      '-hmm', path.join(model, 'en-us'), '-lm', path.join(model, 'en-us.lm.bin'), '-dict', path.join(model, 'cmudict-en-us.dict'),
    ], { signal, hear: (text) => { for (const _ of text.matchAll(/^\d+ done -/gm)) heard(); } });
    return wordsIn(await readFile(result, 'utf8'), pieces);
  };
  const found = await Promise.all(Array.from({ length: listeners }, (_, listener) => listen(listener)));
  return found.flat().sort((a, b) => a.start - b.start);
}
