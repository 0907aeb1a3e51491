import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { FieldOrder } from '../../../../src/core/model/media';
import type { ItemInterpretation, ProjectItem } from '../../../../src/core/model/project';
import type { Rational } from '../../../../src/core/time/rational';
import { rational } from '../../../../src/core/time/rational';
import { formatRatio } from '../../../../src/core/time/timecode';
import { setItemRate } from '../../../model/housekeeping/setItemMedia';
import { showsFile } from '../../../model/housekeeping/sourceItem';
import { isSame } from '../../../model/store/isSame';
import { sourceRate } from '../../../model/time/itemTime';
import { formDialog } from '../../controls';
import { meantItems, namesOf } from '../../core/commands/subjects';
import type { DialogViews } from '../../core/registry/dialogs';

interface Reading extends Required<Pick<ItemInterpretation, 'pixelAspect' | 'alpha' | 'vrProjection'>> {
  /** All get what is changed. The first one's values are shown. */
  items: ProjectItem[];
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

function readingOf(items: ProjectItem[]): Reading {
  const item = items[0]!;
  const { interpret = {}, media } = item;
  return {
    items,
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
    title: t('Interpret Footage'),
    subject: ({ items }) => namesOf(items),
    values(clicked) {
      const meant = meantItems(clicked);
      if (meant.length === 0) return t('Select a project item first.');
      const items = meant.filter(showsFile);
      return items.length > 0 ? readingOf(items) : t('Select clips backed by media files.');
    },
    rows: ({ items: [first] }) => [
      { label: t('Frame Rate'), line: [{ control: 'checkbox', field: 'takesFileRate', label: fileRateText(first!) }] },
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
      const before = readingOf(reading.items);
      const changed = Object.fromEntries(Object.entries(reading).filter(([field, value]) => !isSame(value, before[field as keyof Reading])));
      // What is only assumed so far isn't stored by an OK that changes nothing.
      if (Object.keys(changed).length === 0) return;
      for (const shown of reading.items) {
        const item = project.items[shown.id];
        if (!item) continue;
        const { items: _shown, takesFileRate, assumedRate, ...interpretation } = { ...readingOf([shown]), ...changed };
        item.interpret = { ...item.interpret, ...interpretation };
        setItemRate(project, item.id, takesFileRate ? undefined : rational(Math.round(assumedRate * 1000), 1000));
      }
    },
  }),
} satisfies DialogViews;
