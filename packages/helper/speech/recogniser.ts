import { existsSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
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

/** The recogniser's frames in a second. */
const FRAMES = 100;

/**
 * Reads what the recogniser says of each piece that it has done: a table of words, each with its first and last frame. Noises and silence
 * stand in brackets.
 */
function wordsIn(said: string, pieces: readonly Stretch[]): Word[] {
  return [...said.matchAll(/^word +start end .*\n([^]*?)^(\d+) done -/gm)].flatMap(([, table, piece]) => (
    [...table!.matchAll(/^([^<[+\s]\S*) +(\d+) +(\d+) /gm)].map(([, word, start, end]) => {
      const { from } = pieces[Number(piece)]!;
      return { text: word!.replace(/\(\d+\)$/, ''), start: from + Number(start) / FRAMES, end: from + Number(end) / FRAMES };
    })));
}

/**
 * Listens to pieces of the file `NAME.raw` in a folder, on all processors at once. `heard` is called after each piece.
 * Words come back in time order, in seconds from the start of the file. Whoever aborts gets those of the pieces that are done.
 */
export async function recognise(folder: string, name: string, pieces: readonly Stretch[], signal: AbortSignal, heard: () => void): Promise<Word[]> {
  const model = modelFolder();
  const listeners = Math.min(availableParallelism(), pieces.length);
  const listen = async (listener: number) => {
    const control = path.join(folder, `${listener}.ctl`);
    const hundredths = (seconds: number) => Math.floor(seconds * 100);
    const lines = pieces.flatMap(({ from, to }, index) =>
      (index % listeners === listener ? [`${name} ${hundredths(from)} ${hundredths(to)} ${index}\n`] : []));
    await writeFile(control, lines.join(''));
    let said = '';
    const hear = (text: string) => {
      said += text;
      for (const _ of text.matchAll(/^\d+ done -/gm)) heard();
    };
    // Without the silence that it would leave out by itself, all words behind a pause would come too early.
    await runProgram(programPath('pocketsphinx_batch') ?? 'pocketsphinx_batch', [
      '-adcin', 'yes', '-remove_silence', 'no', '-cepdir', folder, '-cepext', '.raw', '-ctl', control, '-backtrace', 'yes',
      '-hmm', path.join(model, 'en-us'), '-lm', path.join(model, 'en-us.lm.bin'), '-dict', path.join(model, 'cmudict-en-us.dict'),
    ], { signal, hear }).catch((error: unknown) => { if (!signal.aborted) throw error; });
    return wordsIn(said, pieces);
  };
  const found = await Promise.all(Array.from({ length: listeners }, (_, listener) => listen(listener)));
  return found.flat().sort((a, b) => a.start - b.start);
}
