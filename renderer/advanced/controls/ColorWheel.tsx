import type { CSSProperties, KeyboardEvent, PointerEvent } from 'react';
import type { LiveValueProps, Movement } from '../../ui';
import { useDrag, useLiveValue } from '../../ui';
import { arrowStep } from './arrowStep';
import './picking.css';

/** What a grade adds to red, green and blue. */
export type ColorShift = readonly [red: number, green: number, blue: number];

export interface ColorWheelProps extends LiveValueProps<ColorShift> {
  label: string;
  /** Pixels across. */
  size?: number;
}

const NEUTRAL: ColorShift = [0, 0, 0];
const SIN_60 = Math.sqrt(3) / 2;

/** The shift towards a place on the disc, whose centre is 0 and whose rim is half a unit away. `y` counts downwards. */
function shiftAt(x: number, y: number): ColorShift {
  const inside = Math.min(1, 0.5 / Math.hypot(x, y));
  const [dx, dy] = [x * inside, y * inside];
  return [dx, -dx / 2 + SIN_60 * dy, -dx / 2 - SIN_60 * dy];
}

/** Where a shift lies on the disc. What it adds to all three alike doesn't show. */
export const placeOf = ([red, green, blue]: ColorShift) => ({ x: (2 * red - green - blue) / 3, y: (green - blue) / (2 * SIN_60) });

/** A disc of colours: towards one of them, and how strongly. A double-click or Delete goes back to the middle. */
export function ColorWheel({ label, size = 108, ...value }: ColorWheelProps) {
  const live = useLiveValue(value);
  const follow = useDrag();
  const { x, y } = placeOf(live.shown);

  const press = (event: PointerEvent<HTMLElement>) => {
    const disc = event.currentTarget.getBoundingClientRect();
    const to = (at: Pick<Movement, 'x' | 'y'>) => live.move(shiftAt((at.x - disc.x) / disc.width - 0.5, (at.y - disc.y) / disc.height - 0.5));
    if (event.button === 0) to({ x: event.clientX, y: event.clientY });
    follow(event, { onMove: to, onEnd: (last) => (last ? live.commit() : live.drop()) });
  };
  const key = (event: KeyboardEvent) => {
    const step = arrowStep(event);
    if (step) live.commitAt(shiftAt(x + step.dx, y + step.dy));
    else if (event.key === 'Delete') live.commitAt(NEUTRAL);
    else return;
    event.preventDefault();
  };

  const strength = Math.round(Math.min(1, 2 * Math.hypot(x, y)) * 100);
  const hue = Math.round((Math.atan2(y, x) / (2 * Math.PI) + 1) * 360) % 360;
  return (
    <div className="color-wheel" style={{ '--size': `${size}px`, '--x': x, '--y': y } as CSSProperties}>
      <div
        role="slider" tabIndex={0} aria-label={label} aria-valuemin={0} aria-valuemax={100} aria-valuenow={strength}
        aria-valuetext={`${hue}°, ${strength}%`} aria-keyshortcuts="Delete" onPointerDown={press} onDoubleClick={() => live.commitAt(NEUTRAL)} onKeyDown={key}
      >
        <i />
      </div>
      <span>{label}</span>
    </div>
  );
}
