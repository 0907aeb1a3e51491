/*
 * Checks what is heard of a film: volume, fades, muting, cleaning up, songs that go down under
 * speech, and the lanes that sounds land on. The tests build a small film, change it through the
 * same functions that edit a project, and read the resulting keyframes as short texts. Many
 * changes are made through the picture clip and looked for on the sound linked to it. Times are
 * frames from the beginning of a clip, 30 to a second, so keys that a cut left outside a clip have
 * negative times or lie behind its end. Ducking is worked out by `normalise`, which has to run
 * after an edit before its curve is read.
 */
import { expect, test } from 'vitest';
import type { Clip } from '../../../src/core/model/clip';
import { createClip } from '../../../src/core/model/clip';
import { evalNumberParam, isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Sequence } from '../../../src/core/model/sequence';
import { animated, findEffect, newEffect } from '../effects/effects';
import { getFades, setFades } from '../effects/fades';
import { addVoiceOver, addItem } from './addItem';
import { hasCleanup, setCleanup } from './cleanup';
import { clipById, clipEnd } from './clips';
import { remove, split } from './cut';
import { isLowered, setDucking } from './ducking';
import { extraVoiceTracks, mainTrack, musicTrack, seqOf, soundTrack, voiceTrack } from './lanes';
import { stepToVideoEnd, trim } from './length';
import { moveFree, toOverlay } from './move';
import { normalise } from './normalise';
import { testFilm, testItem } from './testFilm';
import { detachAudio, getVolume, isMuted, setMuted, setVolume } from './volume';

/** "0:-96 30:0", or the plain value. */
function curve(clip: Clip, id: string, param: string, name?: string): unknown {
  // Undefined if the clip has no such effect, which is how the tests see that a song isn't
  // lowered.
  const stored = findEffect(clip, id, name)?.params[param];
  return isAnimatedParam(stored) && stored.animated
    ? stored.keyframes.map(({ time, value }) => `${time}:${typeof value === 'number' ? Math.round(value * 100) / 100 : String(value)}`).join(' ')
    : stored;
}

/**
 * A film with shots of these lengths in frames. `picture` and `sound` are the two halves of its
 * first shot.
 */
const film = (...lengths: number[]) => {
  const project = testFilm(...lengths);
  const sequence = seqOf(project);
  return { project, sequence, picture: mainTrack(sequence).clips[0]!, sound: voiceTrack(sequence).clips[0]! };
};

// The level is 20 · log10(percent / 100), so half is about -6.02 dB and double 6.02 dB. The
// logarithm has no value for 0, so silence is -96 dB.
test.each([[0, -96], [50, -6.02], [100, 0], [200, 6.02]])('%i %% is %f dB', (percent, level) => {
  const { sequence, picture, sound } = film(100);
  setVolume(sequence, picture, percent);
  expect([getVolume(sound), curve(sound, 'volume', 'level'), picture.effects]).toEqual([percent, expect.closeTo(level, 2), []]);
});

test.each([true, false])('an item that plays one channel of its file is heard so; with a picture: %s', (picture) => {
  const { project, sequence } = film(100);
  const item = testItem(project, 'right', { picture });
  // The choice belongs to the item, so each clip made from it has to take it over, whether or not
  // a picture comes along.
  item.interpret = { channelMap: [1] };
  addItem(project, item);
  const sounds = sequence.audioTracks.flatMap(({ clips }) => clips).filter(({ itemId }) => itemId === item.id);
  expect(sounds.map(({ channelMap }) => channelMap)).toEqual([[1]]);
});

test('picture and sound fade together, at their own volume and half of a short clip at most', () => {
  const { project, sequence, picture, sound } = film(100);
  setVolume(sequence, picture, 50);
  setFades(sequence, picture, { fadeIn: 1 });
  expect([curve(sound, 'volume', 'level'), getVolume(sound), curve(picture, 'opacity', 'opacity')]).toEqual(['0:-96 30:-6.02', 50, '0:0 30:100']);
  setFades(sequence, picture, { fadeIn: 2, fadeOut: 0.5 });
  setVolume(sequence, picture, 100);
  // Leaves 40 frames. The fade in of 60 frames is held to half of them, 20; the fade out of 15
  // fits and runs from 25 to 40.
  trim(project, picture.id, 'end', -60);
  expect([curve(sound, 'volume', 'level'), curve(picture, 'opacity', 'opacity')]).toEqual(['0:-96 20:0 25:0 40:-96', '0:0 20:100 25:100 40:0']);
  // The lengths asked for are kept beside the shortened keys, so a clip that gets longer again can
  // have its 2 seconds back.
  expect([getFades(sound), getVolume(sound)]).toEqual([{ fadeIn: 2, fadeOut: 0.5 }, 100]);
  setFades(sequence, picture, { fadeIn: 0, fadeOut: 0 });
  // Without fades the values are plain again, with no keyframes left behind.
  expect([curve(picture, 'opacity', 'opacity'), curve(sound, 'volume', 'level')]).toEqual([100, 0]);
});

