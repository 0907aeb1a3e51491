import type { Clip } from '../../../src/core/model/clip';
import type { Sequence } from '../../../src/core/model/sequence';
import { heardTracks } from './lookup';

/** The clips that sound in a clip of a sequence, as if they lay in its place. */
export function soundsInside(clip: Clip, around: Sequence, inside: Sequence): Clip[] {
  const [outer, inner] = [around, inside].map(({ settings: { timebase: { num, den } } }) => num / den) as [number, number];
  const pace = outer / inner;
  const { rate } = clip.speed;
  return heardTracks(inside).flatMap(({ clips }) => clips.filter(({ enabled }) => enabled)).map((sound) => ({
    ...sound, start: clip.start + (sound.start * pace - clip.inPoint) / rate, duration: sound.duration * pace / rate, inPoint: sound.inPoint * pace,
    speed: { ...sound.speed, rate: sound.speed.rate * rate },
  }));
}
