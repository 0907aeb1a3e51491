import type { Project } from '../../../../../src/core/model/project';
import type { Sequence } from '../../../../../src/core/model/sequence';
import type { FrameRange } from '../../../../model/timeline/gaps';
import type { Row } from '../rows';

/** What the lanes' picture shows. Pixels are those of the page. */
export interface LanesView {
  project: Project;
  /** Paths of media at which nothing was found. */
  lost: ReadonlySet<string>;
  sequence: Sequence;
  rows: readonly Row[];
  /** Frames per pixel, and pixels along the film. */
  scale: number;
  scroll: number;
  /** Pixels down the rows. */
  top: number;
  width: number;
  height: number;
  /** Ids of clips, transitions and captions. */
  selected: ReadonlySet<string>;
  /** Clips in the hand: their places are outlined. */
  lifted: ReadonlySet<string>;
  /** Frames that something would fill, or a selected gap, by track. */
  landing: ReadonlyMap<string, readonly FrameRange[]>;
}
