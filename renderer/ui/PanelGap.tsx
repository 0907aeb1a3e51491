import { useLayoutEffect, useRef } from 'react';
import type { KeyboardEvent, PointerEvent } from 'react';
import { runsLeftwards, sideStep } from './direction';
import { useDrag } from './useDrag';

export interface PanelGapProps {
  /** Name for screen readers, such as "Width of the library". */
  label: string;
  /** "row" stands between panels side by side, "column" between one above the other. */
  direction: 'row' | 'column';
  /** Size of the panel that the gap resizes, in any unit. */
  value: number;
  min: number;
  max: number;
  /**
   * How much the size changes per pixel towards the end of the line or the bottom; negative for a panel after the gap. A
   * function works it out from the gap's surroundings.
   */
  perPixel?: number | ((gap: HTMLElement) => number);
  onResize(value: number): void;
  /** What a double-click restores. */
  reset?: number;
}

/** Pixels per press of an arrow key. */
const KEY_STEP = 16;

/** The gap between two panels, which is also the grip that resizes them. */
export function PanelGap({ label, direction, value, min, max, perPixel = 1, onResize, reset }: PanelGapProps) {
  const follow = useDrag();
  const latest = useRef(value);
  useLayoutEffect(() => { latest.current = value; });
  const resize = (size: number) => onResize(Math.min(max, Math.max(min, size)));
  const within = (gap: HTMLElement, x: number, y: number) => {
    const { left, top } = gap.getBoundingClientRect();
    return direction === 'row' ? (x - left) * forwards(gap) : y - top;
  };
  const scale = (gap: HTMLElement) => (typeof perPixel === 'function' ? perPixel(gap) : perPixel);

  const press = (event: PointerEvent<HTMLElement>) => {
    // Else the page would drag what lies at this place once the gap has left it, such as a clip.
    event.preventDefault();
    const gap = event.currentTarget;
    gap.focus({ preventScroll: true, focusVisible: false });
    const at = within(gap, event.clientX, event.clientY);
    follow(event, {
      // By how far the hand has left it: a panel may be drawn larger than `value`, as it has to hold its buttons.
      onMove: ({ x, y }) => resize(latest.current + (within(gap, x, y) - at) * scale(gap)),
      onEnd: (movement) => { if (!movement) resize(value); },
      isLook: true,
    });
  };
  const key = (event: KeyboardEvent<HTMLElement>) => {
    const step = direction === 'row'
      ? sideStep(event.key, event.currentTarget)
      : Number(event.key === 'ArrowDown') - Number(event.key === 'ArrowUp');
    if (!step) return;
    event.preventDefault();
    resize(value + step * KEY_STEP * scale(event.currentTarget));
  };
  return (
    <div
      className={`mv-gap mv-gap--${direction}`} tabIndex={0} role="separator" aria-label={label}
      aria-orientation={direction === 'row' ? 'vertical' : 'horizontal'}
      aria-valuenow={Math.round(share(value, min, max) * 100)} aria-valuemin={0} aria-valuemax={100}
      onPointerDown={press} onKeyDown={key}
      onDoubleClick={() => { if (reset !== undefined) resize(reset); }}
    />
  );
}

const forwards = (element: Element) => (runsLeftwards(element) ? -1 : 1);
const share = (value: number, min: number, max: number) => (max > min ? (value - min) / (max - min) : 0);
