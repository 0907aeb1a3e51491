import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { PixelSize, SentPixels } from '../../../../src/core/export/pictures';
import { hasAlpha, keptMiddle } from '../../../../src/core/export/pictures';
import { bytesOfPictures } from '../../../../src/core/export/planes';
import type { Project } from '../../../../src/core/model/project';
import type { FileStretch } from '../../../../src/core/host/renderRequest';
import type { Film } from '../../../audio/soundMixer';
import type { SampleSize } from '../../../audio/wav';
import { openMediaUrl } from '../../../bridge/files';
import { CopyingCamera } from '../../../media/export/copyingCamera';
import { prepareProject } from '../../../media/export/exportedProject';
import { wavPieces } from '../../../media/export/exportWav';
import type { FrameRange } from '../../../media/export/filmedFrames';
import { filmedBy } from '../../../media/export/filmedFrames';
import { PixelCamera } from '../../../media/export/pixelCamera';
import type { MixedFrame } from '../../../media/export/mixPlanes';
import type { Shot } from '../../../media/frames/shot';
import { SourceFrameCache } from '../../../media/frames/sourceFrameCache';
import { withClipsBetween, withOnlyShown } from '../../../model/housekeeping/usedItems';
import type { RendererChoice } from '../../../model/housekeeping/renderer';
import { exportDrawer } from './exportDrawer';

/** What an export shows: the film as it was when that was asked for. */
export interface ExportedRange extends Film, FrameRange {
  /** The project as it is heard. Absent: as it is drawn. */
  heard?: Project;
  settings: ExportSettings;
  /** Of the pictures. */
  size: PixelSize;
  pixels: SentPixels;
  renderer: RendererChoice;
}

/** Its bytes, what it is put together from, or where the next pictures are found. */
type SentPicture = Uint8Array<ArrayBuffer> | MixedFrame | FileStretch;

/** One export, for as long as it runs. */
export class ExportedFilm {
  /** Of its own: the monitors keep all of theirs. */
  readonly frames = new SourceFrameCache(openMediaUrl);
  private pictures: AsyncGenerator<SentPicture> | undefined;
  private sound: ReturnType<typeof wavPieces> | undefined;
  private camera: CopyingCamera | undefined;

  constructor(readonly range: ExportedRange) {}

  /** The next picture, the caller's to close. Several may be asked for before the first has come. */
  async nextPicture(): Promise<SentPicture> {
    this.pictures ??= this.draw();
    const { value } = await this.pictures.next();
    return value as SentPicture;
  }

  /** What lies over pictures that are found in files, as it looks at a frame. */
  titlesLike(frame: number): Uint8Array<ArrayBuffer> {
    return bytesOfPictures(this.camera!.titlesLike(frame));
  }

  /** The next bytes of the WAV file that its sound makes; nothing behind the last. */
  async nextSound(): Promise<Uint8Array<ArrayBuffer> | undefined> {
    const { settings, heard = this.range.project, ...range } = this.range;
    const film = { ...range, project: heard };
    // What will be made quieter may be too loud now.
    const bits = (settings.effects.loudnessNormalization?.enabled ? 32 : settings.audioBitDepth) as SampleSize;
    this.sound ??= wavPieces(film, this.frames, { bits });
    const { value } = await this.sound.next() as IteratorResult<{ bytes: Uint8Array } | undefined>;
    return value?.bytes;
  }

  /** Frees everything, also while pictures and sound are on their way. */
  close(): void {
    const ends = [this.pictures, this.sound].map(async (made) => made?.return(undefined));
    void Promise.allSettled(ends).then(() => this.frames.dispose());
  }

  private async* draw(): AsyncGenerator<SentPicture> {
    const { range, frames } = this;
    const { size, pixels, settings } = range;
    const { maxBitDepth } = range.sequence.settings;
    const sequence = { ...range.sequence, settings: { ...range.sequence.settings, maxBitDepth: maxBitDepth || settings.renderAtMaximumDepth } };
    const project = await prepareProject(withOnlyShown(range.project, withClipsBetween(range.project, sequence, range.start, range.end)), frames);
    const shot = { project, sequence, ...size, kept: keptMiddle(size, settings) };
    if (pixels === 'rgba') yield* this.inPixels(shot);
    else yield* filmedBy(this.camera = new CopyingCamera(shot, frames), shot, [range], frames);
  }

  private async* inPixels(shot: Shot): AsyncGenerator<Uint8Array<ArrayBuffer>> {
    const { range: { renderer, settings, ...range }, frames } = this;
    const background = hasAlpha(settings) ? 'transparent' : 'black';
    const camera = new PixelCamera(shot, frames, exportDrawer(renderer), background);
    for await (const { data } of filmedBy(camera, shot, [range], frames)) yield new Uint8Array(data.buffer);
  }
}
