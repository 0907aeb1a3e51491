import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { FieldOrder } from '../../../../src/core/model/media';
import type { ItemInterpretation, ProjectItem } from '../../../../src/core/model/project';
import type { Rational } from '../../../../src/core/time/rational';
import { rational } from '../../../../src/core/time/rational';
import { formatRatio } from '../../../../src/core/time/timecode';
import { setItemRate } from '../../../model/editing/setItemMedia';
import { showsFile } from '../../../model/editing/sourceItem';
import { isSame } from '../../../model/store/isSame';
import { sourceRate } from '../../../model/time/itemTime';
import { formDialog } from '../../controls';
import { meantItem } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';

interface Reading extends Required<Pick<ItemInterpretation, 'pixelAspect' | 'alpha' | 'vrProjection'>> {
  item: ProjectItem;
  takesFileRate: boolean;
  /** Frames per second. */
  assumedRate: number;
  fieldOrder: FieldOrder;
}

/** For what has no picture. */
const OTHER_RATE = rational(25);

const perSecond = ({ num, den }: Rational): number => num / den;

const fileRateText = ({ media }: ProjectItem): string =>
  (media?.video ? t('Use frame rate from file ({rate} fps)', { rate: fixed(perSecond(media.video.frameRate), 3) }) : t('Use frame rate from file'));

function readingOf(item: ProjectItem): Reading {
  const { interpret = {}, media } = item;
  return {
    item,
    takesFileRate: interpret.frameRate === undefined,
    assumedRate: perSecond(sourceRate(item, OTHER_RATE)),
    pixelAspect: interpret.pixelAspect ?? media?.video?.pixelAspect ?? rational(1),
    fieldOrder: interpret.fieldOrder ?? media?.video?.fieldOrder ?? 'progressive',
    alpha: interpret.alpha ?? 'straight',
    vrProjection: interpret.vrProjection ?? 'none',
  };
}

export default {
  'interpret-footage': formDialog<Reading>({
    title: ({ item: { name } }) => t('Interpret Footage — {name}', { name }),
    emptyTitle: t('Interpret Footage'),
    values(clicked) {
      const item = meantItem(clicked);
      if (!item) return t('Select a project item first.');
      if (!showsFile(item)) return t('Select clips backed by media files.');
      return readingOf(item);
    },
    rows: ({ item }) => [
      { label: t('Frame Rate'), line: [{ control: 'checkbox', field: 'takesFileRate', label: fileRateText(item) }] },
      {
        control: 'number', field: 'assumedRate', label: t('Assume this frame rate'), min: 1, max: 240, step: 0.001, precision: 3, unit: ` ${t('fps')}`,
        shown: ({ takesFileRate }) => !takesFileRate,
      },
      null,
      {
        control: 'choice', field: 'pixelAspect', label: t('Pixel Aspect Ratio'), nameOf: formatRatio,
        options: [
          { value: rational(1), label: t('Square Pixels (1.0)') },
          { value: rational(9091, 10_000), label: t('D1/DV NTSC (0.9091)') },
          { value: rational(1094, 1000), label: t('D1/DV PAL (1.0940)') },
          { value: rational(4, 3), label: t('HD Anamorphic 1080 (1.3333)') },
          { value: rational(2), label: t('Anamorphic 2:1') },
        ],
      },
      {
        control: 'choice', field: 'fieldOrder', label: t('Field Order'), idle: t('Pictures are drawn by the field order that their file tells.'),
        options: [
          { value: 'progressive', label: t('Progressive') },
          { value: 'upper-first', label: t('Upper Field First') },
          { value: 'lower-first', label: t('Lower Field First') },
        ],
      },
      {
        control: 'choice', field: 'alpha', label: t('Alpha Channel'), idle: t('Pictures are drawn with the transparency that their file holds.'),
        options: [
          { value: 'ignore', label: t('Ignore Alpha Channel') },
          { value: 'straight', label: t('Straight (Unmatted)') },
          { value: 'premultiplied', label: t('Premultiplied (Matted with Black)') },
        ],
      },
      {
        control: 'choice', field: 'vrProjection', label: t('VR Projection'), idle: t('Pictures are drawn flat. The VR effects have settings of their own.'),
        options: [{ value: 'none', label: t('None') }, { value: 'equirectangular', label: t('Equirectangular') }],
      },
    ],
    undo: t('Interpret Footage'),
    edit(project, _, reading) {
      const { item: { id }, takesFileRate, assumedRate, ...interpretation } = reading;
      const item = project.items[id];
      // What is only assumed so far isn't stored by an OK that changes nothing.
      if (!item || isSame(reading, readingOf(reading.item))) return false;
      item.interpret = { ...item.interpret, ...interpretation };
      setItemRate(project, id, takesFileRate ? undefined : rational(Math.round(assumedRate * 1000), 1000));
      return true;
    },
  }),
} satisfies DialogViews;
