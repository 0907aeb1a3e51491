import { useId } from 'react';
import type { ComponentProps, CSSProperties, KeyboardEvent, ReactNode } from 'react';
import { classes } from './classes';
import { walkTo } from './focus';
import { Icon } from './Icon';
import type { IconName } from './iconNames';
import './typingSteps';

interface Labelled {
  label: string;
  /** Keeps the label for screen readers only. */
  hideLabel?: boolean;
  hint?: string;
  /** Takes the hint's place and marks the field as wrong. */
  error?: string;
}

interface FrameProps extends Labelled {
  /** Id of the control that the label names. */
  id: string;
  className?: string;
  children: ReactNode;
}

function Frame({ id, label, hideLabel, hint, error, className, children }: FrameProps) {
  const line = error || hint;
  return (
    <div className={classes('mv-field', error && 'has-error', className)}>
      <label className={hideLabel ? 'mv-sr' : 'mv-field__label'} htmlFor={id}>{label}</label>
      {children}
      {line && <p id={`${id}-h`} className="mv-field__hint">{line}</p>}
    </div>
  );
}

/** The frame's part of a field's properties, and what ties its control to it. */
function useFrame({ id, ...labelled }: Labelled & { id?: string }) {
  const own = useId();
  const frame = { id: id ?? own, ...labelled };
  const { hint, error } = labelled;
  const tie = { id: frame.id, 'aria-invalid': error ? true : undefined, 'aria-describedby': error || hint ? `${frame.id}-h` : undefined };
  return [frame, tie] as const;
}

export interface TextFieldProps extends ComponentProps<'input'>, Labelled {
  /** Icon before the text. */
  leading?: IconName;
}

export function TextField({ label, hint, error, hideLabel, leading, id, className, ...input }: TextFieldProps) {
  const [frame, tie] = useFrame({ id, label, hint, error, hideLabel });
  return (
    <Frame {...frame} className={className}>
      <div className={classes('mv-field__box', input.disabled && 'mv-off')}>
        {leading && <Icon name={leading} />}
        <input {...tie} {...input} />
      </div>
    </Frame>
  );
}

/** Leads from a search to the list beside it. */
function walkToFound(event: KeyboardEvent<HTMLInputElement>): void {
  const found = event.currentTarget.closest('section, [role="dialog"]')?.querySelector<HTMLElement>('[role="grid"], [role="listbox"]');
  if (event.key !== 'ArrowDown' || !found) return;
  walkTo(found);
  event.preventDefault();
}

export function SearchField({ className, ...field }: TextFieldProps) {
  return <TextField type="search" leading="search" hideLabel className={classes('mv-search', className)} onKeyDown={walkToFound} {...field} />;
}

export interface TextAreaProps extends ComponentProps<'textarea'>, Labelled {}

export function TextArea({ label, hint, error, hideLabel, id, className, ...input }: TextAreaProps) {
  const [frame, tie] = useFrame({ id, label, hint, error, hideLabel });
  return (
    <Frame {...frame} className={className}>
      <div className={classes('mv-field__box', input.disabled && 'mv-off')}>
        <textarea rows={3} {...tie} {...input} />
      </div>
    </Frame>
  );
}

export interface SelectOption {
  value: string;
  label: string;
  disabled?: boolean;
  /** Heading that the option stands under. */
  group?: string;
  /** For a choice that shows itself, such as a font's name in its own letters. */
  style?: CSSProperties;
}

export interface SelectFieldProps extends Omit<ComponentProps<'select'>, 'size' | 'children'>, Labelled {
  options: readonly SelectOption[];
  /** Without a surface, for bars of quiet controls. */
  quiet?: boolean;
  size?: 'md' | 'sm';
}

export function SelectField({
  label, hint, error, hideLabel, options, quiet, size, id, className, ...select
}: SelectFieldProps) {
  const [frame, tie] = useFrame({ id, label, hint, error, hideLabel });
  const look = classes(
    'mv-select', quiet && 'mv-select--quiet', size === 'sm' && 'mv-select--sm', select.disabled && 'mv-off',
  );
  const chosen = options.find(({ value }) => value === String(select.value));
  return (
    <Frame {...frame} className={className}>
      <div className={look}>
        <select {...tie} {...select}>
          {/* The browser's own words for the choice would be cut off without an ellipsis. */}
          {chosen && <button type="button" tabIndex={-1} aria-hidden><span className="mv-cut" style={chosen.style}>{chosen.label}</span></button>}
          {grouped(options)}
        </select>
        <Icon name="chevron-down" size={16} />
      </div>
    </Frame>
  );
}

/** Options without a group first, then each group where its name first appears. */
function grouped(options: readonly SelectOption[]) {
  const list = (name?: string) => options.filter((option) => option.group === name).map((option) => (
    <option key={option.value} value={option.value} disabled={option.disabled} style={option.style}>{option.label}</option>
  ));
  const groups = new Set(options.flatMap((option) => option.group ?? []));
  return <>{list()}{[...groups].map((name) => <optgroup key={name} label={name}>{list(name)}</optgroup>)}</>;
}
