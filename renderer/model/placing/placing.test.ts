import { expect, test } from 'vitest';
import { evalParam } from '../../../src/core/model/keyframes';
import { applyEffect } from '../attributes/applyEffect';
import { applyDefaultTransitionAtPlayhead, placeTransition } from '../attributes/placeTransition';
import { writeParam } from '../attributes/writeParam';
import { newEffect } from '../effects/effects';
import { addTestItem, testClip, testTimeline } from '../timeline/testTimeline';
import { defaultTransitionSettings } from '../timeline/transitions';
import { findClips } from './findClips';

test('a parameter that is animated gets a keyframe, any other its value', () => {
  const blur = newEffect('gaussian-blur');
  writeParam(blur, 'blurriness', 10, 5);
  expect(blur.params.blurriness).toEqual({ animated: false, value: 10, keyframes: [] });
  blur.params.blurriness = { animated: true, value: 10, keyframes: [{ time: 5, value: 10, interpolation: 'ease-in' }] };
  writeParam(blur, 'blurriness', 20, 5);
  writeParam(blur, 'blurriness', 40, 15);
  expect(blur.params.blurriness).toMatchObject({ keyframes: [{ time: 5, value: 20, interpolation: 'ease-in' }, { time: 15, value: 40, interpolation: 'linear' }] });

  const crop = newEffect('crop');
  delete crop.params.zoom;
  writeParam(crop, 'zoom', true, 0);
  expect(crop.params.zoom).toMatchObject({ value: true });
  crop.params.zoom = { animated: true, value: false, keyframes: [{ time: 0, value: false, interpolation: 'hold' }] };
  writeParam(crop, 'zoom', true, 30);
  expect([29, 30].map((time) => evalParam(crop.params.zoom, time))).toEqual([false, true]);

  const opacity = newEffect('opacity');
  delete opacity.params.blendMode;
  writeParam(opacity, 'blendMode', 'screen', 3);
  expect(opacity.params.blendMode).toBe('screen');
  expect(() => { writeParam(opacity, 'none', 1, 0); }).toThrow('opacity has no parameter "none"');
});

test('an effect goes to the clips of its kind, and says so when there is none', () => {
  const context = testTimeline({ V1: [testClip(0, 10, { id: 'v' })], A1: [testClip(0, 10, { id: 'a' })] });
  expect(applyEffect(context, 'gaussian-blur', ['v', 'a', 'gone']).warnings).toBeUndefined();
  expect(context.sequence.videoTracks[0]!.clips[0]!.effects).toMatchObject([{ effectId: 'gaussian-blur' }]);
  expect(context.sequence.audioTracks[0]!.clips[0]!.effects).toEqual([]);
  expect(applyEffect(context, 'gaussian-blur', ['a'])).toMatchObject({ label: 'Apply Gaussian Blur', warnings: ['Gaussian Blur applies to video clips.'] });
  context.sequence.videoTracks[0]!.locked = true;
  expect(applyEffect(context, 'mosaic', ['v'])).toMatchObject({ warnings: ['This track is locked. Unlock it first.'] });
  expect(context.sequence.videoTracks[0]!.clips[0]!.effects).toHaveLength(1);
});

test('a transition goes to the nearer end of a clip of its kind, and says why when it can’t', () => {
  const context = testTimeline({ V1: [testClip(0, 50, { id: 'v' })], A1: [testClip(0, 50, { id: 'a' })] });
  const place = (...ids: string[]) => placeTransition(context, 'wipe', ids, defaultTransitionSettings()).warnings;
  context.sequence.playhead = 40;
  expect([place('v', 'a'), place('a')]).toEqual([undefined, ['No edit point to apply that transition to.']]);
  const [track] = context.sequence.videoTracks;
  expect(track!.transitions).toMatchObject([{ effectId: 'wipe', cutAt: 50, start: 25 }]);
  track!.locked = true;
  expect([place('v'), place('a')]).toEqual([['This track is locked. Unlock it first.'], ['No edit point to apply that transition to.']]);
});

test('a default transition stands at the edit nearest the playhead, whether clips meet there or not', () => {
  const { sequence } = testTimeline({ A1: [testClip(0, 50), testClip(60, 100)] });
  sequence.playhead = 55;
  expect(applyDefaultTransitionAtPlayhead(sequence, 'audio', defaultTransitionSettings(), 25))
    .toMatchObject([{ cutAt: 50, effectId: 'constant-power', alignment: 'end-at-cut' }]);
});

test('clips are found by their texts', () => {
  const context = testTimeline({ V1: [testClip(0, 10, { id: 'v', name: 'Opening', itemId: 'take' }), testClip(20, 30, { id: 'w' })], A1: [testClip(0, 10, { id: 'a', label: 'Rose' })] });
  addTestItem(context, { id: 'take', name: 'Beach', comment: 'Too dark' });
  const found = (query: string, options = {}) => findClips(context, { query, ...options }).map(({ id }) => id);
  expect([found('beach'), found('DARK', { column: 'comment' }), found('rose', { matchCase: true }), found('')]).toEqual([['v'], ['v'], [], ['v', 'a']]);
  // By the name that a person gave the label.
  context.project.settings.labels[0]!.name = 'Interviews';
  context.sequence.videoTracks[0]!.clips[1]!.label = 'violet';
  expect([found('interview', { column: 'label' }), found('violet', { column: 'label' })]).toEqual([['w'], []]);
});
