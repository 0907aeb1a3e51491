/*
 * Shows the settings of one transition in a form and writes back the one that was changed. Stored
 * values are laid over defaults for drawing, and a change is found by comparing the form's values
 * with those. The field found decides the name of the edit and how it is written: duration and
 * alignment depend on the clips at the cut and go through the timeline model, while the others are
 * assigned directly. Parameters that belong to one kind of transition have rows with an edit of
 * their own.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { getTransition } from '../../../../src/core/catalogue/transitionRegistry';
import { ALIGNMENTS, ANTI_ALIAS_QUALITIES, ownTransitionParams } from '../../../../src/core/catalogue/transitions/common';
import type { ParamValue } from '../../../../src/core/model/animation';
import type { Sequence } from '../../../../src/core/model/sequence';
import type { Transition, TransitionDef } from '../../../../src/core/model/transitions';
import { crossFade } from '../../../audio/mix/crossfades';
import { writeParam } from '../../../model/attributes/writeParam';
import { findTransition, trackById } from '../../../model/timeline/lookup';
import { clipsAtCut, setTransitionAlignment, setTransitionDuration, shareBeforeCut } from '../../../model/timeline/transitions';
import { Button, classes, Section } from '../../../ui';
import type { FormRows } from '../../controls';
import { Form, Lockable, paramRows } from '../../controls';
import { makeDefaultTransition } from '../../core/commands/defaultTransition';
import type { ProjectEdit } from '../../core/store/edits';
import { followed } from '../../core/store/edits';
import { useSequence } from '../../core/store/useApp';

/** What a person sets. Old files may lack some of it. */
const USUAL = {
  duration: 1, alignment: 'center-at-cut', startSlider: 0, endSlider: 100, showActualSources: false, reverse: false, borderWidth: 0,
  borderColor: '#000000', antiAliasQuality: 'off',
} satisfies Partial<Transition>;
/**
 * Limited to the keys of USUAL, so a new setting needs a default there, a label in LABELS and a
 * row in rowsFor.
 */
type Settings = Pick<Transition, keyof typeof USUAL>;
type Field = keyof Settings;

/**
 * Names of the edits, not of the rows: the duration is labelled Duration in the form but Set
 * Transition Duration as an edit.
 */
const LABELS: Record<Field, string> = {
  duration: t('Set Transition Duration'), alignment: t('Transition Alignment'), startSlider: t('Transition Start'), endSlider: t('Transition End'),
  showActualSources: t('Show Actual Sources'), reverse: t('Reverse'), borderWidth: t('Border Width'), borderColor: t('Border Color'),
  antiAliasQuality: t('Anti-aliasing'),
};

const percent = { control: 'slider', min: 0, max: 100, unit: '%' } as const;

/**
 * The transition's own rows come before the border and bring their own closing null. The border
 * rows are in the list even without a border, and `shown` hides them.
 */
const rowsFor = (hasBorder: boolean, own: FormRows<Settings>): FormRows<Settings> => [
  { control: 'timecode', field: 'duration', label: t('Duration'), format: 'frames' },
  { control: 'choice', field: 'alignment', label: t('Alignment'), options: ALIGNMENTS },
  { ...percent, field: 'startSlider', label: t('Start'), reset: 0 },
  { ...percent, field: 'endSlider', label: t('End'), reset: 100 },
  null,
  { control: 'checkbox', field: 'showActualSources', label: t('Show Actual Sources') },
  { control: 'checkbox', field: 'reverse', label: t('Reverse') },
  null,
  ...own,
  { control: 'slider', field: 'borderWidth', label: t('Border Width'), min: 0, max: 100, reset: 0, shown: () => hasBorder },
  { control: 'color', field: 'borderColor', label: t('Border Color'), shown: () => hasBorder },
  { control: 'choice', field: 'antiAliasQuality', label: t('Anti-aliasing Quality'), options: ANTI_ALIAS_QUALITIES },
];

/**
 * Looks the transition up by id in the sequence that the edit is given, so `edit` changes that one
 * and not the object from the props.
 */
