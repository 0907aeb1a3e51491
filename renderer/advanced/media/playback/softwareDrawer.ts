import type { FrameGraph, FrameProvider } from '../../../../src/core/model/frameGraph';
import type { Drawer } from '../../../media/frames/canvasScreen';
import type { RenderOptions } from '../../../render/compositor';
import { withInnerCaptions } from '../../../render/software/innerCaptions';
import type { DisplayOptions } from '../../../render/software/renderFrame';
import { SoftwareRenderer } from '../../../render/software/softwareRenderer';

/** What lies over the film, on a picture that is there already. */
function withOverlay(picture: ImageData, overlay: NonNullable<RenderOptions['overlay']>): ImageData {
  const image = 'data' in overlay ? overlay.image : overlay;
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d', { willReadFrequently: true });
  if (!image || !context) return picture;
  context.putImageData(picture, 0, 0);
  context.drawImage(image, 0, 0);
  return context.getImageData(0, 0, picture.width, picture.height);
}

/** Draws for monitors and scopes with the processor alone. */
export class SoftwareDrawer implements Drawer {
  readonly isSoftware = true;
  private readonly renderer = new SoftwareRenderer();

  async image(graph: FrameGraph, options: RenderOptions): Promise<ImageData> {
    const { project, frameFor, fps = 25, workingColorSpace, displayMode = 'composite', background = 'checker', overlay } = options;
    const display: Partial<DisplayOptions> = background === 'checker'
      ? { displayMode, background: [0, 0, 0, 0] } : { background: [0, 0, 0, background === 'black' ? 1 : 0] };
    const { graph: drawn, captions } = withInnerCaptions(graph, project.captionStyles);
    const pictureFor: FrameProvider = (source) => captions.get(source) ?? frameFor(source);
    const { data, width, height } = await this.renderer.render(drawn, pictureFor, { fps, workingColorSpace, ...display });
    const picture = new ImageData(data, width, height);
    return overlay ? withOverlay(picture, overlay) : picture;
  }

  /** Nothing has to be made ready. */
  prepare = (): Promise<void> => Promise.resolve();
  compile = (): Promise<void> => Promise.resolve();

  dispose(): void {
    this.renderer.dispose();
  }
}
