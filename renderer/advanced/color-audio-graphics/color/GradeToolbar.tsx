/*
 * Draws the toolbar above the grade sections: the clip's name, the scope, the choice among several
 * grades, and buttons to add a pass or export one. The clip, target and grade come from
 * useShownGrade, while the scope and the list of grades come from the parent, which hears of
 * changes through onScope and onIndex. Most entries carry a control and a menu form with the same
 * action.
 */
import { t, translateValue } from '../../../../packages/app-core/i18n/translator';
import { RUZUDOD_EFFECT } from '../../../../src/core/catalogue/effects/ruzudod';
import type { EffectInstance } from '../../../../src/core/model/effects';
import { Button, Toolbar } from '../../../ui';
import { OneOfSeveral, toolbarChoice } from '../../controls';
import type { RuzudodTarget } from '../../core/state/color';
import { exportRuzudodLook } from './exportLook';
import { useShownGrade } from './shownGrade';
import { addRuzudodPass } from './target';

/**
 * The parent owns the choice of scope and grade; the toolbar only reports what was picked.
 */
interface GradeToolbarProps {
  scope: RuzudodTarget['scope'];
  grades: readonly EffectInstance[];
  /** No grade can be added. */
  isLocked: boolean;
  /**
   * Gets the scope itself, 'clip' or 'master'.
   */
  onScope(scope: RuzudodTarget['scope']): void;
  /**
   * Gets a place in grades, counted from 0, and not the id of a grade.
   */
  onIndex(index: number): void;
}

/**
 * The labels are translated once, when the module loads.
 */
const SCOPES = [{ value: 'clip', label: t('This Clip') }, { value: 'master', label: t('Master Clip') }] as const;

/** Pixels in which the number behind a grade's name is read. */
const CHOICE_WIDTH = 98;

/** What is graded: the clip or all clips of its item, and which of several grades. */
export function GradeToolbar({ scope, grades, isLocked, onScope, onIndex }: GradeToolbarProps) {
  const { clip, target, grade } = useShownGrade();
  // The new pass comes last, and grades is still the list from before. With two grades at 0 and 1,
  // the new one is chosen as 2. When addRuzudodPass refuses, as on a locked track, the choice
  // stays.
  const add = () => { if (target && addRuzudodPass(target)) onIndex(grades.length); };
  const addTip = t('Add another Ruzudod pass to this clip');
  // Button and menu entry share one run, so both export the target that is shown. Without a target
  // neither does anything.
  const exportButton = (kind: 'look' | 'cube', label: string) => {
    const run = () => { if (target) void exportRuzudodLook(target, kind); };
    return { key: kind, control: <Button variant="ghost" size="sm" onClick={run}>{label}</Button>, menu: [{ label, run }] };
  };
  return (
    <>
      <Toolbar
        className="grade-tools" label={t('Ruzudod Color')} items={[
          { key: 'name', keep: true, control: <b className="mv-cut" dir="auto">{clip.name}</b> },
          { key: 'count', keep: true, control: <OneOfSeveral clip={clip} /> },
          'space',
          toolbarChoice({ label: t('Apply to'), options: SCOPES, value: scope, width: CHOICE_WIDTH, choose: onScope }),
          ...grades.length > 1 ? [toolbarChoice({
            label: t('Ruzudod instance'), value: grade?.id ?? '', width: CHOICE_WIDTH, choose: (id) => onIndex(grades.findIndex((other) => other.id === id)),
            // Those that nobody named are told apart by their places.
            options: grades.map(({ id, name }, at) => ({ value: id, label: name && name !== RUZUDOD_EFFECT.name ? translateValue(name) : t('Ruzudod {value}', { value: at + 1 }) })),
          })] : [],
          {
            key: 'add', menu: [{ label: addTip, disabled: isLocked, run: add }],
            control: <Button variant="ghost" size="sm" aria-label={addTip} tip={addTip} disabled={isLocked} onClick={add}>+</Button>,
          },
          exportButton('look', t('Export .look')),
          exportButton('cube', t('Export .cube')),
        ]}
      />
      <p
        className="grade-note mv-cut"
        data-tip={t('Look export samples the selected pass at time 0, without input LUT, looks, HSL Secondary and hue curves; a LUT cannot preserve spatial effects such as vignette.')}
      >
        {t('Look export reads only the selected pass.')}
      </p>
    </>
  );
}
