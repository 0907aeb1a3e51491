import { fixed, t, translateValue } from '../../../../packages/app-core/i18n/translator';
import { drawnSpace } from '../../../../src/core/color/workingSpace';
import type { SequenceSettings, SequenceVrSettings } from '../../../../src/core/model/sequence';
import { FRAME_RATE_PRESETS } from '../../../../src/core/time/presets';
import type { Rational } from '../../../../src/core/time/rational';
import { isSameRatio, rational } from '../../../../src/core/time/rational';
import { formatRatio } from '../../../../src/core/time/timecode';
import type { FormRows } from '../../controls';
import {
  audioDisplayFormats, audioSampleRates, editingModes, hertz, pixelAspectOptions, previewFormats, videoDisplayFormats,
} from '../../core/project/sequenceOptions';

/** Pixels. */
const side = { min: 2, max: 16_384, precision: 0 };

const MONOSCOPIC: SequenceVrSettings = { projection: 'equirectangular', layout: 'monoscopic', horizontalCaptured: 360, verticalCaptured: 180 };
const VR_LAYOUTS = [
  { layout: 'monoscopic', label: t('Monoscopic') },
  { layout: 'stereo-over-under', label: t('Stereoscopic Over/Under') },
  { layout: 'stereo-side-by-side', label: t('Stereoscopic Side by Side') },
];

const named = (values: readonly string[]) => values.map((value) => ({ value, label: translateValue(value) }));

/** The stored fraction stands for its option, however it is written. */
const pixelAspects = (stored: Rational) => pixelAspectOptions.map(({ label, ratio }) => (
  { value: isSameRatio(stored, ratio) ? stored : rational(ratio.num, ratio.den), label }
));

/**
 * Everything about the shape and the rate of a sequence. The chosen preview format decides about codecs, so that the rows are
 * made for each record. `fixedTimebase`: why the rate can't be changed.
 */
export function sequenceRows({ pixelAspect, previewFileFormat, vr, workingColorSpace }: SequenceSettings, fixedTimebase?: string): FormRows<SequenceSettings> {
  return [
    { control: 'choice', field: 'editingMode', label: t('Editing mode'), options: editingModes.map(({ id: value, label }) => ({ value, label })) },
    {
      control: 'choice', field: 'timebase', label: t('Timebase'), options: FRAME_RATE_PRESETS.map(({ rate: value, label }) => ({ value, label })),
      nameOf: ({ num, den }) => t('{value} fps', { value: fixed(num / den, 3, 0) }), disabled: () => fixedTimebase ?? false,
    },
    null,
    {
      label: t('Frame size'),
      line: [
        { control: 'number', field: 'frameWidth', label: t('Frame width'), ...side }, '×',
        { control: 'number', field: 'frameHeight', label: t('Frame height'), ...side },
      ],
    },
    { control: 'choice', field: 'pixelAspect', label: t('Pixel aspect ratio'), options: pixelAspects(pixelAspect), nameOf: formatRatio },
    {
      control: 'choice', field: 'fieldOrder', label: t('Fields'),
      options: [
        { value: 'progressive', label: t('No Fields (Progressive Scan)') }, { value: 'upper-first', label: t('Upper Field First') },
        { value: 'lower-first', label: t('Lower Field First') },
      ],
    },
    { control: 'choice', field: 'displayFormat', label: t('Display format'), options: videoDisplayFormats },
    null,
    {
      control: 'choice', field: 'audioSampleRate', label: t('Audio sample rate'),
      options: audioSampleRates.map((value) => ({ value, label: hertz(value) })), nameOf: hertz,
    },
    { control: 'choice', field: 'audioDisplayFormat', label: t('Audio display format'), options: audioDisplayFormats },
    null,
    {
      control: 'choice', field: 'previewFileFormat', label: t('Preview file format'), options: named([...previewFormats.keys()]),
      also: ({ previewFileFormat: chosen }) => ({ previewCodec: previewFormats.get(chosen)?.[0] }),
    },
    { control: 'choice', field: 'previewCodec', label: t('Preview codec'), options: named(previewFormats.get(previewFileFormat) ?? []) },
    null,
    {
      control: 'choice', field: 'workingColorSpace', label: t('Working colour space'),
      idle: drawnSpace(workingColorSpace) === workingColorSpace ? undefined : t('Pictures are drawn and exported in the colours of Rec. 709.'),
      options: [
        { value: 'rec709', label: t('Rec. 709') }, { value: 'rec2020', label: t('Rec. 2020 (HDR)') }, { value: 'rec601', label: t('Rec. 601') },
        { value: 'linear', label: t('Linear') },
      ],
    },
    { control: 'checkbox', field: 'maxBitDepth', label: t('Maximum Bit Depth') },
    { control: 'checkbox', field: 'maxRenderQuality', label: t('Maximum Render Quality'), idle: t('Pictures are drawn in the same quality either way.') },
    { control: 'checkbox', field: 'compositeInLinearColor', label: t('Composite in Linear Color'), idle: t('Pictures are always mixed with their gamma, not in linear light.') },
    null,
    {
      label: t('VR Video'),
      line: [
        {
          control: 'choice', field: 'vr', label: t('VR projection'), idle: t('Pictures are drawn flat. The VR effects have settings of their own.'),
          options: [{ value: undefined, label: t('None') }, { value: vr ?? MONOSCOPIC, label: t('Equirectangular') }],
        },
        {
          control: 'choice', field: 'vr', label: t('VR layout'), shown: () => vr !== undefined,
          options: VR_LAYOUTS.map(({ layout, label }) => ({ value: { ...MONOSCOPIC, ...vr, layout }, label })),
        },
      ],
    },
  ];
}
