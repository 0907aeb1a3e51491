import type { Clip } from '../../../src/core/model/clip';
import { newId } from '../../../src/core/model/ids';
import type { Sequence } from '../../../src/core/model/sequence';
import type { FrameRange } from './gaps';
import { mergedRanges } from './gaps';
import { allClips, clipEnd, extentOf } from './lookup';

/** The places of clips, those that touch or overlap as one. */
export const rangesOf = (clips: readonly Clip[]): FrameRange[] => mergedRanges(clips.map((clip) => [clip.start, clipEnd(clip)]));

/**
 * Ends links across ranges that were cleared, where nothing holds them together any more: what lies behind gets a link of
 * its own. Of a picture that kept its tail and a sound that kept its head, one may otherwise hold the other back.
 */
export function partLinks(sequence: Sequence, ranges: readonly FrameRange[]): void {
  const links = new Map<string, Clip[]>();
  for (const clip of allClips(sequence)) {
    if (!clip.linkId) continue;
    const members = links.get(clip.linkId);
    if (members) members.push(clip);
    else links.set(clip.linkId, [clip]);
  }
  for (const members of links.values()) {
    if (members.length < 2) continue;
    const [start, end] = extentOf(members);
    for (const [from, to] of ranges) {
      if (start >= to || end <= from) continue;
      const behind = members.filter((clip) => clip.start >= to);
      if (behind.length === 0 || !members.every((clip) => clip.start >= to || clipEnd(clip) <= from)) continue;
      const linkId = newId('link');
      for (const clip of behind) clip.linkId = linkId;
    }
  }
}
