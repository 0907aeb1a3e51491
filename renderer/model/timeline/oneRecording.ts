import type { Clip } from '../../../src/core/model/clip';
import { evenPosition } from '../time/curve';

/** Where the clip's source would stand at the film's beginning, counted as before it was rendered. */
export const sourceAtStart = (clip: Clip): number => evenPosition(clip, 0) + (clip.renderedShift ?? 0);

/** Whether clips are pieces of one recording, and in step. */
export const areOneRecording = (one: Clip, other: Clip): boolean => one.itemId !== undefined && (one.renderedFrom ?? one.itemId) === (other.renderedFrom ?? other.itemId)
  && one.speed.rate === other.speed.rate && one.speed.reverse === other.speed.reverse && Math.abs(sourceAtStart(one) - sourceAtStart(other)) < 0.5;
