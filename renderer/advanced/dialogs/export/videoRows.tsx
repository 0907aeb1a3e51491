/*
 * Builds the form rows that describe the picture side of an export, from frame size and rate
 * through bitrate and crop to the closing checkboxes. The format in the settings is looked up
 * once, and what it offers fills the option lists and decides about fixed rows, while the rate
 * rows look the format up again from the values they are handed. Each row names the settings field
 * it edits, and some add an "also" that adjusts further fields along with it. The frame size and
 * crop rows hold several controls in one row.
 */
import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import { formatById } from '../../../../src/core/export/exportFormats';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { evenSide } from '../../../../src/core/export/pictures';
import { rational } from '../../../../src/core/time/rational';
import { Button, NumberField } from '../../../ui';
import type { FormRows } from '../../controls';
import { withEnding } from './outputPath';

/**
 * The fractional rates are exact ratios and the label is only their rounded name: 24000/1001 is
 * 23.97602…, so a rate stored as 23.976 would be another value.
 */
const RATES = [
  { value: rational(24_000, 1001), label: '23.976' }, { value: rational(24), label: '24' }, { value: rational(25), label: '25' },
  { value: rational(30_000, 1001), label: '29.97' }, { value: rational(30), label: '30' }, { value: rational(50), label: '50' },
  { value: rational(60_000, 1001), label: '59.94' }, { value: rational(60), label: '60' },
];

/**
 * Used when the settings have no crop yet. The first edit of one side then stores all four: 10 on
 * the left gives left 10 and 0 for the others.
 */
const NO_CROP = { left: 0, top: 0, right: 0, bottom: 0 };
/**
 * Lower case, to stand inside the label "Crop {edge}". The order of these keys is also the order
 * in which the four fields are drawn.
 */
const SIDES = { left: t('left'), top: t('top'), right: t('right'), bottom: t('bottom') } as const;
/**
 * Capitalised, as the visible text beside each field.
 */
const SIDE_NAMES = { left: t('Left'), top: t('Top'), right: t('Right'), bottom: t('Bottom') } as const;
/**
 * Keyed by the settings' own type, so that a new bitrate mode without a label here fails to
 * compile.
 */
const BITRATE_MODES: Readonly<Record<ExportSettings['bitrateMode'], string>> = {
  'VBR, 1 pass': t('VBR, 1 pass'), 'VBR, 2 pass': t('VBR, 2 pass'), CBR: 'CBR', CQ: 'CQ',
};

/** What takes the place of choices that don't go together, and can't be chosen. */
const UNLISTED: Readonly<Record<string, string>> = { high422: t('High 4:2:2'), 'main422-10': t('Main 4:2:2 10'), yuv444p10le: t('10-bit 4:4:4') };
/**
 * Values without an entry above show their own id, and a missing value shows as empty text.
 */
const nameOf = (value = ''): string => UNLISTED[value] ?? value;

/**
 * Spread into both the width and the height row, so that the two keep the same range.
 */
const side = { min: 2, max: 8192 };
const megabits = { min: 0.1, max: 900, step: 0.5, precision: 1, unit: ' Mb/s' };

/**
 * Tells whether bitrate and keyframe rows make sense for a format. Six rows depend on it, and it
 * takes the form's values because "shown" is called with them.
 */
const hasRates = ({ format }: ExportSettings) => formatById(format).bitrateModes !== undefined;

