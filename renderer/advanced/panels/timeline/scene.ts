import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import type { ScrolledArea } from '../../../ui';
import type { TimelineViewState } from '../../core/state/timeline';
import { activeOf, currentProject } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { frameAt, framesTo } from './geometry';
import type { Row } from './rows';
import { rowsOf } from './rows';
import { scrollTo } from './view';

/** Pixels. */
export interface Point {
  x: number;
  y: number;
}

/** The film as it is at the moment of a press, a movement or a drop, and how it lies on the lanes. */
export interface Scene {
  project: Project;
  /** With its playhead. */
  sequence: Sequence;
  rows: readonly Row[];
  view: TimelineViewState;
}

export function presentScene(): Scene | undefined {
  const project = currentProject();
  const sequence = activeOf(project);
  return sequence ? { project, sequence, rows: rowsOf(activeOf(getState().project)!), view: getState().timelineView } : undefined;
}

/** The lanes' element on the page, under a ruler and beside the tracks' names, in an area that it scrolls along with them. */
export class Lanes {
  private readonly lanes: HTMLElement;
  private readonly rows: HTMLElement;

  constructor(private readonly area: HTMLElement) {
    this.lanes = area.querySelector<HTMLElement>('.tracks-lanes')!;
    this.rows = area.querySelector<HTMLElement>('.tracks-rows')!;
  }

  /** From a point of the page to one from the lanes' left edge and the first row's upper one. */
  place({ x, y }: Point): Point {
    const { left, top } = this.lanes.getBoundingClientRect();
    return { x: x - left, y: y - top + this.rows.scrollTop };
  }

  /** The frame at a place across the page. */
  frame(x: number): number {
    return frameAt(getState().timelineView, x - this.lanes.getBoundingClientRect().left);
  }

  /** Frames from the film's beginning to a place across the page; negative before it. */
  framesTo(x: number): number {
    return framesTo(getState().timelineView, x - this.lanes.getBoundingClientRect().left);
  }

  /** Whether a point lies over another panel above or below. Who goes too far to the side means the film's beginning or end. */
  isOutside({ x, y }: Point): boolean {
    const { top, bottom } = (this.area.closest('.mv-panel') ?? this.area).getBoundingClientRect();
    const panel = y < top || y >= bottom ? document.elementFromPoint(x, y)?.closest('.mv-panel') : null;
    return panel != null && !panel.contains(this.area);
  }

  /** For `EdgeScroll`. */
  get scrolled(): ScrolledArea {
    const { area, rows } = this;
    return {
      getBoundingClientRect: () => area.getBoundingClientRect(),
      get clientWidth() { return rows.clientWidth; },
      get clientHeight() { return area.clientHeight; },
      get scrollLeft() { return getState().timelineView.scroll; },
      get scrollTop() { return rows.scrollTop; },
      scrollBy(x, y) {
        scrollTo(getState().timelineView.scroll + x);
        rows.scrollBy(0, y);
      },
    };
  }
}
