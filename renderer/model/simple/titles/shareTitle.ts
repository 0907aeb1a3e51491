import type { Clip } from '../../../../src/core/model/clip';
import { deepCopy } from '../../../../src/core/model/copy';
import type { GraphicLayer } from '../../../../src/core/model/graphics';
import { newId } from '../../../../src/core/model/ids';
import type { Project } from '../../../../src/core/model/project';
import { flattenLayers } from '../../titles/layerTree';
import { fadeFrames } from '../fades';
import { seqOf } from '../lanes';
import { followsItsAnimation, writeAnimation } from './animateText';
import { textDoc } from './simpleGraphic';

/** Gives a clip a title or a sticker of its own, so that changing one copy leaves the others alone. */
export function forkGraphic(project: Project, clip: Clip): void {
  const item = project.items[clip.itemId ?? ''];
  const graphic = textDoc(project, clip);
  if (!item || !graphic) return;
  const graphicId = newId('gfx');
  const itemId = newId('item');
  project.graphics[graphicId] = { ...deepCopy(graphic), id: graphicId };
  project.items[itemId] = { ...deepCopy(item), id: itemId, graphicId, parentId: project.rootBinId };
  project.items[project.rootBinId]?.children?.push(itemId);
  clip.itemId = itemId;
}

function shiftLayers(layers: readonly GraphicLayer[], frames: number): void {
  for (const { keyframes } of flattenLayers(layers)) {
    for (const keys of Object.values(keyframes ?? {})) for (const key of keys ?? []) key.time -= frames;
  }
}

/**
 * Shares the title of a clip that was cut between its halves: the left one comes as it did, the right one goes as it
 * did. Where the cut goes through an animation, both keep its keyframes as if a person had set them.
 */
export function shareTitle(project: Project, left: Clip, right: Clip): void {
  forkGraphic(project, right);
  const [first, second] = [textDoc(project, left), textDoc(project, right)];
  if (!first || !second || first === second) return;
  const animation = first.movri;
  if (!animation) {
    shiftLayers(second.layers, left.duration);
    return;
  }
  const sequence = seqOf(project);
  const whole = left.duration + right.duration;
  const keeps = (half: Clip, seconds: number) =>
    fadeFrames(sequence, half.duration, seconds) === fadeFrames(sequence, whole, seconds);
  const isWhole = (animation.animIn === 'none' || keeps(left, animation.animInSec))
    && (animation.animOut === 'none' || keeps(right, animation.animOutSec));
  const follows = isWhole && followsItsAnimation(project, first, whole);
  first.movri = { ...deepCopy(animation), animOut: 'none', madeFor: left.duration };
  second.movri = { ...deepCopy(animation), animIn: 'none', madeFor: right.duration };
  if (follows) {
    writeAnimation(project, first, left.duration);
    writeAnimation(project, second, right.duration);
  } else {
    shiftLayers(second.layers, left.duration);
  }
}
