import type { ReactNode } from 'react';
import { Layer } from './Layer';

export interface CalloutProps {
  /** Name for screen readers. */
  label: string;
  /** Top left corner in window pixels. */
  x: number;
  y: number;
  children: ReactNode;
}

/** A small card that points something out while everything around it goes on working. */
export function Callout({ label, x, y, children }: CalloutProps) {
  return (
    <Layer>
      <div className="mv-callout" role="dialog" aria-label={label} style={{ left: x, top: y }}>{children}</div>
    </Layer>
  );
}
