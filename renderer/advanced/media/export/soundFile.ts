import type { SampleSize } from '../../../audio/wav';
import { exportWav } from '../../../media/export/exportWav';
import { writeWhole } from '../../interchange/shared/files';
import type { ExportedFilm } from './exportedFilm';

/** Writes the mixed sound of an export as a WAV file, and answers where. */
export async function writeExportAudio(film: ExportedFilm, path: string): Promise<string> {
  const { range: { start: startFrame, end: endFrame, settings, ...mixed }, frames } = film;
  // What will be made quieter may be too loud now.
  const bits = (settings.effects.loudnessNormalization?.enabled ? 32 : settings.audioBitDepth) as SampleSize;
  await writeWhole(path, (sink) => exportWav(mixed, { startFrame, endFrame, bits }, { frames, sink, isCancelled: () => film.isClosed }));
  return path;
}
