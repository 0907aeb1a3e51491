import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import { evalNumberParam } from '../../../../src/core/model/keyframes';
import { rational } from '../../../../src/core/time/rational';
import { rmsLevelsDb } from '../../../audio/loudness/meters';
import { filmOf, mixerHere, recordings } from '../../../audio/testing/films';
import { noise } from '../../../audio/testing/signals';
import { clipLevel } from '../../../model/attributes/clipLevel';
import { setDuckedLevels } from '../../../model/attributes/duckedLevels';
import { newEffect } from '../../../model/effects/effects';
import { setOwnFades } from '../../../model/effects/fades';
import { hasCleanup, setCleanup } from '../../../model/simple/cleanup';
import { isMuted, setMuted } from '../../../model/simple/volume';
import { testClip, testTimeline } from '../../../model/timeline/testTimeline';
import { defaultDucking, generateDuckingKeyframes } from '../../core/commands/ducking';
import type { AudioType, DialogueSound, EssentialSoundState } from '../../core/state/sound';
import { buildEssentialSoundChain, eqPresetParams, reverbPresetParams } from './chain';
import { aloneIn, soundEdit } from './essentialSound';
import {
  ambiencePresets, dialoguePresets, musicPresets, sfxPresets, withAmbiencePreset, withDialoguePreset, withMusicPreset, withSfxPreset,
} from './presets';
import { readSound } from './readChain';
import {
  defaultAmbienceSound, defaultDialogueSound, defaultMusicSound, defaultSfxSound, defaultSound, eqPresetNames, reverbPresetNames,
} from './settings';

const dialogue = (change: (sound: DialogueSound) => void): EssentialSoundState => {
  const sound = defaultDialogueSound();
  change(sound);
  return { type: 'dialogue', dialogue: sound };
};
const on = (control: { enabled: boolean; amount?: number }, amount?: number) => Object.assign(control, { enabled: true }, amount === undefined ? {} : { amount });
const kinds = (state: EssentialSoundState) => buildEssentialSoundChain(state).map(({ effectId }) => effectId).join(' ');

test.each<[string, (sound: DialogueSound) => void, string]>([
  ['nothing', () => undefined, ''],
  ['everything', ({ repair, clarity, creative, clipVolume }) => [...Object.values(repair), clarity.dynamics, clarity.eq, clarity.enhanceSpeech, creative.reverb, clipVolume].forEach((control) => on(control)),
    'highpass dehummer denoise dereverb deesser vocal-enhancer parametric-eq single-band-compressor studio-reverb amplify'],
  ['cleaning up', ({ clarity }) => on(clarity.enhanceSpeech), 'highpass dehummer denoise vocal-enhancer deesser single-band-compressor'],
  ['cleaning up beside controls of its own', ({ repair, clarity }) => { on(clarity.enhanceSpeech); on(repair.reduceNoise); on(clarity.dynamics); },
    'denoise highpass dehummer vocal-enhancer deesser single-band-compressor'],
  ['muting', (sound) => { sound.mute = true; }, 'mute-audio'],
])('dialogue with %s', (_, change, expected) => {
  expect(kinds(dialogue(change))).toBe(expected);
});

test('amounts become parameters, and stay within their range', () => {
  const [rumble, dynamics] = buildEssentialSoundChain(dialogue(({ repair, clarity }) => { on(repair.reduceRumble, 4); on(clarity.dynamics, 10); }));
  expect(rumble).toMatchObject({ name: 'highpass', enabled: true, params: { cutoff: 92, q: 0.707, mode: 'highpass' } });
  expect(dynamics!.params).toEqual({ threshold: -19, ratio: 5, attack: 8, release: 120, makeup: 3, knee: 6 });
  expect(reverbPresetParams('Hall', 150)).toMatchObject({ size: 80, dry: 0, wet: 100 });
  expect(eqPresetParams('Podcast Voice', -3)).toMatchObject({ hpEnabled: true, hpFreq: 100, band1Gain: 0 });
  expect(buildEssentialSoundChain({ type: 'ambience', ambience: { ...defaultAmbienceSound(), stereoWidth: { enabled: true, width: 100 } } })[0]!.params.stereoExpand).toBe(0);
});