const transitionEdit = (id: string, edit: (transition: Transition, sequence: Sequence) => void): ProjectEdit => (_, sequence) => {
  const transition = sequence && findTransition(sequence, id);
  // Without a sequence, or once the transition has gone, false reports that nothing was changed.
  if (!transition) return false;
  edit(transition, sequence);
  return true;
};

/** Gives a transition one of the settings. It becomes only as long as the clips at the cut have room for it. */
const editTo = (id: string, field: Field) => (values: Settings): ProjectEdit => transitionEdit(id, (transition, sequence) => {
  // The share before the cut is worked out from the transition as it is before its length changes.
  if (field === 'duration') setTransitionDuration(sequence, id, values.duration, shareBeforeCut(transition));
  else if (field === 'alignment') setTransitionAlignment(sequence, id, values.alignment);
  else Object.assign(transition, { [field]: values[field] });
});

/** What only this transition has, such as its direction. */
function ownRows({ id, params }: Transition, definition: TransitionDef | undefined): FormRows<Settings> {
  // An unknown kind of transition has no definition, and so no rows of its own.
  const own = definition ? ownTransitionParams(definition) : [];
  // Written at time 0, as these values aren't set from the playhead.
  const edit = (param: string, value: ParamValue) => transitionEdit(id, (transition) => writeParam(transition, param, value, 0));
  // The null is added only after real rows; otherwise two would follow each other in the form.
  return own.length > 0 ? [...paramRows(own, params, false, edit), null] : [];
}

/** Whether two sounds can't overlap at all, as whole songs in a row: nothing is left of them beyond the cut. */
function areUsedUp(transition: Transition, sequence: Sequence | null): boolean {
  const track = sequence && trackById(sequence, transition.trackId);
  if (!track || transition.kind !== 'audio') return false;
  // Either side may be missing, when the transition lies at the start or end of a clip that has no
  // neighbour.
  const { outgoing, incoming } = clipsAtCut(track, transition.cutAt);
  const { before, after } = crossFade(transition, outgoing, incoming);
  // Both sounds must be there, as a fade at a single clip isn't an overlap. With 0 before and 0
  // after the cut the warning appears; with 0 and 5 it doesn't.
  return !!outgoing && !!incoming && before + after === 0;
}

export function TransitionControls({ transition }: { transition: Transition }) {
  const { id, effectId } = transition;
  // May be undefined for an unknown kind. The title is then the plain `effectId`, and the border
  // rows stay, since only an explicit false takes them away.
  const definition = getTransition(effectId);
  const usedUp = areUsedUp(transition, useSequence());
  // The order matters: what the transition has stored wins over the defaults.
  const values: Settings = { ...USUAL, ...transition };
  // Gives the first setting that differs from what was drawn: if `duration` goes from 25 to 30 and
  // the rest is the same, it is `duration`. The values also carry other properties of the
  // transition, but just the keys of USUAL are compared.
  const changed = (next: Settings) => (Object.keys(USUAL) as Field[]).find((field) => next[field] !== values[field]);
  // Binds the name and the edit to one field. The form falls back to `duration` when no difference
  // is found.
  const edited = (field: Field) => followed(LABELS[field], editTo(id, field));
  return (
    <div className="fx">
      <Lockable id={id} className="fx-list">
        <Section title={definition?.name ?? effectId}>
          {definition?.note && <p className={classes('fx-note', definition.unavailable && 'is-warning')}>{definition.note}</p>}
          {usedUp && (
            <p className="fx-note is-warning">
              {t('These sounds can’t overlap: nothing is left of them beyond the cut. Cut some off there, then drag the clips together.')}
            </p>
          )}
          <Form
            rows={rowsFor(definition?.supportsBorder !== false, ownRows(transition, definition))} values={values}
            onPreview={(next) => edited(next && changed(next) || 'duration').onPreview(next)}
            onChange={(next) => edited(changed(next) ?? 'duration').onCommit(next)}
          />
          <Button size="sm" onClick={() => makeDefaultTransition(transition)}>{t('Set Selected as Default Transition')}</Button>
        </Section>
      </Lockable>
    </div>
  );
}
