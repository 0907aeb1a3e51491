import type { StoredParam } from '../../../src/core/model/animation';
import type { Clip, PipSettings } from '../../../src/core/model/clip';
import { evalParam, isAnimatedParam } from '../../../src/core/model/keyframes';
import type { Sequence } from '../../../src/core/model/sequence';
import { secondsToFrames } from '../../../src/core/time/rational';
import { isSame } from '../store/isSame';
import { animated, findEffect, removeEffect, setParams } from './effects';
import { getFades, setOwnFades } from './fades';
import { effect, NAMES } from './placeEffect';

const NOT_PLACED: Readonly<PipSettings> = { corner: 'full', size: 100, entrance: 'none' };
/** Percent of the frame that a picture takes in a corner until somebody chooses. */
export const PIP_SIZE = 35;
/** Kept free between a picture in a corner and the frame's edges, as a fraction of the frame. */
const MARGIN = 0.04;
/** Seconds. */
const ENTRANCE = 0.5;

export const getPip = (clip: Clip): PipSettings => clip.movriPip ?? { ...NOT_PLACED };

/** The motion that places a picture of this length; nothing when it simply fills the frame. */
function pipMotion(sequence: Sequence, { corner, size, entrance }: PipSettings, duration: number): Record<string, StoredParam> | undefined {
  if (corner === 'full' && entrance === 'none') return undefined;
  const half = (corner === 'full' ? 1 : size / 100) / 2;
  const inCorner = corner !== 'full' && corner !== 'centre';
  const x = inCorner ? (corner.endsWith('l') ? MARGIN + half : 1 - MARGIN - half) : 0.5;
  const y = inCorner ? (corner.startsWith('t') ? MARGIN + half : 1 - MARGIN - half) : 0.5;
  const scale = half * 200;
  const there = Math.min(secondsToFrames(ENTRANCE, sequence.settings.timebase), Math.floor(duration / 3));
  return {
    position: entrance === 'slide' ? animated([0, [x < 0.5 ? -half : 1 + half, y]], [there, [x, y]]) : [x, y],
    scale: entrance === 'pop' ? animated([0, scale * 0.5], [Math.round(0.7 * there), scale * 1.06], [there, scale]) : scale,
  };
}

function writePip(clip: Clip, motion: Record<string, StoredParam> | undefined): void {
  if (motion) setParams(effect(clip, 'motion', NAMES.pip), motion);
  else removeEffect(clip, 'motion', NAMES.pip);
}

/** Places a picture over others and lets it come in. */
export function setPip(sequence: Sequence, clip: Clip, part: Partial<PipSettings>): void {
  const before = getPip(clip);
  const pip = { ...before, ...part };
  if (pip.corner !== 'full' && part.size === undefined && pip.size === NOT_PLACED.size) pip.size = PIP_SIZE;
  clip.movriPip = pip;
  writePip(clip, pipMotion(sequence, pip, clip.duration));
  const fades = getFades(clip);
  if (pip.entrance === 'fade') {
    if (fades.fadeIn < ENTRANCE) setOwnFades(sequence, clip, { ...fades, fadeIn: ENTRANCE });
  } else if (before.entrance === 'fade' && fades.fadeIn === ENTRANCE) {
    setOwnFades(sequence, clip, { ...fades, fadeIn: 0 });
  }
}

/** Fits the entrance of a clip to its new length, unless someone changed it by hand. */
export function fitEntrance(sequence: Sequence, clip: Clip, lengthBefore: number): void {
  const present = findEffect(clip, 'motion', NAMES.pip);
  const made = pipMotion(sequence, getPip(clip), lengthBefore);
  if (!present || !made || !Object.keys(made).every((id) => isSame(present.params[id], made[id]))) return;
  writePip(clip, pipMotion(sequence, getPip(clip), clip.duration));
}

/** Takes the entrance from the right half of a clip that was cut. What is left of it goes on. */
export function endEntrance(clip: Clip): void {
  const { movriPip } = clip;
  if (!movriPip || movriPip.entrance === 'none') return;
  movriPip.entrance = 'none';
  const params = findEffect(clip, 'motion', NAMES.pip)?.params ?? {};
  for (const [id, value] of Object.entries(params)) {
    if (isAnimatedParam(value) && value.keyframes.every(({ time }) => time <= 0)) params[id] = evalParam(value);
  }
}