test('settings are read back from the effects that they made', () => {
  const amount = (most: number) => fc.integer({ min: 0, max: most * 10 }).map((tenths) => tenths / 10);
  const control = fc.record({ enabled: fc.boolean(), amount: amount(10) });
  const sound: fc.Arbitrary<DialogueSound> = fc.record({
    loudnessAutoMatch: fc.constant(false),
    repair: fc.record({
      reduceNoise: control, reduceRumble: control, deEss: control, reduceReverb: control,
      deHum: fc.record({ enabled: fc.boolean(), amount: amount(10), frequency: fc.constantFrom(50 as const, 60 as const) }),
    }),
    clarity: fc.record({
      dynamics: control, enhanceSpeech: fc.record({ enabled: fc.boolean() }),
      eq: fc.record({ enabled: fc.boolean(), amount: amount(10), preset: fc.constantFrom(...eqPresetNames) }),
    }),
    creative: fc.record({ reverb: fc.record({ enabled: fc.boolean(), amount: amount(100), preset: fc.constantFrom(...reverbPresetNames) }) }),
    clipVolume: fc.record({ enabled: fc.boolean(), level: amount(15) }),
    mute: fc.boolean(),
  });
  const chain = (state: EssentialSoundState) => buildEssentialSoundChain(state).map(({ effectId, params }) => [effectId, params] as const)
    .sort(([a], [b]) => a.localeCompare(b));
  fc.assert(fc.property(sound, (made) => {
    const state = { type: 'dialogue' as const, dialogue: made };
    const read = readSound('dialogue', { effects: buildEssentialSoundChain(state) });
    for (const [at, [effectId, params]] of chain(read).entries()) {
      const [id, before] = chain(state)[at]!;
      expect(effectId).toBe(id);
      for (const [name, value] of Object.entries(before)) expect(params[name]).toEqual(typeof value === 'number' ? expect.closeTo(value, 4) : value);
    }
    expect(chain(read).length).toBe(chain(state).length);
  }));
  const wide = { type: 'ambience' as const, ambience: withAmbiencePreset(defaultAmbienceSound(), 'Wide and Immersive') };
  expect(readSound('ambience', { effects: buildEssentialSoundChain(wide) })).toEqual({ ...wide, ambience: { ...wide.ambience, preset: undefined } });
  expect(readSound('dialogue', { effects: [newEffect('highpass'), { ...newEffect('amplify'), fixed: true }] })).toEqual(defaultSound('dialogue'));
});

test('a voice that one editor cleans counts as clean in the other, which ends that too, and nothing is done twice', () => {
  const { project, sequence } = testTimeline({ A1: [testClip(0, 100, { id: 'talk', kind: 'audio' })] });
  const [talk] = sequence.audioTracks[0]!.clips;
  const effects = () => talk!.effects.map(({ effectId }) => effectId).join(' ');
  setCleanup(sequence, talk!, true);
  expect(readSound('dialogue', talk!)).toEqual(dialogue(({ clarity }) => on(clarity.enhanceSpeech)));
  soundEdit({ talk: dialogue(({ clarity, repair }) => { on(clarity.enhanceSpeech); on(repair.reduceReverb); }) })(project, sequence);
  expect([effects(), hasCleanup(sequence, talk!)]).toEqual(['dereverb highpass dehummer denoise vocal-enhancer deesser single-band-compressor', true]);
  setCleanup(sequence, talk!, false);
  expect([effects(), hasCleanup(sequence, talk!)]).toEqual(['dereverb', false]);
});

test('a voice that is described as muted counts as that in the simple editor, which lets it be heard again', () => {
  const { project, sequence } = testTimeline({ A1: [testClip(0, 100, { id: 'talk', kind: 'audio' })] });
  const [talk] = sequence.audioTracks[0]!.clips;
  const states = [isMuted(sequence, talk!)];
  soundEdit({ talk: dialogue((sound) => { sound.mute = true; }) })(project, sequence);
  states.push(isMuted(sequence, talk!));
  setMuted(sequence, talk!, false);
  states.push(isMuted(sequence, talk!));
  expect([states, readSound('dialogue', talk!)]).toEqual([[false, true, false], defaultSound('dialogue')]);
});

test.each(eqPresetNames)('the equaliser “%s” is found again by its name at the amount that it begins with', (preset) => {
  const state = dialogue(({ clarity }) => { Object.assign(clarity.eq, { enabled: true, preset }); });
  expect(readSound('dialogue', { effects: buildEssentialSoundChain(state) })).toEqual(state);
});

