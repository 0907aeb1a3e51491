import { wavHeader, wavSamples } from '../../../audio/wav';
import { filmSound } from '../../../media/export/filmSound';
import { writeWhole } from '../../interchange/shared/files';
import type { ExportedFilm } from './exportedFilm';

const HEADER_BYTES = 44;

/** Writes the mixed sound of an export as a WAV file, piece by piece, and answers where. */
export async function writeExportAudio({ range, frames }: ExportedFilm, path: string): Promise<string> {
  await writeWhole(path, async (file) => {
    let length = 0;
    for await (const { channels } of filmSound(range, frames)) {
      const samples = wavSamples(channels);
      await file.write(HEADER_BYTES + length * 4, samples);
      length += channels[0]?.length ?? 0;
    }
    await file.write(0, wavHeader(length, range.sequence.settings.audioSampleRate));
  });
  return path;
}
