import { countUpTo } from '../../../src/core/model/bisect';
import { clampNumber } from '../../../src/core/model/clampNumber';
import type { FilmPart } from '../inStep/captionsInStep';
import type { FrameRange } from '../timeline/gaps';
import { headHandle } from '../timeline/handles';
import type { Place } from './places';
import { placeEnd } from './places';

/** A clip of the main lane, before an edit or after it. */
export interface Span {
  /** Empty for what an edit takes out without deleting a clip, such as a pause or a gap. */
  id: string;
  itemId?: string;
  start: number;
  end: number;
  /** How much earlier it could begin. */
  head: number;
  rate: number;
  before?: Span;
  behind?: Span;
}

export function spansOf(places: readonly Place[]): Span[] {
  let before: Span | undefined;
  return places.map((place) => {
    const { id, itemId, speed: { rate } } = place.clip;
    const span: Span = { id, itemId, start: place.start, end: placeEnd(place), head: headHandle(place.clip), rate, before, behind: undefined };
    if (before) before.behind = span;
    before = span;
    return span;
  });
}

/** Shots that went elsewhere together, and how much later they are. */
interface MovedRange {
  range: FrameRange;
  delta: number;
}

/** A clip of the main lane as it was and, unless it is in the film no more, as it is. */
export interface MainClip {
  was: Span;
  is?: Span;
}

/** What became of the main lane in an edit. */
export interface Moves {
  shots: readonly MainClip[];
  /** What is left in its order. */
  parts: FilmPart[];
  /** What changed its order, or was put on top. */
  movedRanges: MovedRange[];
  /** Where the lane ended, and where it ends. */
  end: [was: number, is: number];
}

/** The shots that still follow each other as they did, each as it was and as it is. */
function stayingShots(before: readonly Span[], after: readonly Span[]): [was: Span, is: Span][] {
  const places = new Map(before.map(({ id }, at) => [id, at]));
  let last = -1;
  return after.flatMap((is): [Span, Span][] => {
    const at = places.get(is.id) ?? -1;
    if (at <= last) return [];
    last = at;
    return [[before[at]!, is]];
  });
}

function movedRanges(moved: readonly Span[], starts: ReadonlyMap<string, number>): MovedRange[] {
  const ranges: MovedRange[] = [];
  for (const was of moved) {
    const start = starts.get(was.id);
    if (start === undefined) continue;
    const [previous, delta] = [ranges.at(-1), start - was.start];
    if (previous?.range[1] === was.start && previous.delta === delta) previous.range[1] = was.end;
    else ranges.push({ range: [was.start, was.end], delta });
  }
  return ranges;
}

/** The part of a clip that is left after an edit. */
export function partOf(was: Span, is: Span): FilmPart {
  const [before, after] = [was.end - was.start, is.end - is.start];
  if (is.rate !== was.rate) return { range: [was.start, was.end], start: is.start, factor: after / before };
  const earlier = was.head - is.head;
  // Another source, or the same one backwards, may begin anywhere.
  const isHeadTrimmed = earlier !== 0 && Math.abs(after - before - earlier) <= 1;
  const [lost, added] = isHeadTrimmed ? [Math.max(0, before - after), Math.max(0, after - before)] : [0, 0];
  const from = was.start + lost;
  return { range: [from, from + Math.min(before, after)], start: is.start + added, factor: 1 };
}

/** The parts of the main lane that are left after an edit: the shots that stay, and the gaps between them. */
function partsLeft(staying: readonly [was: Span, is: Span][]): FilmPart[] {
  const parts: FilmPart[] = [];
  const keep = (from: number, length: number, start: number, factor = 1) => {
    const previous = parts.at(-1);
    if (length <= 0) return;
    if (previous?.range[1] === from && previous.factor === factor && start - from === previous.start - previous.range[0]) previous.range[1] += length;
    else parts.push({ range: [from, from + length], start, factor });
  };
  let [end, now] = [0, 0];
  for (const [was, is] of staying) {
    keep(end, Math.min(was.start - end, is.start - now), now);
    const { range: [from, to], start, factor } = partOf(was, is);
    keep(from, to - from, start, factor);
    [end, now] = [was.end, is.end];
  }
  return parts;
}

/** What is taken out of the lane where no clip was. */
export const gapFrom = (start: number, end: number): Span => ({ id: '', start, end, head: 0, rate: 1 });

/** Compares the main lane, the first of the picture lanes, with what it was. Nothing if its shots are where they were, and none came behind them. */
export function movesOf(before: readonly Span[], [main = [], ...others]: readonly (readonly Place[])[]): Moves | undefined {
  const after = spansOf(main);
  const staying = stayingShots(before, after);
  const known = new Set(before.map(({ id }) => id));
  const [was, is] = [before, after].map((spans) => spans.at(-1)?.end ?? 0) as [number, number];
  // What is added at the end comes below what was there already.
  const parts = partsLeft([...staying, [gapFrom(was, Infinity), gapFrom(after.findLast(({ id }) => known.has(id))?.end ?? 0, Infinity)]]);
  if (was === is && parts.length === 1 && parts[0]!.start === parts[0]!.range[0]) return undefined;
  const stayed = new Set(staying.map(([span]) => span));
  const moved = before.filter((span) => span.id && !stayed.has(span));
  const ids = new Set(moved.map(({ id }) => id));
  const lifted = others.flatMap((lane) => spansOf(lane.filter(({ clip }) => ids.has(clip.id))));
  const present = new Map([...after, ...lifted].map((span) => [span.id, span]));
  const starts = new Map([...ids].flatMap((id) => (present.has(id) ? [[id, present.get(id)!.start]] : [])));
  return { shots: before.map((span) => ({ was: span, is: present.get(span.id) })), parts, movedRanges: movedRanges(moved, starts), end: [was, is] };
}

/** How far something may still reach over an edge of a clip: as long as the other shot is there. */
export function reachOver(side: 'before' | 'behind', { was, is }: Required<MainClip>, frames: number): number {
  const [neighbour, now] = [was[side], is[side]];
  return neighbour?.itemId === now?.itemId ? Math.max(0, Math.min(frames, now ? now.end - now.start : frames)) : 0;
}

/** Where a frame of the film is now, or the next one that is left. */
export function frameAfter({ parts }: Moves, frame: number): number {
  return frameIn(parts[countUpTo(parts, frame, ({ range: [, to] }) => to)]!, frame);
}

/** Where a frame is now that is in this part, or the nearest one. */
export const frameIn = ({ range, start, factor }: FilmPart, frame: number): number =>
  start + Math.round((clampNumber(frame, ...range) - range[0]) * factor);
