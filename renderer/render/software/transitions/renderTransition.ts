/*
 * Draws one moment of a transition between two pictures on the processor. The effect's id selects
 * an entry from the merged tables; that entry gets the settings, measures and pictures once and
 * returns the function that `mapPixels` calls for the pixels.
 */
import { getTransition } from '../../../../src/core/catalogue/transitionRegistry';
import { clamp01 } from '../../../../src/core/color/shaderMath';
import type { LayerTransition } from '../../../../src/core/model/frameGraph';
import { aspectOf } from '../../../model/frameGraph/placement';
import { transitionUniforms } from '../../shaders/params';
import type { Measures } from '../measures';
import { settingsOf } from '../measures';
import type { Raster } from '../raster';
import { mapPixels } from '../raster';
import { DISSOLVES } from './dissolve';
import { IMMERSIVE } from './immersive';
import { IRISES } from './iris';
import type { Transitions } from './joint';
import { SLIDES } from './slide';
import { WIPES } from './wipe';

const TRANSITIONS: Transitions = { ...DISSOLVES, ...IRISES, ...SLIDES, ...WIPES, ...IMMERSIVE };

/**
 * Asks for own keys, so a name that objects inherit, such as `toString`, doesn't count as a
 * transition.
 */
export const isSoftwareTransition = (id: string): boolean => Object.hasOwn(TRANSITIONS, id);

/** When a transition is drawn. */
interface Moment {
  /** Frames from the clip's start. */
  clipTime: number;
  /** Frames per second. */
  fps: number;
}

/** Two pictures of one size on their way from the first to the second. What can't be drawn is a cross dissolve. */
export function renderTransitionSoftware(
  outgoing: Raster, incoming: Raster, { instance, progress }: Pick<LayerTransition, 'instance' | 'progress'>,
  { clipTime, fps }: Moment, measures: Measures,
): Raster {
  // The replaced id also selects the parameters below, so the settings read are those of the entry
  // that runs.
  const id = isSoftwareTransition(instance.effectId) ? instance.effectId : 'cross-dissolve';
  // The order matters: measures and the fields after them win over settings of the same name.
  // Frame 45 at 30 frames per second gives time 1.5.
  const join = TRANSITIONS[id]!({
    ...settingsOf(transitionUniforms(getTransition(id)!.params, instance, clipTime)), ...measures,
    from: outgoing, to: incoming, progress: clamp01(progress), aspect: aspectOf({ ...outgoing, pixelAspect: measures.pixelAspect }), time: clipTime / fps,
  });
  // One index reads both pictures, which works because they have the same size.
  const { data } = incoming;
  return mapPixels(outgoing, (r, g, b, a, u, v, at) =>
    join([r, g, b, a], [data[at]!, data[at + 1]!, data[at + 2]!, data[at + 3]!], u, v));
}
