import { t } from '../../../../packages/app-core/i18n/translator';
import type { ScopeOptions, ScopePresetId } from '../../core/state/color';

interface Choice<Value extends string> {
  value: Value;
  label: string;
}

export const SCOPE_PRESETS: readonly Choice<ScopePresetId>[] = [
  { value: 'vectorscope-yuv', label: t('Vectorscope YUV') },
  { value: 'vectorscope-hls', label: t('Vectorscope HLS') },
  { value: 'histogram', label: t('Histogram') },
  { value: 'parade-rgb', label: t('Parade (RGB)') },
  { value: 'parade-yuv', label: t('Parade (YUV)') },
  { value: 'waveform-rgb', label: t('Waveform (RGB)') },
  { value: 'waveform-luma', label: t('Waveform (Luma)') },
  { value: 'waveform-yc', label: t('Waveform (YC)') },
  { value: 'waveform-yc-no-chroma', label: t('Waveform (YC no Chroma)') },
  { value: 'all-scopes-rgb', label: t('All Scopes RGB') },
  { value: 'all-scopes-yuv', label: t('All Scopes YUV') },
];

export const scopePresetLabel = (preset: ScopePresetId): string => SCOPE_PRESETS.find(({ value }) => value === preset)?.label ?? preset;

export const COLOR_SPACES: readonly Choice<ScopeOptions['colorspace']>[] = [
  { value: 'rec601', label: t('Rec. 601') }, { value: 'rec709', label: t('Rec. 709') }, { value: 'rec2020', label: t('Rec. 2020') },
];

export const BIT_DEPTHS: readonly Choice<ScopeOptions['bitDepth']>[] = [
  { value: '8', label: t('8-bit') }, { value: '10', label: t('10-bit') }, { value: 'float', label: t('Float') }, { value: 'hdr', label: t('HDR') },
];
