import type { Clip } from '../../../src/core/model/clip';
import type { Sequence } from '../../../src/core/model/sequence';
import { clipEnd, heardTracks } from './lookup';
import type { CameraPart } from './multicamSound';
import { cameraParts, soundOfCamera } from './multicamSound';

/** The part of a sound during which its camera is heard. */
function whileHeard(sound: Clip, { start, end, camera }: CameraPart): Clip[] {
  if (camera === undefined) return [sound];
  const [from, to] = [Math.max(start, sound.start), Math.min(end, clipEnd(sound))];
  return to > from ? [{ ...sound, start: from, duration: to - from, inPoint: sound.inPoint + (from - sound.start) * sound.speed.rate }] : [];
}

/** The clips that sound in a clip of a sequence, as if they lay in its place. Of several cameras that may be one at a time. */
export function soundsInside(clip: Clip, around: Sequence, inside: Sequence): Clip[] {
  const [outer, inner] = [around, inside].map(({ settings: { timebase: { num, den } } }) => num / den) as [number, number];
  const pace = outer / inner;
  const { rate } = clip.speed;
  const inPlace = (sound: Clip): Clip => ({
    ...sound, start: clip.start + (sound.start * pace - clip.inPoint) / rate, duration: sound.duration * pace / rate, inPoint: sound.inPoint * pace,
    speed: { ...sound.speed, rate: sound.speed.rate * rate },
  });
  return cameraParts(clip).flatMap((part) => heardTracks(soundOfCamera(inside, part.camera)).flatMap(({ clips }) =>
    clips.filter(({ enabled }) => enabled).flatMap((sound) => whileHeard(inPlace(sound), part))));
}
