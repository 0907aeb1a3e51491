import type { FrameGraph, FrameProvider } from '../../src/core/model/frameGraph';
import type { Project } from '../../src/core/model/project';
import type { ColorTables } from './gpu/colorTables';
import type { MaskTextures } from './gpu/maskTextures';
import type { Painter, Picture } from './gpu/painter';
import type { PictureTextures } from './gpu/pictures';
import type { StandingPictures } from './gpu/standingPictures';
import type { FrameShape } from '../model/frameGraph/placement';
import type { TextPictures } from './textEffects';

/** What a compositor draws with. Lives as long as its graphics context. */
export interface Studio {
  painter: Painter;
  pictures: PictureTextures;
  standing: StandingPictures;
  tables: ColorTables;
  masks: MaskTextures;
  texts: TextPictures;
}

/** One frame graph being drawn. */
export interface Scene extends Studio {
  graph: FrameGraph;
  frame: FrameShape;
  project: Project;
  frameFor: FrameProvider;
  /** Frames per second of the graph's sequence. */
  fps: number;
  space: string;
  /** See `RenderOptions`. */
  maskViews: boolean;
  /** Finished pictures that layers above use as their matte, by track. */
  mattes: Map<string, Picture>;
  /** The graph is that of a sequence inside the one being drawn. */
  isInner: boolean;
  /** Draws the graph of a sequence inside this one. */
  drawNested: (graph: FrameGraph, fps: number) => Picture;
}
