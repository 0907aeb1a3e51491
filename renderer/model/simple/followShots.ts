import type { Sequence, Track } from '../../../src/core/model/sequence';
import { liftCaptions, moveAlong, stretchFilm } from '../timeline/captionsInStep';
import { liftMarkers } from '../timeline/cutting';
import { liftFaders } from '../timeline/fadersInStep';
import { headHandle } from '../timeline/handles';
import { clipEnd, findClip } from '../timeline/lookup';

/** Where a clip was before an edit, what it showed, how much earlier it could have begun, and its speed. */
export interface Span {
  id: string;
  itemId?: string;
  start: number;
  end: number;
  head: number;
  rate: number;
}

export const spansOf = ({ clips }: Track): Span[] =>
  clips.map((clip) => ({ id: clip.id, itemId: clip.itemId, start: clip.start, end: clipEnd(clip), head: headHandle(clip), rate: clip.speed.rate }));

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

/** Takes what belongs to the shots that went elsewhere out of the film. What it answers puts it where they are now. */
function liftMoved(sequence: Sequence, before: readonly Span[], staying: ReadonlySet<Span>): () => void {
  const scenes: { range: [number, number]; delta: number }[] = [];
  for (const was of before) {
    const is = staying.has(was) ? undefined : findClip(sequence, was.id);
    if (!is) continue;
    const [previous, delta] = [scenes.at(-1), is.start - was.start];
    if (previous?.range[1] === was.start && previous.delta === delta) previous.range[1] = was.end;
    else scenes.push({ range: [was.start, was.end], delta });
  }
  const lifted = scenes.flatMap(({ range, delta }) => [liftCaptions, liftMarkers, liftFaders].map((lift) => ({ putBack: lift(sequence, range), delta })));
  return () => { for (const { putBack, delta } of lifted) putBack(delta); };
}

/** Lets captions, recorded faders and markers from the advanced editor stay with the shots of the main lane, wherever an edit put these. */
export function followShots(sequence: Sequence, before: readonly Span[], after: readonly Span[]): void {
  const staying = stayingShots(before, after);
  const putBack = liftMoved(sequence, before, new Set(staying.map(([was]) => was)));
  // From the last, so that what comes before is still where it was.
  let [next, now] = [before.at(-1)?.end ?? 0, after.at(-1)?.end ?? 0];
  for (const [was, is] of staying.reverse()) {
    moveAlong(sequence, next, now - is.end - (next - was.end));
    const longer = is.end - is.start - (was.end - was.start);
    const isReplaced = is.itemId !== was.itemId;
    const isStretched = is.rate !== was.rate && !isReplaced;
    // A photo has no beginning that could come back.
    const cut = !isStretched && !isReplaced && Number.isFinite(was.head) ? is.head - was.head : 0;
    if (!isStretched) moveAlong(sequence, was.end, longer + cut);
    else stretchFilm(sequence, [was.start, was.end], longer, was.end);
    moveAlong(sequence, was.start + Math.max(0, cut), -cut);
    [next, now] = [was.start, is.start];
  }
  moveAlong(sequence, next, now - next);
  putBack();
}
