import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { CSSProperties } from 'react';
import { ChoiceGroup } from './ChoiceGroup';
import { classes } from './classes';
import { useLiveValue } from './liveValue';
import type { LiveValueProps } from './liveValue';
import { useEnterFirst } from './useEnterFirst';

export interface ColorPickerProps extends LiveValueProps<string> {
  /** "#rrggbb" */
  value: string;
  label: string;
  disabled?: boolean;
}

/** The colour itself as a button that opens the system's colour picker. */
export function ColorPicker({ label, disabled, ...value }: ColorPickerProps) {
  const live = useLiveValue(value);
  const input = useRef<HTMLInputElement>(null);
  // React calls every step of a colour picker a change; the platform's own change event comes once, at the end.
  const settle = useEffectEvent(() => live.commit());
  useEffect(() => {
    const element = input.current;
    const done = () => settle();
    element?.addEventListener('change', done);
    return () => element?.removeEventListener('change', done);
  }, []);
  return (
    <input
      ref={input} type="color" className={classes('mv-color', disabled && 'mv-off')} disabled={disabled} aria-label={label} data-tip={label} value={live.shown}
      onChange={({ target }) => {
        // A picker that is left by Escape goes back to where it began, and no change ends it.
        if (target.value === value.value.toLowerCase()) live.drop();
        else live.move(target.value);
      }}
    />
  );
}

/** The colour and its code, which can be typed or pasted. */
export function ColorField({ label, disabled, ...value }: ColorPickerProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const enterTyped = () => {
    const color = typed === null ? null : colorCode(typed);
    setTyped(null);
    if (color) value.onCommit(color);
  };
  useEnterFirst(typed !== null, enterTyped);
  return (
    <div className="mv-color-field">
      <ColorPicker label={label} disabled={disabled} {...value} />
      <input
        className={classes('mv-number', disabled && 'mv-off')} disabled={disabled} aria-label={label} spellCheck={false} value={typed ?? value.value}
        onChange={(event) => setTyped(event.target.value)} onBlur={enterTyped}
        onKeyDown={(event) => { if (event.key === 'Enter') enterTyped(); else if (event.key === 'Escape') setTyped(null); }}
      />
    </div>
  );
}

export interface SwatchesProps extends ColorPickerProps {
  /** "#rrggbb" each; their codes are their names. */
  colors: readonly string[];
  /** Name of the picker at the end for every other colour. */
  otherLabel: string;
}

/** A few colours to choose from, and a picker for the rest. */
export function Swatches({ label, colors, otherLabel, ...value }: SwatchesProps) {
  const options = colors.map((color) => ({ value: color.toUpperCase() }));
  return (
    <div className="mv-swatches">
      <ChoiceGroup
        label={label} options={options} value={value.value.toUpperCase()} onChange={value.onCommit} nameOf={({ value: color }) => color}
      >
        {({ value: color }) => <i style={{ '--color': color } as CSSProperties} />}
      </ChoiceGroup>
      <ColorPicker label={otherLabel} {...value} />
    </div>
  );
}

/** The colour code in a typed text, as "#rrggbb", or null. */
function colorCode(text: string): string | null {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(text.trim())?.[1];
  if (!digits) return null;
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`.toLowerCase();
}
