import { useEffect, useState } from 'react';
import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { classes } from './classes';
import { Icon } from './Icon';

export interface ToastProps {
  kind?: 'info' | 'success' | 'warning' | 'error';
  /** Further, quieter lines. */
  detail?: string;
  /** A way on, such as a button. */
  action?: ReactNode;
  /** One sentence; for an error, what to do next. */
  children: ReactNode;
}

let corner: HTMLElement | undefined;

/** The place that all toasts of the window share, so that they stack wherever they are drawn from. */
function toastCorner(): HTMLElement {
  if (!corner) {
    corner = document.createElement('div');
    corner.className = 'mv-toasts';
  }
  if (!corner.isConnected) document.body.append(corner);
  return corner;
}

/** A notice near the bottom right corner, for as long as it is drawn. */
export function Toast({ kind = 'info', detail, action, children }: ToastProps) {
  // Screen readers announce what changes inside a live region, so the region comes first and its text after it.
  const [spoken, setSpoken] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setSpoken(true));
    return () => clearTimeout(timer);
  }, []);
  return createPortal(
    <div role={kind === 'error' ? 'alert' : 'status'}>
      {spoken && (
        <div className={classes('mv-toast', `mv-toast--${kind}`)}>
          <Icon name={kind} />
          <div className="mv-toast__text">{children}{detail && <small>{detail}</small>}</div>
          {action}
        </div>
      )}
    </div>,
    toastCorner(),
  );
}