test('fades end at the opacity and the level that a clip has of itself, animated ones too', () => {
  const { project, sequence, picture, sound } = film(100);
  picture.effects.push(newEffect('opacity', undefined, { opacity: 60 }));
  // From -10 dB to -4 dB in 50 frames is 0.12 dB a frame. The fade in therefore ends at -10 + 30 ·
  // 0.12 = -6.4 dB, and the fade out begins at the -4 dB held since frame 50.
  sound.effects.push(newEffect('volume', undefined, { level: animated<number>([0, -10], [50, -4]) }));
  setFades(sequence, picture, { fadeIn: 1, fadeOut: 1 });
  expect([curve(picture, 'opacity', 'opacity'), curve(sound, 'volume', 'level')]).toEqual(['0:0 30:60 70:60 100:0', '0:-96 30:-6.4 50:-4 70:-4 100:-96']);
  setVolume(sequence, picture, 50);
  // Tidying up must not take the clip's own 60 % for a part of the fade and set it to 100.
  normalise(project);
  expect(curve(picture, 'opacity', 'opacity')).toBe('0:0 30:60 70:60 100:0');
  expect(getVolume(sound)).toBe(50);
});

// The last number is the volume of the highest key: -6 dB is about 50 %, however far the song goes
// down afterwards. The key at -10 lies before the clip, as after a cut.
test.each([
  ['a fade made by hand', [[0, -60], [50, 0]], 100],
  ['a fade that was cut through', [[-10, -96], [20, 0]], 100],
  ['a song that goes down', [[0, -6], [50, -26]], 50],
] as const)('a volume is that of the loudest moment, and comes back from silence with its ups and downs: %s', (_, keys, percent) => {
  const { sequence, picture, sound } = film(100);
  sound.effects.push(newEffect('volume', undefined, { level: animated<number>(...keys.map(([time, level]): [number, number] => [time, level])) }));
  expect(getVolume(sound)).toBe(percent);
  // At 0 the whole curve is silent, so its ups and downs would be lost here if they were worked
  // out from the levels alone.
  for (const next of [0, 100]) setVolume(sequence, picture, next);
  // At 100 % the loudest key lies at 0 dB and the others keep their distance to it: -6 and -26
  // become 0 and -20.
  const loudest = Math.max(...keys.map(([, level]) => level));
  expect(curve(sound, 'volume', 'level')).toBe(keys.map(([time, level]) => `${time}:${level - loudest}`).join(' '));
});

test('what a cut left of a fade goes when that fade is set anew', () => {
  const { project, sequence, picture } = film(200);
  setFades(sequence, picture, { fadeIn: 1, fadeOut: 2 });
  // Gives pieces of 10, 160 and 30 frames. Each keeps all four keys, moved by where it begins: the
  // key at 140 is at 130 in the second piece and at -30 in the third.
  for (const frame of [10, 170]) split(project, frame);
  const pieces = [mainTrack(sequence), voiceTrack(sequence)].flatMap(({ clips }) => clips);
  const curves = () => pieces.map((clip) => (clip.kind === 'audio' ? curve(clip, 'volume', 'level') : curve(clip, 'opacity', 'opacity')));
  expect(curves().slice(0, 3)).toEqual(['0:0 30:100 140:100 200:0', '-10:0 20:100 130:100 190:0', '-170:0 -140:100 -30:100 30:0']);
  // The first round puts new fades of 3 frames over the remains, the second takes them out. A key
  // left from the old fades would keep a curve from becoming a plain value.
  for (const seconds of [0.1, 0]) {
    for (const piece of mainTrack(sequence).clips) setFades(sequence, piece, { fadeIn: seconds, fadeOut: seconds });
  }
  expect(curves()).toEqual([100, 100, 100, 0, 0, 0]);
});

