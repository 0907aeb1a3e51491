/*
 * Turns a scene into a photo or a film: each picture is written as SVG text into a temporary
 * folder, which ffmpeg then encodes, with levelled sound if the sample names a known effect. The
 * encoder runs only after the last picture is on disk.
 */
import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { runFfmpeg } from '../../../app-core/media/programs';
import { withTemporaryFolder } from '../../temporaryFolder';
import { SOUND_EFFECTS } from '../sound/effects';
import { writeLevelled } from '../sound/level';
import { HEIGHT, WIDTH } from './drawing';
import type { SampleFile } from './scenes';

const FPS = 30;

/** Draws every picture of a sample file beside it and encodes them. */
export async function makeSampleFile({ scene, seconds, sound }: SampleFile, output: string): Promise<void> {
  const encode = (args: readonly string[]) => runFfmpeg([...args, output], new AbortController().signal, () => {});
  await withTemporaryFolder(async (folder) => {
    // A film of 5 seconds gets 150 pictures; without a length there is one, drawn for time 0.
    const pictures = seconds === undefined ? 1 : seconds * FPS;
    for (let picture = 0; picture < pictures; picture++) {
      const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}">${scene(picture / FPS)}</svg>`;
      // Four digits, to match the %04d that ffmpeg looks for below.
      await writeFile(path.join(folder, `${String(picture).padStart(4, '0')}.svg`), drawing);
    }
    const input = ['-framerate', String(FPS), '-i', path.join(folder, '%04d.svg')];
    if (seconds === undefined) {
      await encode([...input, '-frames:v', '1', '-q:v', '2']);
      return;
    }
    // Without a matching effect the film stays silent; with one, -shortest ends the file with
    // whichever stream runs out first.
    const effect = SOUND_EFFECTS.find(({ file }) => file === sound);
    const heard = path.join(folder, 'sound.wav');
    if (effect) await writeLevelled(effect.make(), heard);
    await encode([
      ...input, ...effect ? ['-i', heard, '-af', 'volume=-14dB', '-c:a', 'aac', '-b:a', '128k', '-shortest'] : [],
      // A trace of grain keeps skies free of bands.
      '-vf', 'noise=alls=2:allf=t,format=yuv420p', '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '20', '-g', String(FPS), '-movflags', '+faststart',
    ]);
  }, path.dirname(output));
}
