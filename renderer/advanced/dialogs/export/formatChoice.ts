import { applyFormat, formatById } from '../../../../src/core/export/exportFormats';
import { applyPreset, EXPORT_PRESETS } from '../../../../src/core/export/exportPresets';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { defaultExportSettings } from '../../../../src/core/export/exportSettings';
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
    // What the last format couldn't hold is in the film again, and a file of sound alone has its sound after a silent film.
    exportVideo: settings.exportVideo || kind === 'audio',
    exportAudio: settings.exportAudio || !supportsAudio || formatById(id).kind === 'audio',
  };
}

const choicesOf = (id: string | undefined): Partial<ExportSettings> => EXPORT_PRESETS.find((preset) => preset.id === id)?.settings ?? {};

/** The chosen preset, as long as all that it brought is still so: else it can be chosen again. */
export const shownPreset = (settings: ExportSettings): string | undefined =>
  (Object.entries(choicesOf(settings.presetId)).every(([field, value]) => settings[field as keyof ExportSettings] === value) ? settings.presetId : undefined);

export const withFormat = (settings: ExportSettings, id: string): ExportSettings => withEnding(applyFormat(preparedFor(settings, id), id));

/** The settings without what the chosen preset brought and nobody changed since. */
function withoutPreset(settings: ExportSettings, { frameWidth: width, frameHeight: height }: SequenceSettings): ExportSettings {
  const usual = defaultExportSettings({ width, height });
  const brought = Object.entries(choicesOf(settings.presetId)) as [keyof ExportSettings, unknown][];
  return { ...settings, ...Object.fromEntries(brought.filter(([field, value]) => settings[field] === value).map(([field]) => [field, usual[field]])) };
}

/** Presets that promise the size and the rate of the sequence. */
const MATCHES_SOURCE = /-match-source-/;

/** A preset takes the place of the one before, whose size is none for a master. */
export function withPreset(settings: ExportSettings, id: string, source: SequenceSettings): ExportSettings {
  const { frameWidth: width, frameHeight: height, timebase: frameRate } = source;
  const before = withoutPreset(settings, source);
  const chosen = applyPreset(preparedFor(before, choicesOf(id).format ?? before.format), id);
  return withEnding(MATCHES_SOURCE.test(id) ? { ...chosen, width, height, frameRate } : chosen);
}
