import type { Clip } from '../../../src/core/model/clip';
import type { Track } from '../../../src/core/model/sequence';
import { sortClips } from '../timeline/cutting';

/**
 * Lets titles, cutaways, music and effects stay over their scenes, which are elsewhere now: `place` tells where a frame of the film is.
 * What lies over scenes that parted stays, as music under the whole film does, and so does all of a track where others are in the way.
 */
export function followScenes(tracks: readonly Track[], place: (frame: number) => number): void {
  const movement = ({ start, duration }: Clip): number => {
    const [early, late] = [1 / 4, 3 / 4].map((part) => start + Math.floor(duration * part)).map((frame) => place(frame) - frame);
    return early === late ? early! : 0;
  };
  // Linked clips go together. One whose partner isn't here was left behind on purpose.
  const links = new Map<string, Clip[]>();
  for (const clip of tracks.flatMap(({ clips }) => clips)) if (clip.linkId) links.set(clip.linkId, [...links.get(clip.linkId) ?? [], clip]);
  const moved = tracks.map((track) => {
    const clips = track.clips.map((clip) => {
      const partners = clip.linkId ? links.get(clip.linkId)! : [clip];
      return { clip, start: clip.start + (clip.linkId && partners.length < 2 ? 0 : movement(partners[0]!)) };
    }).sort((a, b) => a.start - b.start);
    const isFree = clips.every(({ start }, i) => start >= (i > 0 ? clips[i - 1]!.start + clips[i - 1]!.clip.duration : 0));
    return { track, clips, isFree, isLinked: clips.some(({ clip }) => clip.linkId) };
  });
  const areLinkedFree = moved.every(({ isFree, isLinked }) => isFree || !isLinked);
  for (const { track, clips, isFree, isLinked } of moved) {
    if (!isFree || (isLinked && !areLinkedFree)) continue;
    for (const { clip, start } of clips) clip.start = start;
    sortClips(track);
  }
}
