import { applyFormat, formatById } from '../../../../src/core/export/exportFormats';
import { applyPreset, EXPORT_PRESETS } from '../../../../src/core/export/exportPresets';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import type { SequenceSettings } from '../../../../src/core/model/sequence';
import { withEnding } from './outputPath';

/** What people expect of a format whose first profile is its weakest. */
const USUAL_PROFILES: Readonly<Record<string, string>> = { h264: 'high', prores: '2', dnxhr: 'dnxhr_hq', 'mxf-op1a': 'dnxhr_hq' };

/** The settings with what a format begins with, where the last one's choices are none for it. */
function preparedFor(settings: ExportSettings, id: string): ExportSettings {
  const { profiles, pixelFormats, bitrateModes } = formatById(id);
  const isForPlayers = bitrateModes !== undefined;
  const { kind, supportsAudio } = formatById(settings.format);
  return {
    ...settings,
    profile: profiles?.some(({ value }) => value === settings.profile) ? settings.profile : USUAL_PROFILES[id],
    // Phones and browsers show nothing of what editors hand each other in 4:2:2 or in 10 bits.
    pixelFormat: isForPlayers && id !== settings.format ? pixelFormats[0]!.value : settings.pixelFormat,
    // What the last format couldn't hold is in the film again.
    exportVideo: settings.exportVideo || kind === 'audio',
    exportAudio: settings.exportAudio || !supportsAudio,
  };
}

export const withFormat = (settings: ExportSettings, id: string): ExportSettings => withEnding(applyFormat(preparedFor(settings, id), id));

/** Presets that promise the size and the rate of the sequence. */
const MATCHES_SOURCE = /-match-source-/;

export function withPreset(settings: ExportSettings, id: string, { frameWidth: width, frameHeight: height, timebase: frameRate }: SequenceSettings): ExportSettings {
  const format = EXPORT_PRESETS.find((preset) => preset.id === id)?.settings.format ?? settings.format;
  const chosen = applyPreset(preparedFor(settings, format), id);
  return withEnding(MATCHES_SOURCE.test(id) ? { ...chosen, width, height, frameRate } : chosen);
}
