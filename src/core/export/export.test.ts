/*
 * Checks the rules by which export settings, formats and presets fit together, and the helpers for
 * file size, file names and caption languages. Most cases start from `defaultExportSettings` with
 * a few overrides, so the expected values also rest on its defaults. Changing a default, or adding
 * a format or preset, can therefore call for new numbers here.
 */
import { expect, test } from 'vitest';
import { rational } from '../time/rational';
import { filmLanguage } from './captionLanguage';
import { applyFormat, EXPORT_FORMATS, formatById } from './exportFormats';
import { applyPreset, EXPORT_PRESETS, presetGroups } from './exportPresets';
import { defaultExportSettings } from './exportSettings';
import { estimateFileSize, proresBitrateMbps } from './fileSize';
import { MEDIA_EXTENSIONS, stripExtension } from './mediaExtensions';

test('every preset chooses what its format offers', () => {
  // Adding or removing an entry of these lists means changing its count here.
  expect([EXPORT_FORMATS.length, EXPORT_PRESETS.length, MEDIA_EXTENSIONS.size]).toEqual([16, 23, 46]);
  for (const preset of EXPORT_PRESETS) {
    const settings = applyPreset(defaultExportSettings(), preset.id);
    const format = formatById(preset.settings.format!);
    // `formatById` answers an unknown id with the first format, so only comparing the ids shows a
    // misspelt one in a preset.
    expect([preset.id, format.id, settings.presetId]).toEqual([preset.id, preset.settings.format, preset.id]);
    const values = (choices: typeof format.profiles) => choices?.map(({ value }) => value);
    // Sound formats offer no pixel formats, and `applyFormat` then leaves the former value in
    // place.
    if (format.kind !== 'audio') expect(values(format.pixelFormats)).toContain(settings.pixelFormat);
    // A format without profiles must leave the setting undefined.
    expect(values(format.profiles) ?? [undefined]).toContain(settings.profile);
    expect([settings.exportVideo, settings.exportAudio]).toEqual([format.kind !== 'audio', format.supportsAudio]);
  }
  // The groups add up to the 23 presets counted above, in the order in which they are listed.
  expect(presetGroups().map(({ presets }) => presets.length)).toEqual([6, 2, 4, 2, 1, 1, 2, 3, 1, 1]);
});

test('the preset for 48 kHz makes that of any sequence', () => {
  // Starts from 44.1 kHz so that the preset has something to override.
  const settings = applyPreset(defaultExportSettings({ audioSampleRate: 44_100 }), 'wav-48-24');
  expect(settings).toMatchObject({ audioSampleRate: 48_000, audioCodec: 'pcm_s24le' });
});

// A value that the new format lacks becomes its first one: HEVC has no yuv422p, so yuv420p is
// expected. A depth of 20 bits falls to the 24-bit encoder. An unknown id is kept as it is while
// its choices are those of H.264.
test.each([
  ['hevc', { pixelFormat: 'yuv422p' }, { pixelFormat: 'yuv420p', profile: 'main', level: '4.2', muxer: 'mp4' }],
  ['wav', { audioBitDepth: 32 }, { audioCodec: 'pcm_f32le', exportVideo: false, muxer: 'mp4', pixelFormat: 'yuv420p' }],
  ['wav', { audioBitDepth: 20 }, { audioCodec: 'pcm_s24le' }],
  ['quicktime-animation', {}, { profile: undefined, muxer: undefined, pixelFormat: 'rgba', audioCodec: 'pcm_s16le' }],
  ['gif', {}, { exportAudio: false, audioCodec: undefined }],
  ['unheard-of', {}, { format: 'unheard-of', profile: 'high', audioCodec: 'aac' }],
])('switching to %s with %o', (id, before, after) => {
  expect(applyFormat(defaultExportSettings(before), id)).toMatchObject(after);
});

test('a film after a song has no picture until that is asked for', () => {
  // `applyFormat` can turn the picture off but not on again, so the false that "wav" sets outlives
  // the switch to "h264".
  expect(applyFormat(applyFormat(defaultExportSettings(), 'wav'), 'h264')).toMatchObject({ exportVideo: false, muxer: 'mp4' });
});

// WAV: 48,000 samples × 2 channels × 3 bytes × 10 s = 2,880,000. MP3: 256,000 bits × 10 s / 8 =
// 320,000. The silent film: 16 Mbit/s × 8 s / 8 = 16 million bytes.
test.each<[string, Parameters<typeof defaultExportSettings>[0], number, number]>([
  ['WAV', { format: 'wav' }, 10, 2_880_000],
  ['MP3', { format: 'mp3', audioBitrateKbps: 256 }, 10, 320_000],
  ['ProRes', { format: 'prores', profile: '2', width: 3840, height: 2160 }, 60, (490e6 + 320e3) * 60 / 8],
  ['the worst quality', { bitrateMode: 'CQ', quality: 60 }, 10, 400_000],
  ['16-bit PNG', { format: 'png-sequence', pixelFormat: 'rgb48be' }, 1, 1920 * 1080 * 25 * 3 * 0.6],
  ['Animation', { format: 'quicktime-animation', exportAudio: false }, 1, 1920 * 1080 * 25 * 4 * 0.4],
  ['silent', { exportAudio: false }, 8, 16e6],
])('%s has about so many bytes', (_, overrides, seconds, bytes) => {
  expect(estimateFileSize(defaultExportSettings(overrides), seconds)).toBeCloseTo(bytes, 3);
});

test('an unknown profile counts as the usual one', () => {
  // The profiles of ProRes run from "0" to "5", so "9" is none of them.
  const settings = defaultExportSettings({ format: 'prores', profile: '9', frameRate: rational(30) });
  expect(proresBitrateMbps(settings)).toBe(147);
});

// Just one known ending goes, in either case of letters. Whatever else follows a dot belongs to
// the name.
test.each([
  ['Film.MOV', 'Film'], ['a.tar.mp4', 'a.tar'], ['a.mov.mp4', 'a.mov'], ['Day 1.2', 'Day 1.2'], ['notes.txt', 'notes.txt'], ['a.mpegts', 'a.mpegts'],
])('%s without its ending', (name, stripped) => expect(stripExtension(name)).toBe(stripped));

// "xx" has the shape of a code but isn't in the list, while "German" is already too long for one.
// Three letters are passed on in lower case without a lookup.
test.each([['de', 'deu'], ['pt-BR', 'por'], ['DEU', 'deu'], ['', undefined], ['xx', undefined], ['German', undefined]])(
  'captions whose track is in "%s" are "%s" in a film', (language, expected) => { expect(filmLanguage(language, 'Words')).toBe(expected); });

// The first text has 15 words, of which "The" and "and" count as English: 2 is more than 5% of 15,
// which is 0.75. The empty text gives 0 > 0, which is false, and so no language.
test.each([
  ['We left before sunrise. Nobody had slept. The lake was still, and so were we.', 'eng'],
  ['Wir gingen vor Sonnenaufgang los. Niemand hatte geschlafen. Der See war still, was uns an den Winter erinnerte.', undefined],
  ['Nous sommes partis avant l’aube. Personne n’avait dormi. Le lac était calme, et nous aussi.', undefined],
  ['Salimos antes del amanecer. Nadie había dormido. El lago estaba en calma, y nosotros también.', undefined],
  ['We vertrokken voor zonsopgang. Niemand had geslapen. Het meer was stil, of leek dat maar zo.', undefined],
  ['', undefined],
])('every track begins as English: “%s” is %s', (text, expected) => { expect(filmLanguage('en', text)).toBe(expected); });
