import type { Pieces } from '../../../../packages/app-core/pages/uploads';
import type { ExportJob, FilePicture, ToneStretch } from '../../../core/export/exportJob';
import type { PixelSize, SentPixels } from '../../../core/export/pictures';
import type { FileStretch } from '../../../core/host/renderRequest';
import type { Rational } from '../../../core/time/rational';

/** What an export is given. Each piece that the window makes fails with the window's reason. */
export interface ExportHooks {
  /** A folder of the job's own for files on the way. */
  tempDir: string;
  /** The next picture, in the layout that the settings ask for, or what it and more are put together from. */
  renderFrame(frame: number): Promise<Pieces | FileStretch | null>;
  /** The titles and captions of a frame, one behind the other. */
  renderTitles(frame: number): Promise<Pieces | undefined>;
  /** The next piece of a WAV file with the sound of the range: its header, then a second at a time. Nothing behind the last. */
  renderAudio(): Promise<Pieces | undefined>;
  // Each writes a file and answers its path, or nothing when there is nothing to write:
  writeCaptions(file: string): Promise<string | undefined>;
  writeLut(file: string): Promise<string | undefined>;
  /** Called after every change of the job. */
  onProgress(job: ExportJob): void;
}

/** The pictures that the window draws. */
export interface DrawnFilm extends PixelSize {
  pixels: SentPixels;
  timebase: Rational;
  /** Where a file most likely has the first ones. */
  begins?: FilePicture;
  tones?: readonly ToneStretch[];
}
