import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Rational } from '../../../../../src/core/time/rational';
import { LONGEST_SECONDS } from '../../shared/limits';
import type { AafObject } from '../objects/aafObject';
import type { AafContent, SourceFile } from './aafContent';
import { isA } from './aafContent';
import { foreignTransition, isGap, partsOf } from './operations';
import { numberOf } from './values';

/** A clip in a slot, in frames of the slot. */
export interface SlotClip {
  file: SourceFile;
  /** The clip's media, with what lies under the transitions at its ends. */
  from: number;
  to: number;
  /** What is seen or heard of it. */
  start: number;
  end: number;
  /** Negative backwards. */
  speed: number;
  gainDb: number;
  enabled: boolean;
}

export interface SlotTransition {
  start: number;
  end: number;
  cut: number;
}

export interface SlotContent {
  clips: SlotClip[];
  transitions: SlotTransition[];
}

/** Reads what lies in a track of a picture or sound slot. A transition lies over the clips around it, which meet at its cut. */
export function readTrack(content: AafContent, segment: AafObject, rate: Rational, note: (text: string) => void): SlotContent {
  const result: SlotContent = { clips: [], transitions: [] };
  const longest = LONGEST_SECONDS * rate.num / rate.den;
  let position = 0;
  /** Frames by which the next clip begins after its media. */
  let underTransition = 0;
  let last: SlotClip | undefined;
  for (const { inner, length, speed, gainDb, enabled } of partsOf(content, segment, note)) {
    if (length < 0 || position + length > longest) {
      note(t('A damaged part of the timeline was left out'));
      break;
    }
    if (isA(inner, 'Transition')) {
      underTransition = Math.min(length, Math.max(0, numberOf(inner, 'CutPoint') ?? Math.floor(length / 2)));
      position -= length;
      const cut = position + underTransition;
      if (last) last.end = cut;
      result.transitions.push({ start: position, end: position + length, cut });
      const name = foreignTransition(content, inner);
      if (name !== undefined) note(t('Transition {name} came in as a dissolve', { name }));
      continue;
    }
    last = undefined;
    if (!isGap(inner)) {
      const file = isA(inner, 'SourceClip') ? content.fileOf(inner, rate) : undefined;
      const end = position + length;
      if (file) last = { file, from: position, to: end, start: position + underTransition, end, speed, gainDb, enabled };
      else note(t('A clip whose media could not be found was left out'));
    }
    if (last) result.clips.push(last);
    underTransition = 0;
    position += length;
  }
  return result;
}
