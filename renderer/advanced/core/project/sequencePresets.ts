/*
 * Holds a fixed list of starting settings for sequences, and lets forms read it by group or by id.
 * Each preset gives only what differs from the default settings; small helpers supply the parts
 * that recur, such as frame size, rate and VR layout. The list and its translated texts are made
 * once, when the module loads, and both ways of reading hand out the same preset objects.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { SequenceSettings, SequenceVrSettings } from '../../../../src/core/model/sequence';
import { defaultSequenceSettings } from '../../../../src/core/model/sequence';
import { rational } from '../../../../src/core/time/rational';

/** The settings of a camera or a delivery format, from which a sequence starts. */
export interface SequencePreset {
  /**
   * Has to be unique: the lookup returns the first match, so a second preset with the same id
   * could never be found.
   */
  id: string;
  /**
   * The translated heading, which is also the key for grouping: presets belong together when this
   * text is exactly equal.
   */
  group: string;
  name: string;
  description: string;
  /**
   * Complete settings, with the defaults already filled in. They are shared by whoever reads the
   * preset, so copy them before changing anything.
   */
  settings: SequenceSettings;
}

/**
 * Without overrides a preset is the defaults as they stand, as with "dslr-1080p25". A change to
 * the defaults therefore reaches the presets that don't set that field themselves.
 */
const makeSequencePreset = (
  id: string, group: string, name: string, description: string, overrides: Partial<SequenceSettings> = {},
): SequencePreset => ({ id, group, name, description, settings: defaultSequenceSettings(overrides) });

/**
 * Gives both fields together, to be spread among other overrides or passed as the only ones.
 */
const size = (frameWidth: number, frameHeight: number) => ({ frameWidth, frameHeight });
/**
 * Kept as a fraction because 30 000 / 1001 is 29.97002997… and has no exact decimal form. The VR
 * presets take this rate alone, and so keep the default display format.
 */
const NTSC = rational(30_000, 1001);
/** 29.97 frames a second, counted by the clock. */
const DROP = { timebase: NTSC, displayFormat: 'timecode-drop' } as const;
/**
 * Both VR presets cover the full sphere and differ in layout. The frame has to suit it: one 360 by
 * 180 picture fills 3840 x 1920, and two stacked over/under need 3840 x 3840.
 */
const vr = (layout: string): SequenceVrSettings =>
  ({ projection: 'equirectangular', layout, horizontalCaptured: 360, verticalCaptured: 180 });

/**
 * Group names that several presets use are constants, since a slightly different text would start
 * a group of its own.
 */
const SLR_1080 = t('Digital SLR › 1080p');
const VERTICAL = t('Vertical Video');
const PRORES = t('Apple ProRes');

