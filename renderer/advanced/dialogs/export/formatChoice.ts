import { applyFormat, formatById } from '../../../../src/core/export/exportFormats';
import { applyPreset, EXPORT_PRESETS } from '../../../../src/core/export/exportPresets';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { SequenceSettings } from '../../../../src/core/model/sequence';
import { withEnding } from './outputPath';

/** What people expect of a format whose first profile is its weakest. */
const USUAL_PROFILES: Readonly<Record<string, string>> = { h264: 'high', prores: '2', dnxhr: 'dnxhr_hq', 'mxf-op1a': 'dnxhr_hq' };

/** The settings with a profile that a format has: their own, else its usual one. */
function withProfileFor(settings: ExportSettings, format: string): ExportSettings {
  const isOffered = formatById(format).profiles?.some(({ value }) => value === settings.profile);
  return isOffered ? settings : { ...settings, profile: USUAL_PROFILES[format] };
}

export const withFormat = (settings: ExportSettings, format: string): ExportSettings =>
  withEnding(applyFormat(withProfileFor(settings, format), format));

/** Presets that promise the size and the rate of the sequence. */
const MATCHES_SOURCE = /-match-source-/;

export function withPreset(settings: ExportSettings, id: string, { frameWidth: width, frameHeight: height, timebase: frameRate }: SequenceSettings): ExportSettings {
  const format = EXPORT_PRESETS.find((preset) => preset.id === id)?.settings.format ?? settings.format;
  const chosen = applyPreset(withProfileFor(settings, format), id);
  return withEnding(MATCHES_SOURCE.test(id) ? { ...chosen, width, height, frameRate } : chosen);
}