test('a piece of a faded shot that gets longer than the whole was fades at its own ends, and isn\'t black beyond the old ones', () => {
  const { project, sequence, picture } = film(300);
  // Leaves 100 frames in the middle and as many unseen on either side, which the later trims need
  // to make the piece longer.
  for (const [side, frames] of [['start', 100], ['end', -100]] as const) trim(project, picture.id, side, frames);
  setFades(sequence, picture, { fadeIn: 1, fadeOut: 1 });
  const [id] = split(project, 20);
  // What stays is the piece from 20 to 60: 40 frames, with keys that reach from -20 to 80.
  remove(project, [picture.id, split(project, 60)[0]!]);
  const curves = () => [mainTrack, voiceTrack].map((lane) => lane(sequence).clips[0]!)
    .map((clip) => (clip.kind === 'audio' ? curve(clip, 'volume', 'level') : curve(clip, 'opacity', 'opacity')));
  expect(curves()).toEqual(['-20:0 10:100 50:100 80:0', '-20:-96 10:0 50:0 80:-96']);
  // At 50 frames the piece still ends before the old fade out is over at 80, so the curve stays as
  // the cuts left it.
  trim(project, id!, 'end', 10);
  expect(curves()[0]).toBe('-20:0 10:100 50:100 80:0');
  // At 100 frames all after 80 would be black. The fade out moves to 70 to 100, while the start
  // keeps what the cut left.
  trim(project, id!, 'end', 50);
  expect(curves()[0]).toBe('-20:0 10:100 50:100 70:100 100:0');
  // Now the piece begins 60 frames earlier, before the old key at -20, so its fade in moves to its
  // own first frame too.
  trim(project, id!, 'start', -60);
  expect(curves()).toEqual(['0:0 30:100 130:100 160:0', '0:-96 30:0 130:0 160:-96']);
});

test('a fade that a cut left whole in a short piece goes along with its end, and can be taken out', () => {
  const { project, sequence, picture } = film(300);
  trim(project, picture.id, 'end', -100);
  setFades(sequence, picture, { fadeOut: 2 });
  // The fade out ran from 140 to 200 and lies whole in the second piece, from 40 to 100.
  const [id] = split(project, 100);
  const curves = () => [curve(clipById(sequence, id!)!, 'opacity', 'opacity'), curve(voiceTrack(sequence).clips[1]!, 'volume', 'level')];
  expect(curves()).toEqual(['-100:100 40:100 100:0', '-100:0 40:0 100:-96']);
  // With 40 frames more the fade of 60 ends at 140. With 60 less the piece has 80 frames, and half
  // of them, 40, is the most that a fade may take.
  for (const [frames, expected] of [[40, '0:100 80:100 140:0'], [-60, '0:100 40:100 80:0']] as const) {
    trim(project, id!, 'end', frames);
    expect(curves()[0]).toBe(expected);
  }
  const [rest] = split(project, 120);
  setFades(sequence, clipById(sequence, rest!)!, { fadeOut: 0 });
  expect(curve(clipById(sequence, rest!)!, 'opacity', 'opacity')).toBe(100);
});

test('muting, cleaning up and detaching act on the sound', () => {
  const { sequence, picture, sound } = film(100);
  setMuted(sequence, picture, true);
  setCleanup(sequence, picture, true);
  // The second call has to change nothing: five effects are expected below, not ten.
  setCleanup(sequence, picture, true);
  expect([isMuted(sequence, picture), sound.enabled, picture.enabled, hasCleanup(sequence, picture)]).toEqual([true, false, true, true]);
  expect(sound.effects.map(({ effectId, name }) => [effectId, name])).toEqual(
    ['highpass', 'dehummer', 'denoise', 'vocal-enhancer', 'single-band-compressor'].map((id) => [id, 'Clean up']));
  setCleanup(sequence, picture, false);
  detachAudio(sequence, picture);
  // The sound is no longer the picture's, so this must not switch it on. The picture counts as not
  // muted, having no sound of its own.
  setMuted(sequence, picture, false);
  expect([sound.effects, sound.enabled, isMuted(sequence, picture)]).toEqual([[], false, false]);
});

