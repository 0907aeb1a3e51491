/*
 * Draws on/off settings as a switch or as a box with a tick, neither with state of its own: the
 * caller passes `checked`, is told the wanted value through `onChange`, and must draw again with
 * it for the change to show. The switch gets that value by negating `checked`, the box by reading
 * its input.
 */
import { classes } from './classes';
import { Icon } from './Icon';

export interface ToggleProps {
  checked: boolean;
  onChange(checked: boolean): void;
  label: string;
  disabled?: boolean;
}

/** A switch. */
export function Toggle({ checked, onChange, label, disabled }: ToggleProps) {
  return (
    <button
      type="button" role="switch" aria-checked={checked} aria-label={label} disabled={disabled}
      className={classes('mv-toggle', checked && 'is-on')} onClick={() => onChange(!checked)}
    >
      <span className="mv-toggle__knob" />
    </button>
  );
}

/** A switch at the end of its row; a press on the words switches too. */
export function ToggleRow(props: ToggleProps) {
  // The label element wraps the button, so the browser turns a press on the words into a click on
  // it.
  return (
    <label className="mv-row">
      <span className={classes('mv-row__name', props.disabled && 'is-off')}>{props.label}</span>
      <Toggle {...props} />
    </label>
  );
}

export interface CheckboxProps extends ToggleProps {
  /** Keeps the label for screen readers only. */
  hideLabel?: boolean;
}

export function Checkbox({ checked, onChange, label, disabled, hideLabel }: CheckboxProps) {
  return (
    <label className={classes('mv-check', disabled && 'mv-off')}>
      <input
        type="checkbox" checked={checked} disabled={disabled} onChange={(event) => onChange(event.target.checked)}
      />
      <Icon name="check" size={12} />
      <span className={hideLabel ? 'mv-sr' : undefined}>{label}</span>
    </label>
  );
}
