import type { Clip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { headHandle, tailHandle } from '../timeline/handles';
import { clipEnd } from '../timeline/lookup';
import { forReading } from '../timeline/reading';
import { mainTrack } from './lanes';
import { resizeClip } from './pieces';

/** A cut that is heard earlier or later than it is seen: one scene's sound makes way for the other's, which reaches over the cut. */
export interface SoundCut {
  /** The sound that makes way, at which of its ends, and the one that reaches over. */
  id: string;
  side: 'start' | 'end';
  over: string;
  /** Whether its picture is played backwards. */
  reverse: boolean;
  /** Both scenes as they are played, and what links them to their sounds: that is new once another video has taken a scene's place. */
  scenes: string;
}

const scenesOf = (picture: Clip, neighbour: Clip | undefined): string =>
  [picture, neighbour].map((clip) => `${clip?.id} ${clip?.duration} ${clip?.speed.reverse} ${clip?.linkId}`).join();

const byLink = (clips: readonly Clip[]): ReadonlyMap<string, number> =>
  new Map(clips.flatMap(({ linkId }, at) => (linkId ? [[linkId, at]] : [])));

/** Those of the main lane, whose sounds may lie on several lanes. Takes the sequence as it reads. */
export function soundCutsOf(now: Sequence): SoundCut[] {
  const pictures = mainTrack(now).clips;
  const pictureOf = byLink(pictures);
  const soundsOf = pictures.map((): Clip[] => []);
  for (const { clips, locked } of now.audioTracks) {
    if (!locked) for (const clip of clips) soundsOf[pictureOf.get(clip.linkId ?? '') ?? -1]?.push(clip);
  }
  return pictures.slice(1).flatMap((next, i) => {
    const last = pictures[i]!;
    if (clipEnd(last) !== next.start) return [];
    return soundsOf[i]!.flatMap((before) => soundsOf[i + 1]!.flatMap((sound): SoundCut[] => {
      if (clipEnd(before) !== sound.start || sound.start === next.start) return [];
      return [sound.start < next.start
        ? { id: before.id, side: 'end', over: sound.id, reverse: last.speed.reverse, scenes: scenesOf(last, next) }
        : { id: sound.id, side: 'start', over: before.id, reverse: next.speed.reverse, scenes: scenesOf(next, last) }];
    }));
  });
}

/** Lets the copy of a sound that made way in a film, by the cuts noted there, do so only for those that it lies beside. */
export function copySoundCuts(cuts: SoundCut[], from: string, to: string, noted: readonly SoundCut[] = cuts): void {
  cuts.push(...noted.filter(({ id }) => id === from).map((cut) => ({ ...cut, id: to, scenes: '' })));
}

/** A clip of a lane, to be changed: where the film is no draft but plain records, a copy takes the place of a frozen one. */
function changeable({ clips }: Track, at: number): Clip {
  const clip = clips[at]!;
  return Object.isFrozen(clip.effects) ? clips[at] = deepCopy(clip) : clip;
}

/**
 * Once scenes have another length or other neighbours, lets each sound that made way do so for as much as still reaches over its cut:
 * silence would stand there. Answers whether any changed.
 */
export function keepSoundCuts(sequence: Sequence, cuts: readonly SoundCut[]): boolean {
  if (!cuts.length) return false;
  const now = forReading(sequence);
  const pictures = mainTrack(now).clips;
  const pictureOf = byLink(pictures);
  const sounds = now.audioTracks.flatMap(({ clips }, lane) => clips.map((clip, at) => ({ clip, lane, at })));
  const placeOf = new Map(sounds.map((place) => [place.clip.id, place]));
  let changed = false;
  for (const { id, side, over, reverse, scenes } of cuts) {
    const place = placeOf.get(id);
    const index = pictureOf.get(place?.clip.linkId ?? '');
    if (!place || index === undefined) continue;
    const picture = pictures[index]!;
    // Turned round, it makes way at its other end.
    const isEnd = (side === 'end') === (picture.speed.reverse === reverse);
    const neighbour = pictures[isEnd ? index + 1 : index - 1];
    if (scenesOf(picture, neighbour) === scenes) continue;
    const { clip } = place;
    const beside = sounds.flatMap((other) => (neighbour?.linkId && other.clip.linkId === neighbour.linkId ? other.clip : []));
    const isMet = [placeOf.get(over)?.clip, ...beside].some((other) => other && (isEnd ? other.start === clipEnd(clip) : clipEnd(other) === clip.start));
    if (isMet) continue;
    const sound = changeable(sequence.audioTracks[place.lane]!, place.at);
    const start = isEnd ? sound.start : Math.max(clip.start - headHandle(clip), picture.start, ...beside.map(clipEnd));
    const end = isEnd ? Math.min(clipEnd(clip) + tailHandle(clip), clipEnd(picture), ...beside.map((other) => other.start)) : clipEnd(sound);
    if (start >= end) continue;
    resizeClip(sequence, sound, start, end);
    changed = true;
  }
  return changed;
}

/** Where scenes that meet would be heard together since the sound of one reaches over their cut, the other's makes way, by up to a half. */
export function makeWayAtCuts(sequence: Sequence): void {
  const now = forReading(sequence);
  const pictures = mainTrack(now).clips;
  const pictureOf = byLink(pictures);
  for (const [lane, { clips, locked }] of now.audioTracks.entries()) {
    for (const [at, next] of clips.entries()) {
      const last = clips[at - 1];
      const index = pictureOf.get(next.linkId ?? '');
      if (locked || !last || index === undefined || pictureOf.get(last.linkId ?? '') !== index - 1) continue;
      const overlap = clipEnd(last) - next.start;
      const cut = pictures[index]!.start;
      const isEarly = next.start < cut;
      if (overlap <= 0 || isEarly === clipEnd(last) > cut || 2 * overlap > (isEarly ? last : next).duration) continue;
      const sound = changeable(sequence.audioTracks[lane]!, isEarly ? at - 1 : at);
      if (isEarly) resizeClip(sequence, sound, sound.start, next.start);
      else resizeClip(sequence, sound, clipEnd(last), clipEnd(sound));
    }
  }
}
