import { flushSync } from 'react-dom';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import type { Point } from '../../../ui/testing';
import { pointOn, show } from '../../../ui/testing';
import { activeSequence } from '../../core/store/edits';
import { clearSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { openForTest } from '../../core/testing';
import { testFilm } from './testFilm';
import { TimelinePanel } from './TimelinePanel';

/** For tests: a film as `testFilm` makes it, with its sequence, to be changed before it is opened. */
export function testCut(...lengths: number[]): { project: Project; sequence: Sequence } {
  const project = testFilm(...lengths);
  return { project, sequence: project.sequences[project.activeSequenceId!]! };
}

/** Half a frame on each pixel: clips are twice as wide as they are long. */
export const SCALE = 0.5;

/** Draws the panel with a film, so many pixels high. */
export function openTimeline({ project }: { project: Project }, height = 420): void {
  openForTest(project);
  clearSelection();
  show(<main data-density="compact" style={{ display: 'grid', height }}><TimelinePanel /></main>);
  flushSync(() => set({ tool: 'selection', timelineView: { scale: SCALE, scroll: 0, snapIndicator: null } }));
}

export const lanes = (): DOMRect => document.querySelector('.tracks-lanes')!.getBoundingClientRect();

/** A point at a frame, in the middle of a track's row or at another share of its height. */
export function at(frame: number, track: string, down = 0.5): Point {
  const row = document.querySelector(`[role="group"][aria-label="${track}"]`);
  const { scale, scroll } = getState().timelineView;
  return { x: lanes().left + frame / scale - scroll, y: pointOn(row).y + (down - 0.5) * row!.getBoundingClientRect().height };
}

/** The open sequence's tracks, to look into. */
export const film = (): Sequence => activeSequence()!;