const presetsOf = (type: AudioType, presets: readonly { name: string }[], stateOf: (name: string) => Partial<EssentialSoundState>) =>
  presets.map(({ name }) => [type, name, { type, ...stateOf(name) }] as const);

const PRESETS = [
  ...presetsOf('dialogue', dialoguePresets, (name) => ({ dialogue: withDialoguePreset(defaultDialogueSound(), name) })),
  // The one that lowers music is heard beside speech alone.
  ...presetsOf('music', musicPresets.filter(({ isDucked }) => !isDucked), (name) => ({ music: withMusicPreset(defaultMusicSound(), name) })),
  ...presetsOf('sfx', sfxPresets, (name) => ({ sfx: withSfxPreset(defaultSfxSound(), name) })),
  ...presetsOf('ambience', ambiencePresets, (name) => ({ ambience: withAmbiencePreset(defaultAmbienceSound(), name) })),
];

test.each(PRESETS)('the %s preset “%s” is heard', async (_, __, state) => {
  const sound = [noise(96_000, 0.2, 1), noise(96_000, 0.2, 2)];
  // Bursts, so that rooms have something to answer.
  const mixer = mixerHere(recordings({ take: (sample, channel) => (sample % 24_000 < 12_000 ? sound[channel % 2]![sample] ?? 0 : 0) }));
  const render = async (effects: EffectInstance[]) => (await mixer.render(filmOf([[{ itemId: 'take', duration: 60, effects }]]), 0, 60))!.channels;
  const [plain, shaped] = [await render([]), await render(buildEssentialSoundChain(state))];
  mixer.dispose();
  const change = plain.map((samples, channel) => samples.map((sample, at) => sample - shaped[channel]![at]!));
  expect(rmsLevelsDb(change)[0]! - rmsLevelsDb(plain)[0]!).toBeGreaterThan(-25);
  expect(rmsLevelsDb(shaped)[0]! - rmsLevelsDb(plain)[0]!).toBeGreaterThan(-25);
});

test('a preset for music without a level keeps the one that was matched or set, and takes back that of the preset before', () => {
  const matched = { ...defaultMusicSound(), volume: { enabled: true, level: -3.7 } };
  const [ducked, quiet] = ['Duck Music Under Dialogue', 'Balanced Background Music'];
  expect(withMusicPreset(matched, ducked).volume).toEqual(matched.volume);
  expect(withMusicPreset(withMusicPreset(matched, quiet), ducked).volume).toEqual({ enabled: false, level: 0 });
});

test.each<[string, EssentialSoundState, quieter: number[]]>([
  ['a telephone lets through what a voice needs to be understood', { type: 'dialogue', dialogue: withDialoguePreset(defaultDialogueSound(), 'Lo-Fi Telephone') }, [100, 7000]],
  ['under water nothing is bright', { type: 'sfx', sfx: withSfxPreset(defaultSfxSound(), 'Underwater') }, [3000, 7000]],
])('%s, also once the film was opened again', async (_, state, quieter) => {
  const effects = buildEssentialSoundChain(state);
  expect(buildEssentialSoundChain(readSound(state.type, { effects })).map(({ effectId }) => effectId)).toEqual(effects.map(({ effectId }) => effectId));
  const level = async (frequency: number) => {
    const mixer = mixerHere(recordings({ take: (sample) => 0.03 * Math.sin(2 * Math.PI * frequency * sample / 48_000) }));
    const { channels } = (await mixer.render(filmOf([[{ itemId: 'take', duration: 60, effects }]]), 0, 60))!;
    mixer.dispose();
    return rmsLevelsDb(channels)[0]!;
  };
  const middle = await level(state.type === 'sfx' ? 300 : 1000);
  for (const frequency of quieter) expect(middle - await level(frequency), `${frequency} Hz`).toBeGreaterThan(12);
});

