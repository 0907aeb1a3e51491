import { useRef } from 'react';
import type { CSSProperties } from 'react';
import { classes } from './classes';
import { useKeys } from './keys';
import { useLiveValue } from './liveValue';
import type { Live, LiveValueProps } from './liveValue';
import { NumberInput } from './NumberField';
import type { NumberFieldProps, NumberShape } from './NumberField';

export interface SliderProps extends LiveValueProps<number> {
  label: string;
  min: number;
  max: number;
  step?: number;
  /** What a double-click restores; without it a double-click does nothing. */
  reset?: number;
  /** Fills from zero, for values that go both ways. */
  center?: boolean;
  /** Writes the value; without it the rounded number, with a sign when the slider is centred. */
  format?(value: number): string;
  disabled?: boolean;
}

const COMMIT_KEYS = new Set([
  'ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'PageUp', 'PageDown', 'Home', 'End',
]);

/** A slider alone; its name is for screen readers. */
export function Slider(props: SliderProps) {
  return <Track {...props} live={useLiveValue(props)} />;
}

function Track({ label, min, max, step = 1, reset, center, disabled, live, ...rest }: SliderProps & { live: Live<number> }) {
  /** Escape drops the movement, though the hand still holds the thumb. */
  const dropped = useRef(false);
  const place = (value: number) => (max > min ? Math.min(100, Math.max(0, ((value - min) / (max - min)) * 100)) : 0);
  const [at, zero] = [place(live.shown), center ? place(0) : 0];
  const fill = { '--at': `${at}%`, '--from': `${Math.min(at, zero)}%`, '--to': `${Math.max(at, zero)}%`, '--zero': `${zero}%` };
  useKeys('drag', ({ key }) => {
    const drops = key === 'Escape' && live.drop();
    dropped.current ||= drops;
    return drops;
  });
  const letGo = () => {
    dropped.current = false;
    live.commit();
  };
  return (
    <div className={classes('mv-slider', center && 'is-centred', disabled && 'mv-off')} style={fill as CSSProperties}>
      <i />
      <input
        type="range" aria-label={label} aria-valuetext={written({ center, ...rest }, live.shown)}
        min={min} max={max} step={step} value={live.shown} disabled={disabled}
        onChange={({ target, nativeEvent }) => {
          // React also answers the "change" after the hand has let go, where the value lies between two steps.
          if (!dropped.current && nativeEvent.type === 'input') live.move(target.valueAsNumber);
        }}
        onPointerUp={letGo}
        onKeyUp={(event) => { if (COMMIT_KEYS.has(event.key)) letGo(); }}
        onBlur={letGo}
        onDoubleClick={() => { if (reset !== undefined) live.commitAt(reset); }}
      />
    </div>
  );
}

export interface SliderRowProps extends SliderProps {
  /**
   * Makes the number at the row's end a field that takes typed numbers, as in the advanced editor. With bounds of its own it
   * takes more than the slider reaches.
   */
  field?: NumberShape & Pick<NumberFieldProps, 'min' | 'max'>;
  /** For a row whose name stands elsewhere. */
  hideLabel?: boolean;
}

/** One value of a panel: its name, the slider and the number. */
export function SliderRow({ field, hideLabel, ...props }: SliderRowProps) {
  const live = useLiveValue(props);
  const { label, min, max, step, disabled } = props;
  return (
    <div className={classes('mv-slider-row', hideLabel && 'is-nameless')}>
      {!hideLabel && <span className={classes('mv-row__name', disabled && 'is-off')}>{label}</span>}
      <Track {...props} live={live} />
      {field
        ? <NumberInput {...{ label, min, max, step, disabled, live, ...field }} />
        : <output className={classes(disabled && 'is-off')}>{written(props, live.shown)}</output>}
    </div>
  );
}

function written({ format, center }: Pick<SliderProps, 'format' | 'center'>, value: number): string {
  if (format) return format(value);
  const whole = Math.round(value);
  // A true minus is as wide as the plus, and screen readers say it.
  return `${center && whole > 0 ? '+' : ''}${whole}`.replace('-', '−');
}