/** The id is the selection's key in forms; it is stored nowhere. */
export const sequencePresets: readonly SequencePreset[] = [
  makeSequencePreset('dslr-1080p24', SLR_1080, t('DSLR 1080p24'), t('1920 x 1080, 23.976 fps, square pixels, 48 kHz audio'), {
    timebase: rational(24_000, 1001),
  }),
  makeSequencePreset('dslr-1080p25', SLR_1080, t('DSLR 1080p25'), t('1920 x 1080, 25 fps, square pixels, 48 kHz audio')),
  makeSequencePreset('dslr-1080p30', SLR_1080, t('DSLR 1080p30'), t('1920 x 1080, 29.97 fps, square pixels, 48 kHz audio'), DROP),
  makeSequencePreset('dslr-720p30', t('Digital SLR › 720p'), t('DSLR 720p30'), t('1280 x 720, 29.97 fps, square pixels'), {
    ...size(1280, 720), ...DROP,
  }),
  makeSequencePreset('uhd-2160p25', 'UHD', t('UHD 2160p25'), t('3840 x 2160, 25 fps, square pixels'), size(3840, 2160)),
  makeSequencePreset('uhd-2160p30', 'UHD', t('UHD 2160p29.97'), t('3840 x 2160, 29.97 fps, square pixels'), { ...size(3840, 2160), ...DROP }),
  makeSequencePreset('uhd-2160p50', 'UHD', t('UHD 2160p50'), t('3840 x 2160, 50 fps, square pixels'), {
    ...size(3840, 2160), timebase: rational(50),
  }),
  makeSequencePreset('dci-4k-24', 'UHD', t('DCI 4K 24'), t('4096 x 2160, 24 fps, square pixels'), {
    ...size(4096, 2160), timebase: rational(24),
  }),
  makeSequencePreset('prores-1080p25', PRORES, t('ProRes 1080p25'), t('1920 x 1080, 25 fps, ProRes previews'), {
    editingMode: 'prores', maxBitDepth: true,
  }),
  makeSequencePreset('prores-2160p25', PRORES, t('ProRes UHD 2160p25'), t('3840 x 2160, 25 fps, ProRes previews'), {
    editingMode: 'prores', ...size(3840, 2160), previewCodec: 'ProRes 422 HQ', maxBitDepth: true,
  }),
  makeSequencePreset('dnx-1080p25', t('Avid DNxHD/HR'), t('DNxHR HQ 1080p25'), t('1920 x 1080, 25 fps, DNxHR previews'), {
    editingMode: 'dnx', previewFileFormat: 'MXF OP1a', previewCodec: 'DNxHR HQ',
  }),
  makeSequencePreset('hdv-1080i25', 'HDV', t('HDV 1080i25'), t('1440 x 1080, 25 fps interlaced, 1.333 pixels'), {
    editingMode: 'hdv', ...size(1440, 1080), pixelAspect: rational(4, 3), fieldOrder: 'upper-first',
  }),
  makeSequencePreset('dv-pal', t('DV – PAL'), t('Standard 48kHz'), t('720 x 576, 25 fps, 1.0940 pixels, lower field first'), {
    editingMode: 'dv-pal', ...size(720, 576), pixelAspect: rational(1094, 1000), fieldOrder: 'lower-first',
  }),
  makeSequencePreset('dv-ntsc', t('DV – NTSC'), t('Standard 48kHz'), t('720 x 480, 29.97 fps, 0.9091 pixels, lower field first'), {
    editingMode: 'dv-ntsc', ...size(720, 480), pixelAspect: rational(9091, 10_000), fieldOrder: 'lower-first', ...DROP,
  }),
  makeSequencePreset('vertical-1080x1920-30', VERTICAL, t('Vertical 1080 x 1920 30'), t('1080 x 1920, 29.97 fps, square pixels'), {
    ...size(1080, 1920), ...DROP,
  }),
  makeSequencePreset('vertical-1080x1920-25', VERTICAL, t('Vertical 1080 x 1920 25'), t('1080 x 1920, 25 fps, square pixels'), size(1080, 1920)),
  makeSequencePreset('square-1080-30', t('Social'), t('Square 1080 x 1080 30'), t('1080 x 1080, 29.97 fps, square pixels'), {
    ...size(1080, 1080), ...DROP,
  }),
  makeSequencePreset('vr-mono-2160-30', 'VR', t('VR Monoscopic 3840 x 1920 30'), t('Equirectangular monoscopic 360'), {
    ...size(3840, 1920), timebase: NTSC, vr: vr('monoscopic'),
  }),
  makeSequencePreset('vr-stereo-ou-30', 'VR', t('VR Stereoscopic Over/Under 3840 x 3840 30'), t('Equirectangular stereoscopic over/under'), {
    ...size(3840, 3840), timebase: NTSC, vr: vr('stereo-over-under'),
  }),
  makeSequencePreset('hdr-2160p25-rec2020', 'HDR', t('HDR UHD 2160p25 Rec.2020'), t('3840 x 2160, 25 fps, Rec.2020 working space'), {
    ...size(3840, 2160), workingColorSpace: 'rec2020', maxBitDepth: true, maxRenderQuality: true,
  }),
];

/** What forms for new projects and sequences begin with. */
export const DEFAULT_SEQUENCE_PRESET = 'dslr-1080p25';

export interface SequencePresetGroup {
  group: string;
  /**
   * In the order of the list, and never empty, because groups are derived from the presets
   * themselves.
   */
  presets: SequencePreset[];
}

/**
 * A Set keeps the order of first insertion, so groups appear where their first preset stands. The
 * list begins with three presets for 1080p, one for 720p and four for UHD, which gives groups of
 * 3, 1 and 4. A preset placed away from its group still joins it.
 */
export const sequencePresetGroups = (): SequencePresetGroup[] => [...new Set(sequencePresets.map(({ group }) => group))]
  .map((group) => ({ group, presets: sequencePresets.filter((preset) => preset.group === group) }));

/**
 * Gives undefined for an unknown id, which callers have to handle.
 */
export const findSequencePreset = (id: string): SequencePreset | undefined => sequencePresets.find((preset) => preset.id === id);
