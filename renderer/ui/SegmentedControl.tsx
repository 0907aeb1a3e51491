import type { KeyboardEvent } from 'react';
import { arrowTarget, tabStop } from './choices';
import type { Choice } from './choices';

export interface SegmentOption<Value> extends Choice<Value> {
  label: string;
}

export interface SegmentedControlProps<Value> {
  options: readonly SegmentOption<Value>[];
  value: Value;
  /** Also called for the option that is chosen already. */
  onChange(value: Value): void;
  /** Name of the group for screen readers. */
  label: string;
}

/** Choices that need several rows share them evenly: none is left alone in the last one. */
function shareRows(choices: HTMLElement | null): (() => void) | undefined {
  if (!choices) return undefined;
  const look = () => {
    delete choices.dataset.rows;
    const tops = [...choices.children].map((choice) => (choice as HTMLElement).offsetTop);
    const rows = new Set(tops).size;
    if (rows === 1) return;
    choices.dataset.rows = String(rows);
    choices.style.setProperty('--columns', String(Math.ceil(tops.length / rows)));
  };
  // Before the page is drawn, but not at once: all that changed with the choices would be laid out twice.
  let next = requestAnimationFrame(look);
  // Nor here: the row's own height may change what is watched.
  const watcher = new ResizeObserver(() => {
    cancelAnimationFrame(next);
    next = requestAnimationFrame(look);
  });
  watcher.observe(choices);
  document.fonts.addEventListener('loadingdone', look);
  return () => {
    cancelAnimationFrame(next);
    watcher.disconnect();
    document.fonts.removeEventListener('loadingdone', look);
  };
}

/** A row of choices, one of them on. */
export function SegmentedControl<Value>({ options, value, onChange, label }: SegmentedControlProps<Value>) {
  const reached = tabStop(options, value);
  const move = (event: KeyboardEvent<HTMLElement>) => {
    const target = arrowTarget(event, options, value);
    const option = options[target];
    if (!option) return;
    event.preventDefault();
    onChange(option.value);
    event.currentTarget.querySelectorAll('button')[target]?.focus();
  };
  return (
    <div ref={shareRows} className="mv-seg" role="radiogroup" aria-label={label} onKeyDown={move}>
      {options.map((option) => (
        <button
          key={String(option.value)} type="button" role="radio" aria-checked={option.value === value}
          tabIndex={option === reached ? 0 : -1} disabled={option.disabled} onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
