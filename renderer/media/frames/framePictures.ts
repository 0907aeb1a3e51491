import type { DecodedFrame, FrameGraph, FrameProvider, KeptMiddle } from '../../../src/core/model/frameGraph';
import type { Project } from '../../../src/core/model/project';
import { pictureSource } from '../../model/titles/pictures';
import { drawSquare } from '../../render/overlay/canvas';
import { drawCaptions } from '../../render/overlay/captions';
import { letters } from '../../render/overlay/fonts';
import { drawGuides } from '../../render/overlay/guides';
import { layTitle, TitlePictures } from '../../render/overlay/titlePictures';
import type { DrawnPicture } from '../../render/rows';
import { graphicSizes } from './sides';

/** Of a picture that stays as it is. */
const WHOLE: KeptMiddle = { width: 1, height: 1 };

/** The length of a graphic whose clip isn't known, in frames. */
const UNKNOWN_LENGTH = 100;

/**
 * A text that is the same for two frames whose titles and captions look the same, opacity aside. Titles that hold pictures of files
 * are told by what is theirs alone.
 */
export function lookOfTitles({ graphics }: Project, graph: FrameGraph): string {
  const titles = [...graphicSizes(graph)].map(([{ graphicId = '', titleFrame = 0, titleDuration = UNKNOWN_LENGTH, titleMadeFor: madeFor }, { width, height, pixelAspect }]) => {
    const graphic = graphics[graphicId];
    return [graphicId, graphic && layTitle(graphic, titleFrame, titleDuration, width, height, { madeFor, pixelAspect }).moving];
  });
  return titles.length + graph.captions.length > 0 ? JSON.stringify([titles, graph.captions]) : '';
}

/** Everything that a renderer asks for beside the graph. */
export interface FramePicturesOfGraph {
  frameFor: FrameProvider;
  overlay?: DecodedFrame;
}

/** The pictures of one drawer: titles, captions and guides, drawn and kept while they stand still, beside decoded ones. */
export class FramePictures {
  private readonly titles = new TitlePictures();
  private readonly surface = new OffscreenCanvas(1, 1);
  private overlay: { text: string; styles: Project['captionStyles']; picture: DrawnPicture } | undefined;

  /** Call for each frame when it is drawn: the pictures of the one before may be drawn over. */
  of(project: Project, graph: FrameGraph, decoded: FrameProvider, safeMargins = false): FramePicturesOfGraph {
    this.titles.beginFrame();
    const sizes = graphicSizes(graph);
    const frameFor: FrameProvider = (source) => {
      if (source.generator !== 'graphic') return decoded(source);
      const graphic = project.graphics[source.graphicId ?? ''];
      const { width, height, pixelAspect } = sizes.get(source) ?? graph;
      const { titleFrame = 0, titleDuration = UNKNOWN_LENGTH, titleMadeFor: madeFor } = source;
      const pictureOf = (path: string) => decoded(pictureSource(path));
      return graphic && this.titles.pictureOf(graphic, titleFrame, titleDuration, width, height, { madeFor, pixelAspect, pictureOf });
    };
    const overlay = this.overlayOf(project, graph, safeMargins);
    return overlay ? { frameFor, overlay } : { frameFor };
  }

  private overlayOf(project: Project, { captions, width, height, pixelAspect = 1, kept = WHOLE }: FrameGraph, safeMargins: boolean): DecodedFrame | undefined {
    if (captions.length === 0 && !safeMargins) return undefined;
    const text = JSON.stringify([captions, width, height, pixelAspect, kept, safeMargins, letters.get().changes]);
    const styles = project.captionStyles;
    if (this.overlay?.text !== text || this.overlay.styles !== styles) {
      const { surface: image } = this;
      const rows = drawSquare(image, width, height, pixelAspect, (context, w, h) => {
        const [keptWidth, keptHeight] = [Math.round(w * kept.width), Math.round(h * kept.height)];
        const [left, top] = [Math.round((w - keptWidth) / 2), Math.round((h - keptHeight) / 2)];
        context.translate(left, top);
        const [first, last] = drawCaptions(context, captions, styles, keptWidth, keptHeight);
        context.translate(-left, -top);
        drawGuides(context, { width: w, height: h, safeMargins });
        return [first + top, last + top] as const;
      });
      this.overlay = { text, styles, picture: { data: new Uint8Array(0), image, width, height, at: performance.now(), ...!safeMargins && { rows } } };
    }
    return this.overlay.picture;
  }
}