/** What a format offers decides about the rows, so that they are made for each. */
export function videoRows(settings: ExportSettings, matchSource: () => void): FormRows<ExportSettings> {
  // Fields that a format leaves out are undefined here: the rows below hide themselves for that,
  // and fall back to an empty list where they need options.
  const { kind, pixelFormats, profiles, levels, bitrateModes, muxers, hasFields } = formatById(settings.format);
  return [
    { control: 'checkbox', field: 'exportVideo', label: t('Export Video'), disabled: () => kind === 'audio' },
    {
      label: t('Frame size'),
      line: [
        { control: 'number', field: 'width', label: t('Frame width'), ...side, also: ({ width }) => ({ width: evenSide(width) }) }, '×',
        { control: 'number', field: 'height', label: t('Frame height'), ...side, also: ({ height }) => ({ height: evenSide(height) }) },
        <Button key="match" variant="ghost" size="sm" onClick={matchSource}>{t('Match source')}</Button>,
      ],
    },
    { control: 'choice', field: 'frameRate', label: t('Frame rate'), options: RATES, nameOf: ({ num, den }) => fixed(num / den, 3, 0) },
    {
      control: 'choice', field: 'fieldOrder', label: t('Field order'),
      // Gives false, true or a reason. Formats with fields can be chosen from, sound formats are
      // disabled without a word, and the rest say why. Without fields the only option carries the
      // present value under the label "Progressive", so that the control has a match even if the
      // settings still hold "upper-first".
      disabled: () => !hasFields && (kind === 'audio' || t('Films of this format are always progressive.')),
      options: hasFields ? [
        { value: 'progressive', label: t('Progressive') }, { value: 'upper-first', label: t('Upper First') }, { value: 'lower-first', label: t('Lower First') },
      ] : [{ value: settings.fieldOrder, label: t('Progressive') }],
    },
    null,
    { control: 'choice', field: 'pixelFormat', label: t('Pixel format'), options: pixelFormats, nameOf },
    { control: 'choice', field: 'profile', label: t('Profile'), options: profiles ?? [], nameOf, shown: () => profiles !== undefined },
    {
      control: 'choice', field: 'level', label: t('Level{encoder}', { encoder: null }), options: levels ?? [], shown: () => levels !== undefined,
      hint: t('A film that is too large or too fast for this level gets the one that it needs.'),
    },
    null,
    { control: 'choice', field: 'bitrateMode', label: t('Bitrate encoding'), options: (bitrateModes ?? []).map((value) => ({ value, label: BITRATE_MODES[value] })), shown: hasRates },
    { control: 'number', field: 'quality', label: t('Quality (CRF)'), min: 0, max: 51, shown: (values) => hasRates(values) && values.bitrateMode === 'CQ' },
    {
      control: 'number', field: 'targetBitrateMbps', label: t('Target bitrate'), ...megabits,
      // Takes turns with the quality row: CQ shows quality alone, CBR shows the target, and both
      // VBR modes show target and maximum.
      shown: (values) => hasRates(values) && values.bitrateMode !== 'CQ',
    },
    {
      control: 'number', field: 'maximumBitrateMbps', label: t('Maximum bitrate'), ...megabits,
      // The prefix covers "VBR, 1 pass" and "VBR, 2 pass" alike.
      shown: (values) => hasRates(values) && values.bitrateMode.startsWith('VBR'),
    },
    { control: 'number', field: 'keyframeDistance', label: t('Keyframe distance'), min: 1, max: 600, shown: hasRates },
    { control: 'checkbox', field: 'closedGop', label: t('Closed GOP'), shown: hasRates },
    null,
    { control: 'choice', field: 'muxer', label: t('Multiplexer'), options: muxers ?? [], shown: () => muxers !== undefined, also: withEnding },
    {
      control: 'choice', field: 'scaleMode', label: t('Scaling'),
      options: [
        { value: 'scale-to-fit', label: t('Scale to Fit') }, { value: 'scale-to-fill', label: t('Scale to Fill') },
        { value: 'stretch-to-fill', label: t('Stretch to Fill') }, { value: 'scale-to-fit-with-black', label: t('Scale to Fit with Black') },
      ],
    },
    {
      label: t('Crop'),
      // Changing one edge hands over a whole new crop with the other three copied, as the crop is
      // one field of the settings. Pixels are rounded to whole ones: 12.6 is stored as 13.
      draw: ({ crop = NO_CROP }, change) => (Object.keys(SIDES) as (keyof typeof SIDES)[]).map((edge) => (
        <label key={edge} className="export-side">
          <NumberField
            label={t('Crop {edge}', { edge: SIDES[edge] })} min={0} max={4096} value={crop[edge]}
            onCommit={(pixels) => change({ crop: { ...crop, [edge]: Math.round(pixels) } })}
          />
          {SIDE_NAMES[edge]}
        </label>
      )),
    },
    null,
    { control: 'checkbox', field: 'renderAtMaximumDepth', label: t('Render at Maximum Depth') },
    { control: 'checkbox', field: 'useMaximumRenderQuality', label: t('Use Maximum Render Quality') },
    { control: 'checkbox', field: 'useProxies', label: t('Use Proxies (faster, lower quality)') },
    {
      control: 'checkbox', field: 'importIntoProject', label: t('Import into project when done'),
      // Gives the reason for numbered pictures and false for other kinds, which leaves the
      // checkbox usable.
      disabled: () => kind === 'image-sequence' && t('Numbered pictures can’t be brought in as one clip.'),
    },
  ];
}