/** Music of 1000 frames under others, whose types begin their names. */
function underOthers(fields: Partial<Clip>, ...others: [type: string, from: number, to: number][]) {
  const clips = others.map(([type, from, to], at) => testClip(from, to, { id: `${type} ${at}`, kind: 'audio' }));
  const { sequence } = testTimeline({ A1: clips, A2: [testClip(0, 1000, { id: 'song', kind: 'audio', ...fields })] });
  const song = sequence.audioTracks[1]!.clips[0]!;
  const typeOf = ({ id }: Clip) => (id === 'song' ? null : id.split(' ')[0] as AudioType);
  const duck = (settings = {}, fps = 25) => generateDuckingKeyframes(sequence, 'song', { ...defaultDucking(), ...settings }, typeOf, fps);
  return { sequence, song, duck };
}
const written = (keys: readonly { time: number; value: unknown }[]) => keys.map(({ time, value }) => `${time}:${String(value)}`).join(' ');

test.each<[string, [string, number, number][], object, string]>([
  ['one sentence', [['dialogue', 100, 200]], {}, '80:0 100:-18 200:-18 220:0'],
  ['a pause that is shorter than a fade', [['dialogue', 100, 200], ['dialogue', 217, 300]], {}, '80:0 100:-18 300:-18 320:0'],
  ['a pause that is hardly longer', [['dialogue', 100, 200], ['dialogue', 220, 300]], {}, '80:0 100:-18 200:-18 210:0 210:0 220:-18 300:-18 320:0'],
  ['a pause that is bridged', [['dialogue', 100, 200], ['dialogue', 300, 400]], { sensitivity: 10, fadeDurationMs: 0 }, '99:0 100:-18 200:-18 201:0 299:0 300:-18 400:-18 401:0'],
  ['its edges', [['dialogue', 0, 10], ['dialogue', 990, 1200]], {}, '0:0 0:-18 10:-18 30:0 970:0 990:-18 1000:-18 1000:0'],
  ['twice the fades', [['dialogue', 100, 200]], { fades: 2 }, '60:0 100:-18 200:-18 240:0'],
  ['other types', [['sfx', 100, 200], ['music', 300, 400]], { duckAgainst: ['music'], duckAmount: -6 }, '280:0 300:-6 400:-6 420:0'],
  ['nobody', [['sfx', 100, 200]], {}, ''],
])('music goes down under %s', (_, others, settings, expected) => {
  expect(written(underOthers({}, ...others).duck(settings))).toBe(expected);
});

test('music that was faded in by hand is heard once it makes room for others', () => {
  const level = { value: 0, animated: true, keyframes: [[0, -60], [50, -6]].map(([time, value]) => ({ time: time!, value: value!, interpolation: 'linear' as const })) };
  const { duck } = underOthers({ effects: [newEffect('volume', undefined, { level })] }, ['dialogue', 100, 200]);
  expect(written(duck())).toBe('80:-6 100:-24 200:-24 220:-6');
});

test('music that makes room for others is measured as loud as it is without them', () => {
  const { sequence, song, duck } = underOthers({ effects: [newEffect('volume', undefined, { level: -3 })] }, ['dialogue', 0, 1000]);
  const measured = () => evalNumberParam(clipLevel(aloneIn(sequence, song).audioTracks[0]!.clips[0]!), 500);
  setDuckedLevels(sequence, song, duck());
  expect([evalNumberParam(clipLevel(song), 500), measured()]).toEqual([-21, -3]);
});

test('a fade lasts as long at any frame rate', () => {
  const { num, den } = rational(30_000, 1001);
  expect(underOthers({}, ['dialogue', 100, 200]).duck({}, num / den)[0]!.time).toBe(76);
});

test('music that was turned down and fades stays so, however often it is lowered, and comes back', () => {
  const lowered = { ...newEffect('volume', 'Ducking', { level: -12 }) };
  const { sequence, song, duck } = underOthers({ movriDuck: true, effects: [newEffect('volume', undefined, { level: -10 }), lowered] }, ['dialogue', 0, 1000]);
  setOwnFades(sequence, song, { fadeIn: 1, fadeOut: 0 });
  const level = () => song.effects[0]!.params.level as { keyframes: { time: number; value: number }[] };
  for (let time = 0; time < 2; time++) {
    setDuckedLevels(sequence, song, duck());
    expect([written(level().keyframes), song.effects.length, song.movriDuck]).toEqual(['0:-96 25:-28 1000:-28 1000:-10', 1, false]);
  }
  setDuckedLevels(sequence, song, []);
  expect(written(level().keyframes)).toBe('0:-96 25:-10');
});
