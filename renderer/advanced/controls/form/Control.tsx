/*
 * Turns one row description into the matching input, choosing by the row's `control` and handing
 * on the value with its preview and commit callbacks. Text and path rows share one text field,
 * whose draft lives in `useLiveValue` until it is committed or dropped, while checkboxes and
 * choices commit at once. The values of choices may be records, so the list swaps them for JSON
 * keys on the way into the select and looks the real value up again when one is picked.
 */
import { useEffect, useRef } from 'react';
import type { RefObject } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { rational } from '../../../../src/core/time/rational';
import type { LiveValueProps } from '../../../ui';
import {
  Button, Checkbox, ChoiceGroup, classes, ColorField, NumberField, SelectField, SliderRow, TextArea, TextField, useEnterFirst, useLiveValue,
} from '../../../ui';
import { host } from '../../core/host/hostAdapter';
import { tellFailure } from '../../core/store/notices';
import { useSequence } from '../../core/store/useApp';
import { TimecodeField } from '../TimecodeField';
import type { Option, Options, PathRow, TextRow, TimecodeRow, ValueRow } from './rows';

interface Edited<Value> extends LiveValueProps<Value> {
  disabled: boolean;
}

/** The control of a row, whose type vouches for the kind of the value. */
export function Control<Values>({ row: given, ...edited }: Edited<unknown> & { row: ValueRow<Values> }) {
  // The controls below read only `label`, so a row's `name` is put in its place here. The visible
  // label is drawn by the form from the untouched row and stays as it is.
  const { name: label = given.label } = given;
  const row = { ...given, label };
  switch (row.control) {
    case 'text': return <Text row={row} {...edited as Edited<string>} />;
    case 'path': return <Path row={row} {...edited as Edited<string>} />;
    case 'timecode': return <Time row={row} {...edited as Edited<number>} />;
    case 'color': return <ColorField label={label} {...edited as Edited<string>} />;
    case 'number': {
      const { min, max, step, precision, unit } = row;
      const number = edited as Edited<number>;
      // With precision 0 a committed 12.6 is stored as 13. Any other precision, or none, passes
      // the value on unrounded, and previews are never rounded here.
      const onCommit = (value: number) => number.onCommit(precision === 0 ? Math.round(value) : value);
      // Pixels for a few digits, for each letter behind them, and for decimals after the first.
      const width = Math.max(72, 36 + 7 * (unit?.length ?? 0) + 12 * Math.max(0, (precision ?? 0) - 1));
      // `onCommit` stands after the spread so that the rounding version replaces the one in
      // `number`. As for the width, a unit of four characters with precision 3 gives 36 + 28 + 24
      // = 88 pixels, while a plain whole number is raised from 36 to 72.
      return <NumberField {...{ label, min, max, step, precision, unit, width }} {...number} onCommit={onCommit} />;
    }
    case 'slider': {
      const { min, max, step, reset, center, precision, unit } = row;
      return <SliderRow hideLabel {...{ label, min, max, step, reset, center }} field={{ precision, unit }} {...edited as Edited<number>} />;
    }
    case 'checkbox':
      // A tick has no steps on the way, so only `onCommit` is connected and a checkbox never
      // previews.
      return <Checkbox label={label} checked={edited.value as boolean} disabled={edited.disabled} onChange={edited.onCommit} />;
    case 'choice': return <List label={label} options={withStored(entriesOf(row.options), edited.value, row.nameOf as NameOf)} {...edited} />;
    case 'radio': return <RadioButtons label={label} options={entriesOf(row.options)} {...edited} />;
    case 'several': return <Checkboxes label={label} options={entriesOf(row.options) as Option<string>[]} {...edited as Edited<string[]>} />;
  }
}

/**
 * Leaving out `control` and `field` lets path rows use this too: the text field edits a string and
 * needn't know where it is stored.
 */
interface TextProps<Values> extends Edited<string> {
  row: Omit<TextRow<Values>, 'control' | 'field'>;
  className?: string;
  /** Of a text with one line. */
  input?: RefObject<HTMLInputElement | null>;
}

function Text<Values>({ row, disabled, className, input, ...value }: TextProps<Values>) {
  // `value` is what remains of the props, callbacks included. So `value.value` is the stored text
  // and `live.shown` the one in the field, which may be ahead of it.
  const live = useLiveValue(value);
  useEnterFirst(live.shown !== value.value, live.commit);
  const { label, placeholder, monospaced, multiline } = row;
  const field = {
    label, placeholder, disabled, hideLabel: true, value: live.shown, spellCheck: false, className: classes(monospaced && 'timecode', className),
    onBlur: live.commit,
    onChange: ({ target }: { target: { value: string } }) => live.move(target.value),
    onKeyDown: (event: { key: string; preventDefault(): void }) => {
      // In a multiline text Enter isn't handled here, so the browser begins a new line. Escape
      // loses its default action only if `drop()` reports that there was a draft to discard.
      if (event.key === 'Enter' && !multiline) live.commit();
      else if (event.key === 'Escape' && live.drop()) event.preventDefault();
    },
  };
  return multiline ? <TextArea {...field} /> : <TextField ref={input} {...field} />;
}

