import type { SequenceSettings } from '../../../../src/core/model/sequence';
import { exactRate, FRAME_RATE_PRESETS } from '../../../../src/core/time/presets';
import type { Rational } from '../../../../src/core/time/rational';
import { isSameRatio } from '../../../../src/core/time/rational';

/** Whether a rate has drop-frame timecode. */
export const canDropFrames = (timebase: Rational): boolean =>
  FRAME_RATE_PRESETS.some(({ rate, dropFrameCapable }) => dropFrameCapable && isSameRatio(rate, exactRate(timebase)));

/** Whether a sequence counts in it. */
export const dropsFrames = ({ displayFormat, timebase }: SequenceSettings): boolean => displayFormat === 'timecode-drop' && canDropFrames(timebase);
