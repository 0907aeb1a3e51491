import { useLayoutEffect, useRef, useState } from 'react';
import type { KeyboardEvent, PointerEvent } from 'react';
import { flushSync } from 'react-dom';
import { classes } from './classes';
import { useKeys } from './keys';
import { useLiveValue } from './liveValue';
import type { Live, LiveValueProps } from './liveValue';
import { numberText, typedNumber } from './numbers';
import { useEnterFirst } from './useEnterFirst';

/** How a number is written. */
export interface NumberShape {
  /** Decimals shown at most. */
  precision?: number;
  /** Follows the number; with a leading space where it wants one. */
  unit?: string;
  /** Pixels, with texts of their usual size: it grows with them. */
  width?: number;
  /** Write and read the value in a way of its own, such as a time; null is not readable. */
  format?(value: number): string;
  read?(text: string): number | null;
}

export interface NumberFieldProps extends LiveValueProps<number>, NumberShape {
  label: string;
  min?: number;
  max?: number;
  /** Per pixel of a drag and per arrow key; ten times as much with Shift, a tenth with Alt. */
  step?: number;
  disabled?: boolean;
}

/** How far the pointer moves, in pixels, before a press is a drag. */
const DRAG_START = 3;

/** A number to drag sideways, or to click and type. */
export function NumberField(props: NumberFieldProps) {
  return <NumberInput {...props} live={useLiveValue(props)} />;
}

type NumberInputProps = Omit<NumberFieldProps, keyof LiveValueProps<number>> & { live: Live<number> };

/** The field on a live value that another control may share. */
export function NumberInput({
  label, min = -Infinity, max = Infinity, step = 1, disabled, precision = 2, unit, width = 68, live,
  format = (value) => numberText(value, precision, unit), read = (text) => typedNumber(text, precision, unit, max),
}: NumberInputProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const drag = useRef<{ x: number; value: number; moving: boolean } | null>(null);
  const dropMovement = () => {
    if (!drag.current) return false;
    drag.current = null;
    live.drop();
    return true;
  };
  useKeys('drag', (event) => event.key === 'Escape' && dropMovement());
  const text = typed ?? format(live.shown);
  const field = useRef<HTMLInputElement>(null);
  // A time that runs on while a film plays stays selected, so that what is typed takes its place.
  useLayoutEffect(() => { if (typed === null && document.activeElement === field.current) field.current?.select(); }, [text, typed]);
  const within = (number: number) => Math.min(max, Math.max(min, number));

  const press = (event: PointerEvent<HTMLInputElement>) => {
    if (event.button !== 0 || document.activeElement === event.currentTarget) return;
    drag.current = { x: event.clientX, value: live.shown, moving: false };
    event.currentTarget.setPointerCapture(event.pointerId);
  };
  const move = (event: PointerEvent) => {
    const from = drag.current;
    if (!from) return;
    const pixels = event.clientX - from.x;
    from.moving ||= Math.abs(pixels) >= DRAG_START;
    // In this frame, as in useDrag.
    if (from.moving) flushSync(() => live.move(within(from.value + pixels * step * coarseness(event))));
  };
  const release = (event: PointerEvent<HTMLInputElement>) => {
    const from = drag.current;
    drag.current = null;
    if (!from) return;
    if (from.moving) live.commit();
    else {
      event.currentTarget.focus();
      event.currentTarget.select();
    }
  };

  const typedValue = () => (typed === null ? null : read(typed));
  const enterTyped = () => {
    const number = typedValue();
    setTyped(null);
    if (number !== null) live.commitAt(within(number));
  };
  useEnterFirst(typed !== null, enterTyped);
  const key = (event: KeyboardEvent<HTMLInputElement>) => {
    const upwards = Number(event.key === 'ArrowUp') - Number(event.key === 'ArrowDown');
    if (upwards) {
      setTyped(null);
      live.commitAt(within((typedValue() ?? live.shown) + upwards * step * coarseness(event)));
      event.preventDefault();
    } else if (event.key === 'Enter') enterTyped();
    else if (event.key === 'Escape') setTyped(null);
  };

  return (
    <input
      ref={field} className={classes('mv-number', disabled && 'mv-off')} style={{ width: `calc(${width}rem / 13)` }} inputMode="decimal" spellCheck={false}
      role="spinbutton" aria-label={label} aria-valuenow={live.shown} aria-valuetext={format(live.shown)}
      aria-valuemin={Number.isFinite(min) ? min : undefined} aria-valuemax={Number.isFinite(max) ? max : undefined}
      value={text} data-typing={typed === null ? undefined : ''} disabled={disabled}
      onChange={(event) => setTyped(event.target.value)} onKeyDown={key} onBlur={enterTyped}
      // The press itself would place the cursor; only a click without a drag does.
      onMouseDown={(event) => { if (document.activeElement !== event.currentTarget) event.preventDefault(); }}
      onPointerDown={press} onPointerMove={move} onPointerUp={release} onPointerCancel={dropMovement}
    />
  );
}

function coarseness(event: { shiftKey: boolean; altKey: boolean }): number {
  return event.shiftKey ? 10 : event.altKey ? 0.1 : 1;
}
