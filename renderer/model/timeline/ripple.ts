import { t } from '../../../packages/app-core/i18n/translator';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { shiftTrack } from './cutting';
import { roomAt } from './gaps';
import { allTracks } from './lookup';
import { forReading } from './reading';

/** What moves in a ripple: the clips of a track that start at or after a frame. */
export interface RippleFrom {
  track: Track;
  frame: number;
  /** What starts earlier on this track can't come along. */
  fixed?: boolean;
}

/**
 * Adds what has to come along so that no picture parts from its sound: clips linked to those that move, with all that
 * follows them. Tracks that are locked, or don't follow when others ripple, are left out. Nothing when a clip would have
 * to move that can't.
 */
export function withLinked(sequence: Sequence, starts: readonly RippleFrom[]): RippleFrom[] | undefined {
  const given = new Map(starts.map((start) => [start.track.id, start]));
  const tracks = allTracks(sequence).filter((track) => given.has(track.id) || (track.syncLock && !track.locked));
  const lists = tracks.map((track) => forReading(track.clips));
  const links = new Map<string, { at: number; start: number }[]>();
  for (const [at, clips] of lists.entries()) {
    for (const { linkId, start } of clips) {
      if (!linkId) continue;
      const members = links.get(linkId);
      if (members) members.push({ at, start });
      else links.set(linkId, [{ at, start }]);
    }
  }
  const frames = tracks.map((track) => given.get(track.id)?.frame ?? Infinity);
  /** Clips that were found to move: [from, to) of a track. */
  const found = frames.map((from, at) => ({ at, from, to: Infinity }));
  for (const { at, from, to } of found) {
    for (const { start, linkId } of lists[at]!) {
      if (!linkId || start < from || start >= to) continue;
      for (const partner of links.get(linkId)!) {
        const before = frames[partner.at]!;
        if (partner.start >= before) continue;
        if (given.get(tracks[partner.at]!.id)?.fixed) return undefined;
        frames[partner.at] = partner.start;
        found.push({ at: partner.at, from: partner.start, to: before });
      }
    }
  }
  return tracks.flatMap((track, at) => (frames[at] === Infinity ? [] : { track, frame: frames[at]! }));
}

/** The part of `delta` that all of them can go: to the left until the first one meets an earlier clip. */
export const rippleLimit = (starts: readonly RippleFrom[], delta: number): number =>
  // Adding 0 turns a negative zero into 0.
  (delta < 0 ? -Math.min(-delta, ...starts.map(({ track, frame }) => roomAt(track, frame))) + 0 : delta);

/** Tells the person that what follows couldn't close up. */
export const gapStays = (): string => t('Clips on other sync-locked tracks are in the way: a gap stays.');

/**
 * Moves clips on several tracks by one common amount, and with them what is linked to them on others, so that all stay in
 * step. Answers how far they went.
 */
export function rippleTracks(sequence: Sequence, starts: readonly RippleFrom[], delta: number): number {
  const moving = withLinked(sequence, starts) ?? [];
  const moved = moving.length ? rippleLimit(moving, delta) : 0;
  for (const { track, frame } of moving) shiftTrack(track, frame, moved);
  return moved;
}
