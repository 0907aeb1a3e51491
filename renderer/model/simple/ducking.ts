import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { keysOf } from '../../../src/core/model/keyframes';
import type { Sequence } from '../../../src/core/model/sequence';
import { animated, effectDefinition, findEffect, newEffect, removeEffect } from '../effects/effects';
import { NAMES, placeEffect } from '../effects/placeEffect';
import { isSame } from '../store/isSame';
import type { FrameRange } from '../timeline/gaps';
import { mergedRanges } from '../timeline/gaps';
import { clipEnd, findClip } from '../timeline/lookup';
import { frames, runsOf } from './clips';
import { extraVoiceTracks, isLaneMuted, LANES, musicTrack, voiceTrack } from './lanes';
import { isHeard } from './volume';

/** dB. */
const LOWERED = -12;
/** Seconds that the music takes to go down and to come back. */
const SLOPE = 0.3;

/** Lowers a song while someone talks. */
export function setDucking(clip: Clip, on: boolean): void {
  clip.movriDuck = on;
}

export const isDucking = (clip: Clip): boolean => clip.movriDuck === true;

/** Whether somebody talks while a song plays that goes down for it. */
export const isLowered = (clip: Clip): boolean => findEffect(clip, 'volume', NAMES.ducking) !== undefined;

const heardVoices = (sequence: Sequence): Clip[] => [voiceTrack(sequence), ...extraVoiceTracks(sequence)]
  .filter((track) => !isLaneMuted(sequence, track))
  .flatMap((track) => track.clips.filter(isHeard));

/** What makes room for itself: voice-overs and detached sound, unless the advanced editor calls it something else than dialogue. */
const speechIn = (sequence: Sequence): Clip[] => heardVoices(sequence)
  .filter(({ linkId, movriSound = 'dialogue' }) => !linkId && movriSound === 'dialogue');

/** Whether a video's own sound is heard while a song plays. The song doesn't go down for whoever talks there. */
export const playsOverVideo = (sequence: Sequence, song: Clip): boolean => heardVoices(sequence)
  .some((voice) => voice.linkId && voice.start < clipEnd(song) && clipEnd(voice) > song.start);

/** When someone is heard to talk. Between sentences the music doesn't come back. */
function speechRanges(sequence: Sequence): FrameRange[] {
  const pause = 2 * frames(sequence, SLOPE) - 1;
  return mergedRanges(speechIn(sequence).map((clip) => [clip.start, clipEnd(clip) + pause])).map(([from, to]) => [from, to - pause]);
}

/** Whether speech went into a scene that was nested: it is still heard there, though nobody looks for it. */
function isSpeechNested(was: Sequence, is: Sequence): boolean {
  const isAround = (voice: Clip) => (scene: Clip) => scene.linkId !== undefined && scene.nestedSequenceId !== undefined
    && scene.start <= voice.start && clipEnd(scene) >= clipEnd(voice) && !findClip(was, scene.id);
  return speechIn(was).some((voice) => !findClip(is, voice.id) && is.audioTracks.some(({ clips }) => clips.some(isAround(voice))));
}

/** Lets a song keep the levels that it has, as if they had been set by hand. */
export function keepLowering(clip: Clip): void {
  const lowering = findEffect(clip, 'volume', NAMES.ducking);
  if (lowering) lowering.name = effectDefinition(lowering.effectId).name;
  setDucking(clip, false);
}

/**
 * The levels of a clip by its frames; nothing while nobody talks. `song` are the clips that play the same song right before and after,
 * with the clip itself: it goes down and up across a cut as if there were none.
 */
function duckedVolume(sequence: Sequence, clip: Clip, speech: readonly FrameRange[], song: readonly Clip[]) {
  const slope = frames(sequence, SLOPE);
  const [first, last] = [song[0]!.start - clip.start, clipEnd(song.at(-1)!) - clip.start];
  const within = (frame: number) => Math.max(first, Math.min(last, frame));
  const steps = speech
    .map(([from, to]) => [from - clip.start, to - clip.start] as const)
    // What was said right before the clip, or is said right after it, counts where the song goes on there.
    .filter(([from, to]) => to > Math.max(first, 0 - slope) && from < Math.min(last, clip.duration + slope))
    .flatMap(([from, to]): [number, number][] =>
      [[within(from - slope), 0], [within(from), LOWERED], [within(to), LOWERED], [within(to + slope), 0]]);
  return steps.length ? animated<number>([first, 0], ...steps) : undefined;
}

/** Whether a song goes down and up as it does for speech, whenever that was, and not as somebody changed it by hand. */
export function isLowering(sequence: Sequence, { params: { level } }: EffectInstance): boolean {
  const keys = keysOf(level);
  const slope = frames(sequence, SLOPE);
  const changes = keys.slice(1).flatMap((key, i) => (key.value === keys[i]!.value ? [] : [key.time - keys[i]!.time]));
  return keys.length > 0
    && keys.every(({ value, interpolation }) => (value === 0 || value === LOWERED) && interpolation === 'linear')
    // At the song's ends there may be less room.
    && changes.every((length, i) => length === slope || (length < slope && (i === 0 || i === changes.length - 1)));
}

/** The levels that each clip of the music lane should have. */
function dueLevels(now: Sequence) {
  const music = musicTrack(now);
  const speech = music.clips.some(isDucking) ? speechRanges(now) : [];
  return new Map(runsOf(music.clips).flatMap((song) => song.map((clip) =>
    [clip, isDucking(clip) ? duckedVolume(now, clip, speech, song) : undefined])));
}

/** Derives the lowering of every song anew, but for those that are `kept` as they are. `now` is the sequence as it reads. */
export function applyDucking(sequence: Sequence, now: Sequence, kept: (clip: Clip) => boolean = () => false): void {
  const due = dueLevels(now);
  for (const [i, track] of now.audioTracks.entries()) {
    for (const [k, clip] of track.clips.entries()) {
      const level = due.get(clip);
      const present = findEffect(clip, 'volume', NAMES.ducking);
      if (isSame(present?.params.level, level) || kept(clip)) continue;
      const changed = sequence.audioTracks[i]!.clips[k]!;
      removeEffect(changed, 'volume', NAMES.ducking);
      if (level) placeEffect(changed, newEffect('volume', NAMES.ducking, { level }));
    }
  }
}

/**
 * Lowers songs where someone talks after an edit of the advanced editor, too. What was changed or taken away by hand stays so, also
 * by this edit. Both sequences as they read.
 */
export function followSpeech(sequence: Sequence, was: Sequence, is: Sequence): void {
  const hasLanes = [was, is].every(({ audioTracks }) => audioTracks.length > LANES.music);
  if (was.audioTracks === is.audioTracks || !hasLanes || !musicTrack(is).clips.some(isDucking)) return;
  if (isSpeechNested(was, is)) {
    for (const clip of musicTrack(sequence).clips) if (isLowered(clip)) keepLowering(clip);
    return;
  }
  const due = dueLevels(was);
  const before = new Map([...due.keys()].map((clip) => [clip.id, clip]));
  const songs = new Set(musicTrack(is).clips);
  applyDucking(sequence, is, (clip) => {
    const earlier = before.get(clip.id);
    // The levels of a piece moved with its beginning.
    const isPiece = earlier?.inPoint !== clip.inPoint;
    const lowering = findEffect(clip, 'volume', NAMES.ducking);
    if (!songs.has(clip) || (!isPiece && !isSame(findEffect(earlier, 'volume', NAMES.ducking), lowering))) return true;
    return lowering ? !lowering.enabled || !isLowering(is, lowering) : !earlier || due.get(earlier) !== undefined;
  });
}