test('a shot is heard though its file lacks some of its sounds, and those stay off when it is muted and heard again', () => {
  const { sequence, picture, sound } = film(100);
  // The copy keeps the `linkId` of the sound and so belongs to the same shot. It is off because
  // its file lacks that sound, which mustn't make the shot look muted.
  const chat = { ...sound, id: 'chat', enabled: false, lacksSound: true };
  sequence.audioTracks.at(-1)!.clips.push(chat);
  const states = [undefined, true, false].map((muted) => {
    // The first state is read before anything is set, the others after muting and unmuting.
    if (muted !== undefined) setMuted(sequence, picture, muted);
    return [isMuted(sequence, picture), sound.enabled, chat.enabled];
  });
  expect(states).toEqual([[false, true, false], [true, false, false], [false, true, false]]);
});

test('a song goes down under speech, stays down in its pauses, and forgets it on another lane', () => {
  const { project, sequence, sound } = film(600);
  const [song] = addItem(project, testItem(project, 'song', { length: 600, picture: false }));
  setDucking(song!, true);
  setVolume(sequence, song!, 50);
  const ducked = () => {
    normalise(project);
    return curve(song!, 'volume', 'level', 'Ducking');
  };
  // The shot's own sound lies on the voice lane for the whole film, but doesn't count as speech
  // here.
  expect(ducked()).toBeUndefined();
  const talk = addVoiceOver(project, testItem(project, 'talk', { length: 100, picture: false }), 100);
  // Going down takes the 9 frames before the speech, 91 to 100, and coming back the 9 after it.
  // The volume stays 50, as ducking is an effect of its own.
  expect([ducked(), getVolume(song!)]).toEqual(['0:0 91:0 100:-12 200:-12 209:0', 50]);
  // From 200 to 217 are 17 frames, fewer than the 18 needed to come up and go down again, so the
  // song stays down.
  addVoiceOver(project, project.items.talk!, 217);
  expect(ducked()).toBe('0:0 91:0 100:-12 317:-12 326:0');
  // One frame later the pause is just long enough: up by 209 and at once down again to 218.
  sequence.audioTracks[3]!.clips[1]!.start = 218;
  expect(ducked()).toBe('0:0 91:0 100:-12 200:-12 209:0 209:0 218:-12 318:-12 327:0');
  talk.enabled = false;
  // The song now begins 2 frames into the speech that is left, 218 to 318. Keys before its start
  // are held at 0, so it is low from its first frame until 318 - 220 = 98.
  song!.start = 220;
  expect(ducked()).toBe('0:0 0:0 0:-12 98:-12 107:0');
  moveFree(project, song!.id, 0, soundTrack(sequence).id);
  expect(ducked()).toBeUndefined();
  expect([musicTrack(sequence).clips, sound.effects]).toEqual([[], []]);
});

test.each<[string, (talk: Clip, sequence: Sequence) => unknown]>([
  ['its lane is muted', (_, sequence) => { extraVoiceTracks(sequence)[0]!.muted = true; }],
  ['music alone is to be heard', (_, sequence) => { musicTrack(sequence).solo = true; }],
  ['its volume is 0', (talk, sequence) => setVolume(sequence, talk, 0)],
  ['the advanced editor muted it', (talk) => talk.effects.push(newEffect('mute-audio'))],
  ['the advanced editor knows it for an effect', (talk) => { talk.movriSound = 'sfx'; }],
])('a song stays as loud as it is where nobody is heard to talk: %s', (_, silence) => {
  const { project, sequence } = film(600);
  const [song] = addItem(project, testItem(project, 'song', { length: 600, picture: false })) as [Clip];
  setDucking(song, true);
  const talk = addVoiceOver(project, testItem(project, 'talk', { length: 100, picture: false }), 100);
  normalise(project);
  // Makes sure that the song was down before, or the check after `silence` would prove nothing.
  expect(isLowered(song)).toBe(true);
  silence(talk, sequence);
  normalise(project);
  expect(isLowered(song)).toBe(false);
});

