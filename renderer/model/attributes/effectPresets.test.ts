import { expect, test } from 'vitest';
import type { AnimatedParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance, EffectPreset } from '../../../src/core/model/effects';
import { rational } from '../../../src/core/time/rational';
import { animated, newEffect } from '../effects/effects';
import { NAMES } from '../effects/placeEffect';
import { testClip, testTimeline } from '../timeline/testTimeline';
import { applyEffectPreset, presetOf } from './effectPresets';

const blur = newEffect('gaussian-blur', undefined, { blurriness: animated([0, 0], [20, 50], [99, 0]) });
const echo = newEffect('delay');
const source = testClip(0, 100, { effects: [blur, echo] });

test.each<[EffectPreset['type'], number[]]>([
  ['scale', [0, 40, 198]], ['anchor-in', [0, 20, 99]], ['anchor-out', [100, 120, 199]],
])('a preset of the type %s gives a clip twice as long keyframes at %j, and each clip the effects of its kind', (type, times) => {
  const context = testTimeline({ V1: [testClip(0, 200, { id: 'picture' })], A1: [testClip(0, 200, { id: 'sound' })] });
  const preset = presetOf(source, source.effects, { name: 'Soft', type });
  expect(applyEffectPreset(context, preset, ['picture', 'sound', 'gone']).warnings).toBeUndefined();
  const [picture, sound] = [context.sequence.videoTracks[0]!.clips[0]!, context.sequence.audioTracks[0]!.clips[0]!];
  const ids = ({ effects }: Clip) => effects.map(({ effectId }) => effectId);
  expect([ids(picture), ids(sound)]).toEqual([['gaussian-blur'], ['delay']]);
  expect((picture.effects[0]!.params.blurriness as AnimatedParam).keyframes.map(({ time }) => time)).toEqual(times);
  expect(picture.effects[0]!.id).not.toBe(blur.id);
});

test.each<[EffectPreset['type'], number[]]>([
  ['scale', [0, 40, 198]], ['anchor-in', [0, 40, 198]], ['anchor-out', [200, 240, 398]],
])('a preset of the type %s runs as fast in a sequence with twice as many frames a second', (type, times) => {
  const context = testTimeline({ V1: [testClip(0, type === 'scale' ? 200 : 400, { id: 'picture' })] });
  const preset = presetOf(source, source.effects, { name: 'Soft', type, timebase: context.sequence.settings.timebase });
  context.sequence.settings.timebase = rational(50);
  applyEffectPreset(context, preset, ['picture']);
  const [{ params }] = context.sequence.videoTracks[0]!.clips[0]!.effects as [EffectInstance];
  expect((params.blurriness as AnimatedParam).keyframes.map(({ time }) => time)).toEqual(times);
});

test.each<[EffectPreset['type'], number[]]>([['scale', [0, 200]], ['anchor-in', [0, 100]], ['anchor-out', [100, 200]]])(
  'a photo’s slow zoom is fitted to a clip twice as long by a preset of the type %s', (type, times) => {
    const context = testTimeline({ V1: [testClip(0, 200, { id: 'picture' })] });
    const zoom = newEffect('motion', NAMES.kenBurns, { scale: animated([0, 100], [100, 120]) });
    applyEffectPreset(context, presetOf(source, [zoom], { name: 'Zoom', type }), ['picture']);
    const [{ params }] = context.sequence.videoTracks[0]!.clips[0]!.effects as [EffectInstance];
    expect((params.scale as AnimatedParam).keyframes.map(({ time }) => time)).toEqual(times);
  },
);

test.each([
  ['of another kind', [echo], false, 'Nothing in Mine is for the selected clips.'],
  ['locked', [blur], true, 'This track is locked. Unlock it first.'],
  ['of another kind, and locked', [echo], true, 'Nothing in Mine is for the selected clips.'],
])('a preset that changes nothing, since the clips are %s, says so', (_, effects, isLocked, warning) => {
  const context = testTimeline({ V1: [testClip(0, 10, { id: 'picture' })] });
  context.sequence.videoTracks[0]!.locked = isLocked;
  expect(applyEffectPreset(context, presetOf(source, effects, { name: 'Mine', type: 'scale' }), ['picture']).warnings).toEqual([warning]);
  expect(context.sequence.videoTracks[0]!.clips[0]!.effects).toEqual([]);
});
