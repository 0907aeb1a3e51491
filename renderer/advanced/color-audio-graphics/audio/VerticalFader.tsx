/*
 * Draws a range input and a number field over one value from `useHeld`. A press holds it,
 * movements then go through `hold`, and the release calls `letGo`; a change without a press, as by
 * arrow keys, goes straight to `set`.
 */
import { useRef } from 'react';
import type { KeyboardEvent } from 'react';
import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import { classes, NumberField } from '../../../ui';
import { FADER_MAX, FADER_MIN } from '../../core/state/sound';
import type { HeldValueProps } from './useHeld';
import { useHeld } from './useHeld';

export interface VerticalFaderProps extends HeldValueProps {
  label: string;
  disabled?: boolean;
}

/** A level in dB: the fader, and its number below. A double-click sets 0 dB. */
export function VerticalFader({ label, disabled, ...held }: VerticalFaderProps) {
  const { shown, isHeld, hold, letGo, drop, set } = useHeld(held);
  /** Escape drops the movement, though the hand still holds the cap. */
  const dropped = useRef(false);
  const escape = (event: KeyboardEvent) => {
    // Without a held fader Escape is left to whoever else listens for it.
    if (event.key !== 'Escape' || !isHeld()) return;
    dropped.current = true;
    drop();
    event.preventDefault();
  };
  const move = (next: number) => {
    // After Escape the pointer is still down and the input goes on sending changes. They are
    // ignored until the release clears `dropped`; without the flag, the next movement would set
    // the level that was just given up.
    if (isHeld()) hold(next);
    else if (!dropped.current) set(next);
  };
  return (
    <>
      <div className={classes('fader', disabled && 'mv-off')}>
        <input
          type="range" aria-label={label} aria-orientation="vertical" aria-valuetext={t('{value} dB', { value: fixed(shown, 1).replace('-', '−') })}
          min={FADER_MIN} max={FADER_MAX} step={0.1} value={shown} disabled={disabled}
          onPointerDown={(event) => { if (event.button === 0) hold(); }}
          onPointerUp={() => { dropped.current = false; letGo(); }} onPointerCancel={drop} onBlur={letGo}
          onKeyDown={escape} onChange={(event) => move(event.target.valueAsNumber)} onDoubleClick={() => set(0)}
        />
      </div>
      <NumberField
        label={t('{label} dB', { label })} min={FADER_MIN} max={FADER_MAX} step={0.1} precision={1} width={56} value={shown} disabled={disabled}
        onPreview={(next) => (next === null ? drop() : hold(next))} onCommit={set}
      />
    </>
  );
}
