import { lazyTable } from '../../../packages/app-core/i18n/lazyTable';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Rational } from './rational';
import { isSameRounded, rational } from './rational';
import type { TimeDisplayFormat } from './timecode';

export interface FrameRatePreset {
  id: string;
  label: string;
  rate: Rational;
  dropFrameCapable: boolean;
}

const preset = (id: string, label: string, rate: Rational, dropFrameCapable = false): FrameRatePreset =>
  ({ id, label, rate, dropFrameCapable });

/** The timebases offered for new sequences. */
export const FRAME_RATE_PRESETS = lazyTable((): FrameRatePreset[] => [
  preset('23.976', t('23.976 frames/second'), rational(24000, 1001)),
  preset('24', t('24 frames/second'), rational(24)),
  preset('25', t('25.00 frames/second'), rational(25)),
  preset('29.97', t('29.97 frames/second'), rational(30000, 1001), true),
  preset('30', t('30.00 frames/second'), rational(30)),
  preset('50', t('50.00 frames/second'), rational(50)),
  preset('59.94', t('59.94 frames/second'), rational(60000, 1001), true),
  preset('60', t('60.00 frames/second'), rational(60)),
  preset('100', t('100.00 frames/second'), rational(100)),
  preset('119.88', t('119.88 frames/second'), rational(120000, 1001), true),
  preset('120', t('120.00 frames/second'), rational(120)),
]);

/** The usual rate that one stands for which was rounded to thousandths, as in the simple editor's imports: 30000/1001 for 29.97. */
export const usualRate = (rate: Rational): Rational | undefined => FRAME_RATE_PRESETS.find((usual) => isSameRounded(usual.rate, rate))?.rate;

/** The usual rate that one stands for which was rounded, or the rate itself where it is an unusual one. */
export const exactRate = (rate: Rational): Rational => usualRate(rate) ?? rate;

export const TIME_DISPLAY_FORMATS = lazyTable((): { id: TimeDisplayFormat; label: string }[] => [
  { id: 'timecode-drop', label: t('30 fps Drop-Frame Timecode') },
  { id: 'timecode-nondrop', label: t('30 fps Timecode') },
  { id: 'frames', label: t('Frames') },
  { id: 'feet-frames-16', label: t('Feet + Frames 16mm') },
  { id: 'feet-frames-35', label: t('Feet + Frames 35mm') },
  { id: 'audio-samples', label: t('Audio Samples') },
  { id: 'ms', label: t('Milliseconds') },
]);
