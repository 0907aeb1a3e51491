import { markMessage, t } from '../../../../packages/app-core/i18n/translator';
import type { Rational } from '../../../../src/core/time/rational';
import type { TimeDisplayFormat } from '../../../../src/core/time/timecode';

/** What the forms of sequences and projects offer. */

/** A label of the sequence: it changes no other setting. */
export const editingModes: readonly { id: string; label: string }[] = [
  { id: 'custom', label: t('Custom') },
  { id: 'dv-pal', label: t('DV PAL') },
  { id: 'dv-ntsc', label: t('DV NTSC') },
  { id: 'hdv', label: 'HDV' },
  { id: 'xdcam', label: t('XDCAM HD') },
  { id: 'arri', label: t('ARRI Cinema') },
  { id: 'red', label: t('RED Cinema') },
  { id: 'prores', label: t('Apple ProRes') },
  { id: 'dnx', label: t('Avid DNxHD/HR') },
  { id: 'avchd', label: 'AVCHD' },
  { id: 'canon-xf', label: t('Canon XF MPEG2') },
];

/** Codecs by file format, stored as these texts and translated where they are shown. The first one is the format's default. */
export const previewFormats: ReadonlyMap<string, readonly string[]> = new Map([
  ['QuickTime', [
    'ProRes 422 Proxy', 'ProRes 422 LT', 'ProRes 422', 'ProRes 422 HQ', 'ProRes 4444', markMessage('Animation'), markMessage('Uncompressed 10-bit'),
  ]],
  ['MXF OP1a', ['DNxHR LB', 'DNxHR SQ', 'DNxHR HQ', 'DNxHR HQX', 'DNxHD 120', 'DNxHD 185']],
  [markMessage('I-Frame Only MPEG'), [markMessage('MPEG I-Frame')]],
  [markMessage('Movri Preview'), [markMessage('Movri Lossless')]],
]);

/** Not reduced: compare by value, and store `rational` of one. */
export const pixelAspectOptions: readonly { label: string; ratio: Rational }[] = [
  { label: t('Square Pixels (1.0)'), ratio: { num: 1, den: 1 } },
  { label: t('D1/DV NTSC (0.9091)'), ratio: { num: 9091, den: 10_000 } },
  { label: t('D1/DV NTSC Widescreen 16:9 (1.2121)'), ratio: { num: 12_121, den: 10_000 } },
  { label: t('D1/DV PAL (1.0940)'), ratio: { num: 1094, den: 1000 } },
  { label: t('D1/DV PAL Widescreen 16:9 (1.4587)'), ratio: { num: 14_587, den: 10_000 } },
  { label: t('Anamorphic 2:1 (2.0)'), ratio: { num: 2, den: 1 } },
  { label: t('HD Anamorphic 1080 (1.3333)'), ratio: { num: 4, den: 3 } },
  { label: t('DVCPRO HD (1.5)'), ratio: { num: 3, den: 2 } },
];

interface FormatChoice {
  value: TimeDisplayFormat;
  label: string;
}

/** How time is written beside pictures. */
export const videoDisplayFormats: readonly FormatChoice[] = [
  { value: 'timecode-nondrop', label: t('Timecode') },
  { value: 'timecode-drop', label: t('Drop-Frame Timecode') },
  { value: 'frames', label: t('Frames') },
  { value: 'feet-frames-16', label: t('Feet + Frames 16mm') },
  { value: 'feet-frames-35', label: t('Feet + Frames 35mm') },
];

/** How time is written beside sound. */
export const audioDisplayFormats: readonly FormatChoice[] = [
  { value: 'audio-samples', label: t('Audio Samples') },
  { value: 'ms', label: t('Milliseconds') },
];

/** Hz. */
export const audioSampleRates: readonly number[] = [32_000, 44_100, 48_000, 96_000];
/** Without separators, as sound people write it. */
export const hertz = (rate: number): string => t('{r} Hz', { r: String(rate) });

/** "default": the project has no override, and the preferences decide. */
export const rendererChoices: readonly { value: 'default' | 'gpu' | 'software'; label: string }[] = [
  { value: 'default', label: t('Use application preference') },
  { value: 'gpu', label: t('Playback on the graphics card') },
  { value: 'software', label: t('Playback on the processor only') },
];
