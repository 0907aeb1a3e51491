import type { DecodedFrame, FrameGraph, FrameProvider } from '../../../src/core/model/frameGraph';
import type { Project } from '../../../src/core/model/project';
import { prepareCanvas } from '../../render/overlay/canvas';
import { drawCaptions } from '../../render/overlay/captions';
import { TitlePictures } from '../../render/overlay/titlePictures';
import { graphicSizes } from './sides';

/** The length of a graphic whose clip isn't known, in frames. */
const UNKNOWN_LENGTH = 100;

/** Everything that a renderer asks for beside the graph. */
export interface FramePicturesOfGraph {
  frameFor: FrameProvider;
  overlay?: DecodedFrame;
}

/** Draws the graph's captions at its size. False when it has none: the surface is then empty. */
function drawFrameOverlay(surface: OffscreenCanvas, project: Project, { captions, width, height }: FrameGraph): boolean {
  const context = prepareCanvas(surface, width, height);
  drawCaptions(context, captions, project.captionStyles, width, height);
  return captions.length > 0;
}

/** The pictures of one drawer: titles and captions, drawn and kept while they stand still, beside decoded ones. */
export class FramePictures {
  private readonly titles = new TitlePictures();
  private captions: { text: string; styles: Project['captionStyles']; picture: DecodedFrame } | undefined;

  /** Call for each frame when it is drawn: the pictures of the one before may be drawn over. */
  of(project: Project, graph: FrameGraph, decoded: FrameProvider): FramePicturesOfGraph {
    this.titles.beginFrame();
    const sizes = graphicSizes(graph);
    const frameFor: FrameProvider = (source) => {
      if (source.generator !== 'graphic') return decoded(source);
      const graphic = project.graphics[source.graphicId ?? ''];
      const { width, height } = sizes.get(source) ?? graph;
      return graphic && this.titles.pictureOf(graphic, source.clipFrame ?? 0, source.clipDuration ?? UNKNOWN_LENGTH, width, height);
    };
    const overlay = this.captionsOf(project, graph);
    return overlay ? { frameFor, overlay } : { frameFor };
  }

  private captionsOf(project: Project, graph: FrameGraph): DecodedFrame | undefined {
    const { captions, width, height } = graph;
    if (captions.length === 0) return undefined;
    const text = JSON.stringify([captions, width, height]);
    const styles = project.captionStyles;
    if (this.captions?.text !== text || this.captions.styles !== styles) {
      const image = new OffscreenCanvas(width, height);
      drawFrameOverlay(image, project, graph);
      this.captions = { text, styles, picture: { data: new Uint8Array(0), image, width, height, at: performance.now() } };
    }
    return this.captions.picture;
  }
}
