import { useId, useLayoutEffect, useRef } from 'react';
import type { CSSProperties, MouseEvent, ReactNode } from 'react';
import { classes } from './classes';
import { tabbable } from './focus';
import { keepFocus, useKeys } from './keys';
import { Layer } from './Layer';

export interface DialogProps {
  open: boolean;
  title: string;
  /** Asked for by Escape and by a press beside the box; the caller decides whether the dialog closes. */
  onClose(): void;
  children?: ReactNode;
  /**
   * The buttons at the end: Cancel as ghost, then the one filled button. The first control gets the focus, or the one with
   * `data-safe` where a hasty Enter would lose something.
   */
  actions?: ReactNode;
  /** "danger" when something is lost. */
  tone?: 'default' | 'danger';
  /** Pixels; the window's size less 48 is the most. */
  width?: number;
}

/** A modal dialog: it holds the focus and the keys, and gives the focus back when it closes. */
export function Dialog({ open, ...dialog }: DialogProps) {
  return open && <Layer><Modal {...dialog} /></Layer>;
}

function Modal({ title, onClose, children, actions, tone = 'default', width = 520 }: Omit<DialogProps, 'open'>) {
  const id = useId();
  const box = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    if (!box.current) return undefined;
    const giveBack = keepFocus();
    const controls = tabbable(box.current).filter((control) => !control.matches('select, textarea'));
    const first = controls.find(({ dataset }) => 'safe' in dataset) ?? controls[0];
    (first ?? box.current).focus({ preventScroll: true });
    const letGo = holdFocus(box.current);
    return () => {
      letGo();
      giveBack();
    };
  }, []);

  useKeys('dialog', (event) => {
    if (event.key === 'Escape') {
      onClose();
      return true;
    }
    return event.key === 'Tab' && box.current !== null && turnAtTheEnds(box.current, event.shiftKey);
  });

  const pressBeside = (event: MouseEvent) => {
    if (event.target !== event.currentTarget) return;
    // Else the press would take the focus away again that closing gives back.
    event.preventDefault();
    onClose();
  };

  const danger = tone === 'danger';
  return (
    <div className="mv-scrim" onMouseDown={pressBeside}>
      <div
        ref={box} className={classes('mv-dialog', danger && 'mv-dialog--danger')} tabIndex={-1}
        style={{ '--width': `${width}px` } as CSSProperties}
        role={danger ? 'alertdialog' : 'dialog'} aria-modal aria-labelledby={id}
        aria-describedby={danger ? `${id}-body` : undefined}
      >
        <h2 id={id} className="mv-dialog__title">{title}</h2>
        <div id={`${id}-body`} className="mv-dialog__body">{children}</div>
        {actions && <div className="mv-dialog__actions">{actions}</div>}
      </div>
    </div>
  );
}

/**
 * Takes the focus back from what lies under the box: a list gives itself the focus again after it has opened a dialog.
 * Answers the end of it.
 */
function holdFocus(box: HTMLElement): () => void {
  let last = box.contains(document.activeElement) ? document.activeElement : null;
  const listening = new AbortController();
  document.addEventListener('focusin', ({ target }) => {
    if (!(target instanceof Element)) return;
    if (box.contains(target)) last = target;
    // What floats above the dialog follows it in the page.
    else if (box.compareDocumentPosition(target) & Node.DOCUMENT_POSITION_PRECEDING) {
      const holder = last instanceof HTMLElement && last.isConnected && !last.matches(':disabled') ? last : box;
      holder.focus({ preventScroll: true });
    }
  }, { signal: listening.signal });
  return () => listening.abort();
}

/** Keeps Tab inside the box; answers whether it moved the focus itself. */
function turnAtTheEnds(box: Element, backwards: boolean): boolean {
  const controls = tabbable(box);
  const [first, last] = [controls[0], controls.at(-1)];
  if (!first || !last) return false;
  const at = document.activeElement;
  // A control that was just disabled or removed has left the focus outside.
  const outside = !box.contains(at);
  if (backwards && (outside || at === first || at === box)) last.focus();
  else if (!backwards && (outside || at === last)) first.focus();
  else return false;
  return true;
}
