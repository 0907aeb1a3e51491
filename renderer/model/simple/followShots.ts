import type { Sequence, Track } from '../../../src/core/model/sequence';
import type { FilmPart } from '../timeline/captionsInStep';
import { followParts, liftCaptions } from '../timeline/captionsInStep';
import { liftMarkers } from '../timeline/cutting';
import { liftFaders } from '../timeline/fadersInStep';
import { headHandle } from '../timeline/handles';
import { clipEnd } from '../timeline/lookup';
import { forReading } from '../timeline/reading';

/** Where a clip was before an edit, how much earlier it could have begun, and its speed. */
export interface Span {
  id: string;
  start: number;
  end: number;
  head: number;
  rate: number;
}

export const spansOf = ({ clips }: Track): Span[] =>
  clips.map((clip) => ({ id: clip.id, start: clip.start, end: clipEnd(clip), head: headHandle(clip), rate: clip.speed.rate }));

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

/**
 * Takes the captions, faders and markers of shots that changed their order out of the film. The function that it answers puts them to their
 * shots.
 */
function liftMoved(sequence: Sequence, before: readonly Span[], staying: ReadonlySet<Span>): () => void {
  const starts = new Map(forReading(sequence).videoTracks.flatMap(({ clips }) => clips.map(({ id, start }) => [id, start])));
  const scenes: { range: [number, number]; delta: number }[] = [];
  for (const was of before) {
    const start = staying.has(was) ? undefined : starts.get(was.id);
    if (start === undefined) continue;
    const [previous, delta] = [scenes.at(-1), start - was.start];
    if (previous?.range[1] === was.start && previous.delta === delta) previous.range[1] = was.end;
    else scenes.push({ range: [was.start, was.end], delta });
  }
  const lifted = scenes.flatMap(({ range, delta }) => [liftCaptions, liftMarkers, liftFaders].map((lift) => ({ putBack: lift(sequence, range), delta })));
  return () => { for (const { putBack, delta } of lifted) putBack(delta); };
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
    const [before, after] = [was.end - was.start, is.end - is.start];
    const earlier = was.head - is.head;
    // Another source, or the same one backwards, may begin anywhere.
    const isHeadTrimmed = earlier !== 0 && Math.abs(after - before - earlier) <= 1;
    if (is.rate !== was.rate) keep(was.start, before, is.start, after / before);
    else if (isHeadTrimmed) keep(was.start + Math.max(0, before - after), Math.min(before, after), is.start + Math.max(0, after - before));
    else keep(was.start, Math.min(before, after), is.start);
    [end, now] = [was.end, is.end];
  }
  return parts;
}

/** Lets captions, recorded faders and markers from the advanced editor stay with the shots of the main lane, wherever an edit put these. */
export function followShots(sequence: Sequence, before: readonly Span[], after: readonly Span[]): void {
  const staying = stayingShots(before, after);
  const afterLast = (spans: readonly Span[]): Span => ({ id: '', start: spans.at(-1)?.end ?? 0, end: Infinity, head: 0, rate: 1 });
  const parts = partsLeft([...staying, [afterLast(before), afterLast(after)]]);
  if (parts.length === 1 && parts[0]!.start === parts[0]!.range[0]) return;
  const putBack = liftMoved(sequence, before, new Set(staying.map(([was]) => was)));
  followParts(sequence, parts);
  putBack();
}
