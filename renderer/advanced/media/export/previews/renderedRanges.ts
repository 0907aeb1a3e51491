import type { Project } from '../../../../../src/core/model/project';
import type { RenderedRange, Sequence } from '../../../../../src/core/model/sequence';
import { effectiveRenderer } from '../../../../model/housekeeping/renderer';
import { getState } from '../../../core/store/store';
import { rangeRenderHash } from './renderHash';

type Known = Pick<Project, 'items' | 'graphics' | 'captionStyles' | 'sequences'> & { hashes: Map<string, string> };

/** Monitors and rulers ask at every redraw. */
const known = new WeakMap<Sequence, Known>();

function hashOf(project: Project, sequence: Sequence, { start, end }: RenderedRange): string {
  const { items, graphics, captionStyles, sequences } = project;
  let last = known.get(sequence);
  if (last?.items !== items || last.graphics !== graphics || last.captionStyles !== captionStyles || last.sequences !== sequences) {
    last = { items, graphics, captionStyles, sequences, hashes: new Map() };
    known.set(sequence, last);
  }
  const key = `${start}-${end}-${effectiveRenderer(project.settings, getState().prefs)}`;
  const hash = last.hashes.get(key) ?? rangeRenderHash(project, sequence, start, end);
  last.hashes.set(key, hash);
  return hash;
}

/** Whether a range still looks as it did when it was rendered. */
export const isCurrent = (project: Project, sequence: Sequence, range: RenderedRange): boolean =>
  range.hash === undefined || range.hash === hashOf(project, sequence, range);

/** The ranges that can be shown from their files. */
export const currentRanges = (project: Project, sequence: Sequence): RenderedRange[] =>
  sequence.renderedRanges.filter((range) => range.file !== '' && isCurrent(project, sequence, range));

/** The parts of [from, to) that have to be rendered, in their order. */
export function unrenderedGaps(project: Project, sequence: Sequence, from: number, to: number): [start: number, end: number][] {
  const gaps: [number, number][] = [];
  let reached = from;
  for (const { start, end } of currentRanges(project, sequence).sort((a, b) => a.start - b.start)) {
    if (start > reached) gaps.push([reached, Math.min(start, to)]);
    reached = Math.max(reached, end);
  }
  gaps.push([reached, to]);
  return gaps.filter(([start, end]) => end > start);
}
