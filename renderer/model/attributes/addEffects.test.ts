import { expect, test } from 'vitest';
import { VIDEO_EFFECTS } from '../../../src/core/catalogue/effectRegistry';
import type { FrameScaling } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { createMask } from '../../render/masks/mask';
import { newEffect } from '../effects/effects';
import { NAMES } from '../effects/placeEffect';
import { actsOnSource } from '../effects/stages';
import { setFrame } from '../simple/frame';
import { testClip, testTimeline } from '../timeline/testTimeline';
import { addMask } from './addEffects';
import { applyEffect } from './applyEffect';
import { storedFixedEffect } from './clipEffects';
import { presetOf, applyEffectPreset } from './effectPresets';

const masked = (id: string) => ({ ...newEffect(id), masks: [createMask('ellipse')] });
const moved = () => ({ ...newEffect('motion'), fixed: true });
const slowZoom = () => newEffect('motion', NAMES.kenBurns);
const vignette = () => newEffect('ruzudod', undefined, { vignetteAmount: -2 });

function clipWith(effects: EffectInstance[], frameScaling?: FrameScaling) {
  const context = testTimeline({ V1: [testClip(0, 100, { id: 'a', effects, frameScaling })] });
  const clip = context.sequence.videoTracks[0]!.clips[0]!;
  return { context, clip, order: () => clip.effects.map(({ effectId }) => effectId).join(' ') };
}

test.each<[effects: EffectInstance[], added: string, expected: string, frameScaling?: FrameScaling]>([
  [[moved()], 'crop', 'crop motion'],
  [[moved()], 'roughen-edges', 'roughen-edges motion'],
  [[moved(), newEffect('drop-shadow')], 'twirl', 'twirl motion drop-shadow'],
  [[moved(), newEffect('opacity')], 'gaussian-blur', 'motion opacity gaussian-blur'],
  [[newEffect('horizontal-flip'), moved(), newEffect('circle')], 'crop', 'horizontal-flip motion circle crop'],
  [[slowZoom()], 'crop', 'crop motion'],
  // At the edge of an enlarged picture nobody would see it.
  [[moved()], 'timecode', 'motion timecode'],
  // A red circle on a picture without colours stays red.
  [[moved(), newEffect('black-and-white'), vignette(), newEffect('tint')], 'circle', 'black-and-white circle motion ruzudod tint'],
  // And one on a blurred picture sharp.
  [[moved(), newEffect('time-remapping'), newEffect('gaussian-blur')], 'circle', 'time-remapping gaussian-blur circle motion'],
  [[moved(), newEffect('gaussian-blur')], 'crop', 'motion gaussian-blur crop', 'fill-frame'],
  // What a larger picture has outside the frame stays within reach, and a blurred copy where it is.
  [[moved(), slowZoom()], 'crop', 'motion crop motion', 'fill-frame'],
  [[moved()], 'crop', 'motion crop', 'fit-blur'],
  [[moved()], 'rounded-crop', 'motion rounded-crop', 'fit-blur'],
  [[moved()], 'circle', 'circle motion', 'none'],
])('an effect that belongs to places of the picture acts before the motions that are there: %#', (effects, added, expected, frameScaling) => {
  const { context, order } = clipWith(effects, frameScaling);
  applyEffect(context, added, ['a']);
  expect(order()).toBe(expected);
});

test.each<FrameScaling>(['none', 'scale-to-frame', 'fill-frame', 'fit-blur'])('an effect acts on the same side of a motion, whichever came first, in either editor: %s', (frameScaling) => {
  const fixed = ['motion', 'opacity', 'time-remapping'];
  const ids = VIDEO_EFFECTS.map(({ id }) => id).filter((id) => !fixed.includes(id) && !actsOnSource(newEffect(id)));
  const ahead = (change: (timeline: ReturnType<typeof clipWith>, id: string) => void, isStored = true) => ids.filter((id) => {
    const timeline = clipWith([isStored ? newEffect(id) : moved()], frameScaling);
    change(timeline, id);
    return timeline.order() === `${id} motion`;
  });
  const added = ahead(({ context }, id) => applyEffect(context, id, ['a']), false);
  expect(added).toContain('circle');
  expect(ahead(({ clip }) => storedFixedEffect(clip, 'motion'))).toEqual(added);
  expect(ahead(({ clip }) => setFrame(clip, { zoom: 150 }))).toEqual(added);
});

test('a preset’s effects keep their order to a motion among them', () => {
  const { context, clip, order } = clipWith([moved()]);
  const preset = presetOf(clip, [masked('mosaic'), newEffect('tint'), slowZoom(), newEffect('crop')], { name: 'Soft', type: 'scale' });
  applyEffectPreset(context, preset, ['a']);
  expect(order()).toBe('mosaic motion tint motion crop');
});

test.each<[effects: EffectInstance[], effectId: string, expected: string, frameScaling?: FrameScaling]>([
  [[moved(), newEffect('brightness-contrast'), newEffect('gaussian-blur'), newEffect('tint')], 'gaussian-blur', 'brightness-contrast gaussian-blur motion tint'],
  [[moved(), newEffect('mosaic')], 'mosaic', 'mosaic motion', 'fill-frame'],
  // Their looks depend on where they stand.
  [[moved(), newEffect('drop-shadow')], 'drop-shadow', 'motion drop-shadow'],
  [[moved(), newEffect('circle')], 'circle', 'motion circle'],
  [[moved(), newEffect('clip-name')], 'clip-name', 'motion clip-name'],
  [[moved(), newEffect('crop'), newEffect('tint')], 'tint', 'motion crop tint'],
  [[moved(), masked('tint')], 'tint', 'motion tint'],
])('an effect acts before the motions from its first mask on: %#', (effects, effectId, expected, frameScaling) => {
  const { context, clip, order } = clipWith(effects, frameScaling);
  addMask(context, clip, clip.effects.find((effect) => effect.effectId === effectId)!, createMask('ellipse'), 0);
  expect(order()).toBe(expected);
});

test('an adjustment layer’s own motion moves nothing, and so no mask', () => {
  const small = { ...moved(), params: { scale: 50, position: [0.2, 0.2] } };
  const { context, clip } = clipWith([small, newEffect('gaussian-blur', undefined, { blurriness: 10 })]);
  const shape = () => {
    const blur = clip.effects.find(({ effectId }) => effectId === 'gaussian-blur')!;
    blur.masks = [];
    addMask(context, clip, blur, createMask('ellipse'), 0);
    return blur.masks[0]!.points;
  };
  expect(shape()).not.toEqual(createMask('ellipse').points);
  context.project.items.layer = { id: 'layer', kind: 'adjustment-layer', name: 'Layer', parentId: null, createdAt: 0 };
  clip.itemId = 'layer';
  expect(shape()).toEqual(createMask('ellipse').points);
});
