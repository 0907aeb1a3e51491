/*
 * Builds the form rows for an export's sound and keeps codec and bit depth in step. Uncompressed
 * codecs carry their depth in their name, so a change of either field brings the other along
 * through `also`. Which rows lie idle follows from the codec that `workable` settles on, which can
 * differ from the chosen one.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { formatById, pcmOf } from '../../../../src/core/export/exportFormats';
import type { ExportEffects, ExportSettings } from '../../../../src/core/export/exportSettings';
import { workable } from '../../../../src/core/export/workable';
import type { FormRows } from '../../controls';

const BITS = [{ value: 16, label: t('16-bit') }, { value: 24, label: t('24-bit') }, { value: 32, label: t('32-bit float') }];

/** Uncompressed sound has the depth that its name says. */
function ownDepth({ audioCodec }: ExportSettings): Partial<ExportSettings> {
  // A codec equal to `pcmOf(24)` gives a depth of 24. AAC matches no entry, so the result is empty
  // and spreading it leaves the stored depth alone.
  const depth = BITS.find(({ value }) => pcmOf(value) === audioCodec);
  return depth ? { audioBitDepth: depth.value } : {};
}

/** The settings as {@link soundRows} show them. A change of format leaves the chosen depth for the next one that has the choice. */
export const shownSound = (settings: ExportSettings): ExportSettings => ({ ...settings, ...ownDepth(settings) });

/** What the file will hold decides which choices count. */
export function soundRows(settings: ExportSettings): FormRows<ExportSettings> {
  // The empty fallback lets the tests below run without a codec. With `flac`, both bitrate and bit
  // depth lie idle; with `pcm_s24le` just the bitrate does, and with `aac` just the depth.
  const { audioCodec: made = '' } = workable(settings);
  return [
    { control: 'checkbox', field: 'exportAudio', label: t('Export Audio'), disabled: ({ format }) => !formatById(format).supportsAudio },
    {
      control: 'choice', field: 'audioCodec', label: t('Codec'), name: t('Audio codec'),
      options: [
        { value: 'aac', label: 'AAC' }, { value: 'pcm_s16le', label: t('Uncompressed 16-bit') }, { value: 'pcm_s24le', label: t('Uncompressed 24-bit') },
        { value: 'pcm_f32le', label: t('Uncompressed 32-bit float') }, { value: 'libmp3lame', label: 'MP3' }, { value: 'libopus', label: 'Opus' },
        { value: 'flac', label: 'FLAC' },
      ],
      also: ownDepth,
    },
    {
      control: 'choice', field: 'audioSampleRate', label: t('Sample rate'),
      options: [32_000, 44_100, 48_000, 96_000].map((value) => ({ value, label: t('{r} Hz', { r: String(value) }) })),
    },
    {
      control: 'choice', field: 'audioChannels', label: t('Channels'),
      options: [{ value: 1, label: t('Mono') }, { value: 2, label: t('Stereo') }, { value: 6, label: '5.1' }],
    },
    {
      control: 'number', field: 'audioBitrateKbps', label: t('Bitrate'), min: 32, max: 512, step: 16, unit: ' kb/s',
      idle: /^(pcm|flac)/.test(made) ? t('This sound is kept whole, whatever bitrate that takes.') : undefined,
    },
    {
      control: 'choice', field: 'audioBitDepth', label: t('Bit depth'), options: BITS,
      idle: made.startsWith('pcm') ? undefined : t('Only uncompressed sound has a bit depth to choose.'),
      // The counterpart of `ownDepth`: a new depth picks the uncompressed codec of that depth. It
      // goes by the chosen codec, not by `made`: where AAC is chosen but the format makes
      // uncompressed sound, the depth can be set and the choice of AAC stays.
      also: ({ audioCodec, audioBitDepth }) => (audioCodec?.startsWith('pcm') ? { audioCodec: pcmOf(audioBitDepth) } : {}),
    },
  ];
}

/**
 * These fields belong to the loudness effect and not to the export settings themselves, so they
 * form rows of their own. Both numbers share one line, and their upper limit is 0.
 */
export const LOUDNESS_ROWS: FormRows<NonNullable<ExportEffects['loudnessNormalization']>> = [{
  label: t('Loudness'),
  line: [
    { control: 'number', field: 'targetLufs', label: t('Target loudness'), min: -40, max: 0, step: 0.5, precision: 1, unit: ' LUFS' },
    { control: 'number', field: 'truePeakDb', label: t('True peak'), min: -12, max: 0, step: 0.1, precision: 1, unit: ' dBTP' },
  ],
}];
