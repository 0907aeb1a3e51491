import { expect, test } from 'vitest';
import { createMask, maskPointsAt } from '../../render/masks/mask';
import { animated, newEffect, setParams } from '../effects/effects';
import { addItem } from '../simple/addItem';
import { seqOf } from '../simple/lanes';
import { newProject } from '../simple/project';
import { testItem } from '../simple/testFilm';
import { changeEffect } from './changeEffect';

test('what was tracked stays covered when its picture is steadied and when it no longer is; a mask over the frame stays where it is', () => {
  const project = newProject('Film', '16:9');
  const [clip] = addItem(project, testItem(project, 'a'));
  const stabiliser = newEffect('warp-stabilizer');
  const [number, sky] = [true, false].map((tracked) => ({ ...createMask('rectangle', [[0.1, 0.2], [0.3, 0.6]]), tracked }));
  clip!.effects.push({ ...newEffect('gaussian-blur'), masks: [number!] }, { ...newEffect('tint'), masks: [sky!] }, stabiliser);
  const change = (edit: () => unknown) => {
    changeEffect(project, seqOf(project), clip!, stabiliser, edit);
    return [number!, sky!].map((mask) => [0, 10].map((time) => maskPointsAt(mask, time).flat()));
  };
  const near = (places: readonly number[]) => places.map((place) => expect.closeTo(place, 6));
  const before = near([0.1, 0.2, 0.3, 0.6]);

  expect(change(() => setParams(stabiliser, { correctionScale: 110, offsetX: animated([0, 0], [10, 0.05]) }))).toEqual([
    [0, 0.05].map((x) => near([0.06 + x, 0.17, 0.28 + x, 0.61])), [before, before],
  ]);
  expect(change(() => { stabiliser.enabled = false; })).toEqual([[before, before], [before, before]]);
});