/** Keeps the end of a text in sight while nobody types: of a path, that names the file. */
function useShownEnd(): RefObject<HTMLInputElement | null> {
  const input = useRef<HTMLInputElement>(null);
  const showEnd = () => {
    const field = input.current;
    if (field && field !== document.activeElement) field.scrollLeft = field.scrollWidth;
  };
  // Without a dependency list this runs after each render, so a path that was just chosen is
  // scrolled to its end as well. The focused field is left out, or the text would jump under the
  // cursor.
  useEffect(showEnd);
  useEffect(() => {
    // The `!` relies on the ref being filled before effects run: `Path` always draws a one-line
    // text and gives it this ref. A multiline text would never receive it.
    const field = input.current!;
    // The browser goes back to the beginning first.
    const left = () => requestAnimationFrame(showEnd);
    // Leaving the field need not cause a render, so the effect above can't be counted on to show
    // the end again.
    field.addEventListener('blur', left);
    return () => field.removeEventListener('blur', left);
  }, []);
  return input;
}

function Path<Values>({ row, ...edited }: Edited<string> & { row: PathRow<Values> }) {
  const input = useShownEnd();
  const browse = async () => {
    const { kind, title, filters, proposal } = row.browse;
    const options = { title, filters, defaultPath: edited.value || proposal };
    const chosen = kind === 'save' ? await host.dialog.save(options) : (await host.dialog.open({ ...options, directory: kind === 'folder' }))[0];
    // A cancelled dialog, or an empty list from `open`, ends here, and the field keeps its value.
    if (!chosen) return;
    // `onChosen` hears the path before it is committed, while the record still holds the old one.
    row.browse.onChosen?.(chosen);
    edited.onCommit(chosen);
  };
  // The click handler can't await `browse`, so its rejection is caught there and told under the
  // title of the dialog, also when `onChosen` or `onCommit` throws.
  return (
    <>
      <Text row={row} className="is-path" input={input} {...edited} />
      <Button size="sm" disabled={edited.disabled} onClick={() => void browse().catch((error: unknown) => tellFailure(row.browse.title, error))}>
        {t('Browse…')}
      </Button>
    </>
  );
}

function Time<Values>({ row: { label, rate, format }, ...edited }: Edited<number> & { row: TimecodeRow<Values> }) {
  const settings = useSequence()?.settings;
  // Rate and format fall back separately: first the row's, then the sequence's, and 25 for the
  // rate if there is no sequence. The value counts frames, so the rate decides how it reads: 50
  // frames at 25 are two seconds.
  return <TimecodeField label={label} rate={rate ?? settings?.timebase ?? rational(25)} format={format ?? settings?.displayFormat} {...edited} />;
}

type Entry = Option<unknown>;
type NameOf = ((value: unknown) => string) | undefined;

/**
 * A plain 24 becomes { value: 24, label: '24' }. An object counts as a finished entry only if it
 * has a `label`; a record without one must be wrapped, or it would read "[object Object]".
 */
const entriesOf = (options: Options<unknown>): Entry[] => options.map((option) => (
  typeof option === 'object' && option !== null && 'label' in option ? option as Entry : { value: option, label: String(option) }
));

/** Values are compared by what they hold: a frame rate is a record. */
const keyOf = (value: unknown): string => JSON.stringify(value) ?? '';

/**
 * With 24 and 25 on offer and 30 stored, the list reads 30, 24, 25, so that the select has an
 * entry for the current value. Null and undefined read "—" unless `nameOf` says otherwise.
 */
function withStored(entries: Entry[], value: unknown, nameOf: NameOf = (unnamed) => String(unnamed ?? '—')): Entry[] {
  // The keys are JSON, so two records with equal fields in a different order count as different
  // values.
  return entries.some((entry) => keyOf(entry.value) === keyOf(value)) ? entries : [{ value, label: nameOf(value) }, ...entries];
}

type ChoiceProps = Edited<unknown> & { label: string; options: Entry[] };

/**
 * A select deals in strings, so the picked key "24" is looked up among the options and the number
 * 24 is committed, not its text.
 */
function List({ label, options, value, disabled, onCommit }: ChoiceProps) {
  return (
    <SelectField
      label={label} hideLabel disabled={disabled} value={keyOf(value)} options={options.map((option) => ({ ...option, value: keyOf(option.value) }))}
      onChange={({ target }) => onCommit(options.find((option) => keyOf(option.value) === target.value)?.value)}
    />
  );
}

/**
 * A disabled row disables each of its options; otherwise an option's own flag decides.
 */
function RadioButtons({ label, options, value, disabled, onCommit }: ChoiceProps) {
  return (
    <ChoiceGroup
      label={label} className="form__radios" value={value} onChange={onCommit}
      options={options.map((option) => ({ ...option, disabled: disabled || option.disabled }))}
    >
      {(option) => <><i /><span>{option.label}{option.note && <small>{option.note}</small>}</span></>}
    </ChoiceGroup>
  );
}

/**
 * Each change commits a new array and leaves the stored one alone. From ["a", "b"], unticking "a"
 * gives ["b"], and ticking it again gives ["b", "a"]. Stored values that aren't offered survive
 * both.
 */
function Checkboxes({ label, options, value: ticked, disabled, onCommit }: Edited<string[]> & { label: string; options: Option<string>[] }) {
  return (
    <div role="group" aria-label={label} className="form__several">
      {options.map(({ value, label: name }) => (
        <Checkbox
          key={value} label={name} disabled={disabled} checked={ticked.includes(value)}
          onChange={(isOn) => onCommit(isOn ? [...ticked, value] : ticked.filter((other) => other !== value))}
        />
      ))}
    </div>
  );
}