test('a song that was cut goes down and up for speech as if it were whole', () => {
  const { project, sequence } = film(400);
  const [song] = addItem(project, testItem(project, 'song', { length: 400, picture: false })) as [Clip];
  setDucking(song, true);
  addVoiceOver(project, testItem(project, 'talk', { length: 60, picture: false }), 100);
  const levels = () => {
    normalise(project);
    // One level for each frame of all pieces in a row, so that curves with different keys can be
    // compared. Rounding keeps tiny differences of the arithmetic from counting.
    return musicTrack(sequence).clips.flatMap((clip) => Array.from({ length: clip.duration }, (_, time) =>
      Number(evalNumberParam(findEffect(clip, 'volume', 'Ducking')?.params.level, time, 0).toFixed(6))));
  };
  const whole = levels();
  expect([whole[90], whole[100], whole[159], whole[169]]).toEqual([0, -12, -12, 0]);
  // The cuts add up. They fall at the end of the speech, twice on the way down (91 to 100), once
  // on the way up (160 to 169) and far from both.
  for (const frame of [160, 95, 97, 165, 300]) {
    split(project, frame, [musicTrack(sequence).clips.find((clip) => clip.start < frame && clipEnd(clip) > frame)!.id]);
    expect(levels()).toEqual(whole);
  }
});

// A positive step makes the song longer, a negative one shorter. The video ends at 300: a song of
// 600 gives up 300, one cut to 100 can win 200, one of 90 has nothing more to show, and one that
// begins there would have no length left.
test.each([
  ['longer than the video', 600, 0, -300],
  ['cut short before', 600, 0, 200, 100],
  ['too short to reach it', 90, 0, 0],
  ['beginning where the video ends', 600, 300, 0],
])('a song %s goes to the video\'s end as far as it can', (_, length, start, step, shownLength = length) => {
  const { project, sequence } = film(300);
  const [song] = addItem(project, testItem(project, 'song', { length, picture: false }), { frame: start });
  trim(project, song!.id, 'end', shownLength - length);
  expect(stepToVideoEnd(project, musicTrack(sequence).clips[0]!)).toBe(step);
});

test('settings of a clip that is on no lane are read as they are', () => {
  expect([getVolume(createClip({ kind: 'audio' })), getFades(createClip({}))]).toEqual([100, { fadeIn: 0, fadeOut: 0 }]);
});

test('a sound that gives way to a song sounds as it did on its lane', () => {
  const { project, sequence } = film(900);
  const mix = { volumeDb: -12, pan: 20, outputId: 'ambience', keyframes: { volume: [{ time: 0, value: -3, interpolation: 'linear' as const }] } };
  Object.assign(musicTrack(sequence), mix);
  // Both lie within the 600 frames of the song that comes next, so both have to leave the lane.
  musicTrack(sequence).clips = [100, 300].map((start) => createClip({ start, duration: 60, name: 'birds' }));
  addItem(project, testItem(project, 'song', { length: 600, picture: false }), { frame: 0 });
  // The lane that takes them in needs the whole mix of the old one, or they would be louder,
  // elsewhere in the stereo picture or sent to another output. One new lane has to do for both.
  expect(extraVoiceTracks(sequence)).toMatchObject([{ ...mix, clips: [{ start: 100 }, { start: 300 }] }]);
});

test('who speaks over the film isn\'t heard through the effects of another lane', () => {
  const { project, sequence } = film(300);
  const voiceOver = testItem(project, 'voice-over', { length: 60, picture: false });
  addVoiceOver(project, voiceOver, 0);
  // The lane is empty but still leads to another output, so having room mustn't be enough to
  // choose it.
  extraVoiceTracks(sequence)[0]!.clips = [];
  extraVoiceTracks(sequence)[0]!.outputId = 'hall';
  // Clips of 60 frames at 0 and 100 don't overlap, so the second has to join the first on its lane
  // instead of getting a third.
  for (const frame of [0, 100]) addVoiceOver(project, voiceOver, frame);
  expect(extraVoiceTracks(sequence)).toMatchObject([{ clips: [] }, { outputId: null, clips: [{ start: 0 }, { start: 100 }] }]);
});

test('what is put on top of the video sounds as it did', () => {
  const { project, sequence, picture } = film(100, 300);
  voiceTrack(sequence).volumeDb = -3;
  // A level unlike that of the voice lane, so that the sound would be noticed if it landed here.
  soundTrack(sequence).volumeDb = -20;
  toOverlay(project, picture.id);
  // Found by its link to the picture, as the lane that it moves to may be a new one.
  const home = sequence.audioTracks.find(({ clips }) => clips.some(({ linkId }) => linkId === picture.linkId));
  expect([home?.volumeDb, soundTrack(sequence).clips]).toEqual([-3, []]);
});
