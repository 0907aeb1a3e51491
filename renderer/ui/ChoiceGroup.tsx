import { Fragment } from 'react';
import type { KeyboardEvent, ReactNode } from 'react';
import { arrowTarget, tabStop } from './choices';
import type { Choice } from './choices';
import { classes } from './classes';

export interface ChoiceGroupProps<Value, Option extends Choice<Value>> {
  /** Name of the group for screen readers. */
  label: string;
  options: readonly Option[];
  value: Value;
  onChange(value: Value): void;
  /** Enter or a double-click on an option: the choice and the next step at once. */
  onConfirm?(value: Value): void;
  /** Name of an option for screen readers, when what is drawn has no words. */
  nameOf?(option: Option): string;
  /** Lays the options out; a grid of the screen's own. */
  className?: string;
  /** What stands in an option. */
  children(option: Option, chosen: boolean): ReactNode;
}

/** A radio group of pictures, cards or swatches: anything that a segment's few words can't say. */
export function ChoiceGroup<Value, Option extends Choice<Value>>({
  label, options, value, onChange, onConfirm, nameOf, className, children,
}: ChoiceGroupProps<Value, Option>) {
  const reached = tabStop(options, value);
  const press = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Enter' && onConfirm && reached) {
      event.preventDefault();
      onConfirm(reached.value);
      return;
    }
    const target = arrowTarget(event, options, value, true);
    const option = options[target];
    if (!option) return;
    event.preventDefault();
    onChange(option.value);
    event.currentTarget.querySelectorAll<HTMLElement>(':scope > [role="radio"]')[target]?.focus();
  };
  return (
    <div className={classes('mv-choices', className)} role="radiogroup" aria-label={label} onKeyDown={press}>
      {options.map((option, index) => (
        <Fragment key={String(option.value)}>
          {option.group !== undefined && option.group !== options[index - 1]?.group && <h3 className="mv-label">{option.group}</h3>}
          <button
            type="button" role="radio" aria-checked={option.value === value}
            aria-label={nameOf?.(option)} tabIndex={option === reached ? 0 : -1} disabled={option.disabled}
            onClick={() => onChange(option.value)} onDoubleClick={() => onConfirm?.(option.value)}
          >
            {children(option, option.value === value)}
          </button>
        </Fragment>
      ))}
    </div>
  );
}
