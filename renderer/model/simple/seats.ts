import { countUpTo } from '../../../src/core/model/bisect';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { FilmPart } from '../inStep/captionsInStep';
import type { FrameRange } from '../timeline/gaps';
import { NO_LIMIT } from '../timeline/gaps';
import { isEndless, tailHandle } from '../timeline/handles';
import type { Extent } from '../timeline/lookup';
import { frames } from './clips';
import { seqOf } from './lanes';
import type { MainClip, Moves } from './mainMoves';
import { frameAfter, frameIn, partOf, reachOver } from './mainMoves';
import { titleUse } from './titles/titleUse';

/** Where a clip over the main lane was before an edit. */
export interface Over extends Extent {
  /** Whether it stays there, whatever becomes of its shot. */
  stays?: boolean;
}

/** Where it may be after that. */
export interface Seat extends Extent {
  /** The frame by which it has to be over. */
  latest: number;
  /** Whether the film begins with it. */
  isFirst?: boolean;
}

/** Seconds from its beginning in which a film has its title, and to its end its credits. */
const EDGE = 3;

/** Seconds that it takes to read a title. */
export const READABLE = 1.5;

/** A clip of the main lane that is still in the film. */
type Present = Required<MainClip>;

/** How many frames of some clips a range covers. */
const covered = ([start, end]: FrameRange, ranges: readonly FrameRange[]): number =>
  ranges.reduce((sum, [from, to]) => sum + Math.max(0, Math.min(end, to) - Math.max(start, from)), 0);

const rangeOf = ({ was }: MainClip): FrameRange => [was.start, was.end];

/** The clips of the main lane below a range, with those on both sides of a pause that is cut out there. */
function shotsBelow({ shots }: Moves, [start, end]: FrameRange): MainClip[] {
  let [from, to] = [countUpTo(shots, start, ({ was }) => was.end), countUpTo(shots, end - 1, ({ was }) => was.start)];
  const isPause = (at: number) => shots[at]?.was.id === '' && shots[at].was.itemId !== undefined;
  while (isPause(from) || isPause(from - 1)) from--;
  while (isPause(to - 1) || isPause(to)) to++;
  return shots.slice(from, to).filter(({ was }) => was.itemId);
}

/** The pieces that still follow each other around the one that a range mostly covers. */
function together(pieces: readonly Present[], range: FrameRange): readonly Present[] {
  const shares = pieces.map((piece) => covered(range, [rangeOf(piece)]));
  let first = shares.indexOf(Math.max(...shares));
  let last = first;
  while (first > 0 && pieces[first - 1]!.is.end === pieces[first]!.is.start) first--;
  while (pieces[last + 1]?.is.start === pieces[last]!.is.end) last++;
  return pieces.slice(first, last + 1);
}

/**
 * With the film goes what lies over most of it up to its end, such as a logo or a second camera. Its title stays at the beginning when another
 * shot comes there. Its credits, a heading that comes late in the last shot or behind it, keep their distance to the end.
 */
function seatInFilm(project: Project, moves: Moves, clip: Clip, { start, duration, stays }: Over, below: readonly MainClip[]): Seat | undefined {
  const { shots, end: [was, is] } = moves;
  const end = start + duration;
  const seat = { start, duration, latest: NO_LIMIT };
  if (end >= was && duration > was / 2 && below.length > 1) return { ...seat, duration: duration + Math.min(is - was, tailHandle(clip)) };
  if (stays) return seat;
  const [first, last] = [shots[0], shots.at(-1)];
  if (!first || !last || titleUse(project, clip) !== 'heading') return undefined;
  const edge = frames(seqOf(project), EDGE);
  if (start <= edge && start < first.was.end && first.is?.start !== 0) return { ...seat, isFirst: true };
  const isCredits = end >= was - edge && 2 * start >= last.was.start + was;
  return isCredits ? { ...seat, start: Math.max(0, start + is - was) } : undefined;
}

/**
 * How long a clip is seen over what is left of its shot: captions as long as their words are heard, other titles less by the pauses that go, as far
 * as they can be read then.
 */
function lengthAfter(project: Project, clip: Clip, { start, duration }: Over, shots: readonly MainClip[], parts: readonly FilmPart[]): number {
  const range: FrameRange = [start, start + duration];
  const use = titleUse(project, clip);
  const lost = (gone: readonly MainClip[]) => covered(range, gone.map(rangeOf));
  if (use === 'caption') return duration - lost(shots) + parts.reduce((sum, part) => sum + Math.round(covered(range, [part.range]) * part.factor), 0);
  return use ? Math.max(Math.min(duration, frames(seqOf(project), READABLE)), duration - lost(shots.filter(({ was }) => was.id === ''))) : duration;
}

/**
 * Where a clip may be after an edit: with the film, or over the pictures of the shot that it mostly covers. It reaches over that no further than
 * before. Nothing if it goes with its shot.
 */
export function seatAfter(project: Project, moves: Moves, clip: Clip, was: Over): Seat | undefined {
  const { start, duration } = was;
  const range: FrameRange = [start, start + duration];
  const below = shotsBelow(moves, range);
  const seat = seatInFilm(project, moves, clip, was, below);
  if (seat) return seat;

  // Pieces of one recording are one shot.
  const middle = below.find((shot) => shot.was.end > start + duration / 2);
  const recording = below.filter((shot) => shot.was.itemId === middle?.was.itemId);
  const shots = [recording, below].find((some) => covered(range, some.map(rangeOf)) > duration / 2);
  if (!shots) return { start: frameAfter(moves, start), duration, latest: NO_LIMIT };
  const left = shots.filter((piece): piece is Present => piece.is !== undefined);
  if (!left.length) return undefined;

  const pieces = shots === recording ? together(left, range) : left;
  const [first, last] = [pieces[0]!, pieces.at(-1)!];
  const parts = pieces.map((piece) => partOf(piece.was, piece.is));
  const length = lengthAfter(project, clip, was, shots, parts);
  const early = first.was.start - start;
  // A second camera would be out of step without what it shows before its shot.
  const lead = isEndless(clip) ? reachOver('before', first, early) : Math.max(0, early);
  const wished = frameIn(parts.find((part) => part.range[1] > start) ?? parts.at(-1)!, start) - lead;
  const latest = last.is.end + reachOver('behind', last, range[1] - last.was.end);
  return { start: Math.max(Math.min(wished, first.is.start), Math.min(wished, latest - length)), duration: length, latest };
}
