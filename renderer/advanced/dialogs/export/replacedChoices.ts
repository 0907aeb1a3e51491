/*
 * Compares the chosen settings with what `workable` makes of them and words each difference by the
 * labels of the form's own rows.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { drawnSpace } from '../../../../src/core/color/workingSpace';
import { hasPicture, hasSound } from '../../../../src/core/export/exportFormats';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { workable } from '../../../../src/core/export/workable';
import type { Option } from '../../controls';
import { soundRows } from './soundRows';
import { videoRows } from './videoRows';

/** What the film gets in place of choices that its format can't hold, or that don't go together: "Codec: AAC". */
export function replacedChoices(settings: ExportSettings): string[] {
  const made = workable(settings);
  // The rows serve for their labels and options here, so the change handler does nothing. Without
  // picture or sound, the choices for it are left out.
  const rows = [...hasPicture(settings) ? videoRows(settings, () => undefined) : [], ...hasSound(settings) ? soundRows(settings) : []];
  // Colours are compared apart from the rows, by whether the space that is drawn in differs from
  // the chosen one.
  const isInOtherColors = hasPicture(settings) && settings.colorSpace !== undefined && drawnSpace(settings.colorSpace) !== settings.colorSpace;
  const colors = isInOtherColors ? [`${t('Working colour space')}: ${t('Rec. 709')}`] : [];
  return colors.concat(rows.flatMap((row) => {
    if (!row || !('control' in row) || row.control !== 'choice') return [];
    const given = made[row.field];
    if (given === undefined || given === settings[row.field]) return [];
    const offered = (row.options as readonly Option<unknown>[]).find(({ value }) => value === given);
    // A replacement may be missing from the row's options; the row's `nameOf` words it then.
    return [`${row.label}: ${offered?.label ?? (row.nameOf as (value: unknown) => string)(given)}`];
  }));
}
