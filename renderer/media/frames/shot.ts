import type { FrameGraph, KeptMiddle } from '../../../src/core/model/frameGraph';
import type { Project } from '../../../src/core/model/project';
import type { RenderedRange, Sequence, SequenceSettings } from '../../../src/core/model/sequence';
import { buildFrameGraph } from '../../model/frameGraph/buildFrameGraph';
import type { RenderOptions } from '../../render/compositor';

/** What a monitor shows of a picture, and what it lays over it. */
export interface Look extends Pick<RenderOptions, 'displayMode' | 'background' | 'maskViews'> {
  safeMargins?: boolean;
  /** Ranges of the sequence that are shown from the files that they were rendered to. */
  rendered?: readonly RenderedRange[];
}

/** What is drawn: one version of a sequence, and the pixels of the picture made of it. */
export interface Shot {
  project: Project;
  sequence: Sequence;
  width: number;
  height: number;
  /** Absent: all of it. */
  kept?: KeptMiddle;
  /** Absent: the film itself, over black. */
  look?: Look;
}

/** What renderers want to know of a film beside a frame's graph and its pictures. */
export const drawnAs = ({ project, sequence: { settings } }: Shot): Pick<RenderOptions, 'project' | 'fps' | 'workingColorSpace' | 'maxBitDepth'> => {
  const { timebase, workingColorSpace, maxBitDepth } = settings;
  return { project, fps: timebase.num / timebase.den, workingColorSpace, maxBitDepth };
};

export interface PreviewFrame {
  file: string;
  frameInFile: number;
}

/** The rendered picture that stands for all that a frame is made of. */
export function previewFileForFrame(rendered: readonly RenderedRange[], frame: number): PreviewFrame | undefined {
  const range = rendered.find(({ start, end }) => frame >= start && frame < end);
  return range && { file: range.file, frameInFile: frame - range.start };
}

const RENDERED = 'preview';

/** The one layer that it is. It fills the frame, whatever size it has. */
function renderedLayer(
  { file: path, frameInFile: sourceFrame }: PreviewFrame, { timebase: rate, frameWidth: width, frameHeight: height }: SequenceSettings,
): FrameGraph['layers'][number] {
  return {
    clipId: RENDERED, trackId: RENDERED, trackIndex: 0, source: { itemId: RENDERED, sourceFrame, path, rate, width, height },
    effects: [], adjustmentEffects: [], adjustments: [], opacity: 1, blendMode: 'normal', clipTime: sourceFrame, enabled: true,
  };
}

/** What a shot shows at a frame, at its size. */
export function graphOfShot({ project, sequence, width, height, kept, look }: Shot, frame: number): FrameGraph {
  const { settings } = sequence;
  const scale = width / settings.frameWidth;
  const preview = previewFileForFrame(look?.rendered ?? [], frame);
  if (preview) return { frame, width, height, scale, layers: [renderedLayer(preview, settings)], captions: [], empty: false };
  // The height follows from the scale, but for a pixel that rounding may take.
  return { ...buildFrameGraph(project, sequence, frame, { scale }), width, height, ...kept && { kept } };
}
