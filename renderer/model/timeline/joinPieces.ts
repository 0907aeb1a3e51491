import type { Clip } from '../../../src/core/model/clip';
import { grouped } from '../../../src/core/model/grouped';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { allClips, clipsBeside } from './lookup';
import { areOneRecording } from './oneRecording';
import { partingLinks } from './shots';

/**
 * For films of version 1.0: there, each piece that was cut off a picture or a sound alone had a link of its own. It gets that of what it is heard
 * or seen with, where this has more of the same recording, in step with it.
 */
export const joinPieces = (sequence: Sequence): void => partingLinks(sequence, () => {
  let hasJoined: boolean;
  do {
    hasJoined = false;
    for (const [own, others] of [[sequence.audioTracks, sequence.videoTracks], [sequence.videoTracks, sequence.audioTracks]] as const) {
      const linksOf = (tracks: readonly Track[]) => new Set(tracks.flatMap(({ clips }) => clips.flatMap(({ linkId }) => linkId ?? [])));
      const [seen, heard] = [linksOf(own), linksOf(others)];
      const alone = own.flatMap(({ clips }) => clips.filter(({ linkId }) => linkId && !heard.has(linkId)));
      const links = grouped(alone.length ? allClips(sequence) : [], ({ linkId }) => linkId);
      const isOf = (clip: Clip) => ({ linkId = '' }: Clip) => seen.has(linkId) && links.get(linkId)!.some((other) => areOneRecording(other, clip));
      for (const clip of alone) {
        const beside = clipsBeside(others, clip).find(isOf(clip));
        if (!beside) continue;
        clip.linkId = beside.linkId!;
        hasJoined = true;
      }
    }
  } while (hasJoined);
});
