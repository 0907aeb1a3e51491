/*
 * Draws rows over a record that the caller owns: values come in, and each change goes out as a
 * complete new record, through `onPreview` while a control moves and through `onChange` once it is
 * committed. What a row becomes depends on which key it has, such as `heading`, `line` or `draw`.
 * Changes build on the `latest` ref instead of the rendered values, so that none is lost between
 * two renders.
 */
import { isValidElement, useLayoutEffect, useRef } from 'react';
import type { ReactNode } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { classes } from '../../../ui';
import { Control } from './Control';
import type { DrawnRow, FormRow, FormRows, LineRow, ValueRow } from './rows';
import './form.css';

export interface FormProps<Values> {
  rows: FormRows<Values>;
  values: Values;
  /** With a new record, once a value was let go or typed. */
  onChange(values: NoInfer<Values>): void;
  /** With every step on the way there, and with null when the stored record counts again. */
  onPreview?(values: NoInfer<Values> | null): void;
}

/** Rows over a record: names in one column, controls in the next. */
export function Form<Values extends object>({ rows, values, onChange, onPreview }: FormProps<Values>) {
  // Two controls can change within one event.
  const latest = useRef(values);
  // After each render the caller's record takes over again from what `keep` had put there.
  useLayoutEffect(() => { latest.current = values; });
  const withChange = (change: Partial<Values>, row?: ValueRow<Values>): Values => {
    const next = { ...latest.current, ...change };
    // `also` sees the record with the change already in it, and its answer is spread last, so it
    // can even correct the edited field.
    return { ...next, ...row?.also?.(next) };
  };
  const keep = (next: Values) => {
    // Set before the next render: a second control that commits until then builds on this record,
    // where starting from `values` would undo the first change.
    latest.current = next;
    onChange(next);
  };

  const drawControl = (row: ValueRow<Values>): ReactNode => {
    // The loop over the rows asks only whole rows, so a control inside a line has its own `shown`
    // checked here.
    if (row.shown && !row.shown(values)) return null;
    const changeTo = (value: unknown) => withChange({ [row.field]: value } as Partial<Values>, row);
    // Either a flag or a reason: a text replaces the hint as tooltip, and an empty one leaves the
    // control on.
    const off = row.disabled?.(values);
    return (
      <div
        key={row.field + row.label} className={`form__control is-${row.control}`} data-begin={row.begins}
        data-tip={off && typeof off === 'string' ? off : row.hint}
      >
        <Control
          row={row} disabled={Boolean(off)} value={values[row.field]}
          onPreview={(value) => onPreview?.(value === null ? null : changeTo(value))} onCommit={(value) => keep(changeTo(value))}
        />
        {row.idle && <IdleBadge reason={row.idle} />}
      </div>
    );
  };

  // Drawn rows commit directly, without previews and without an `also`.
  const draw = (row: DrawnRow<Values>): ReactNode => <Drawn key={row.label} row={row} values={values} onChange={(change) => keep(withChange(change))} />;

  const drawPart = (part: LineRow<Values>['line'][number]): ReactNode => {
    // Texts must be sorted out first, because `in` throws on a string.
    if (typeof part === 'string' || isValidElement(part)) return part;
    return 'draw' in part ? draw(part) : drawControl(part as ValueRow<Values>);
  };

  const drawRow = (row: FormRow<Values>): ReactNode => {
    if ('heading' in row) return <h3 className="mv-label">{row.heading}</h3>;
    if ('note' in row) return <p className="form__note">{typeof row.note === 'string' ? row.note : row.note(values)}</p>;
    // A checkbox shows its label itself, so the name column stays empty for it.
    const isNamed = !('control' in row) || (row.control !== 'checkbox' && !row.hideLabel);
    return (
      <>
        {isNamed && row.label && <span className={classes('form__name', 'control' in row && row.disabled?.(values) && 'is-off')}>{row.label}</span>}
        <div className="form__controls">
          {'control' in row && drawControl(row)}
          {'line' in row && row.line.map(drawPart)}
          {'draw' in row && draw(row)}
        </div>
      </>
    );
  };

  return (
    <div className="form">
      {rows.map((row, index) => {
        if (row === null) return <hr key={index} />;
        // A hidden row still uses up its index, so the rows after it keep their keys, and with
        // them their drafts and focus.
        return (!row.shown || row.shown(values)) && <div key={index} className="form__row">{drawRow(row)}</div>;
      })}
    </div>
  );
}

/** Marks what the program keeps but doesn't follow. */
export const IdleBadge = ({ reason }: { reason: string }) => (
  <span className="mv-kbd" data-tip={reason}>{t('n/a')}<span className="mv-sr"> {reason}</span></span>
);

/**
 * Being a component of its own, it keeps any hooks called in `draw` apart from those of the form,
 * whose hook order would otherwise change as rows come and go.
 */
function Drawn<Values>({ row, values, onChange }: { row: DrawnRow<Values>; values: Values; onChange: (change: Partial<Values>) => void }) {
  return row.draw(values, onChange);
}
