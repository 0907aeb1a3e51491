import { useEffectEvent, useId, useLayoutEffect, useRef } from 'react';
import type { CSSProperties, MouseEvent, ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { classes } from './classes';
import { isTextEntry } from './controlKeys';
import { keepFocus, tabbable } from './focus';
import { isFirstPress } from './isFirstPress';
import { useKeys } from './keys';
import { Layer } from './Layer';

export interface DialogProps {
  open: boolean;
  title: string;
  /** Asked for by Escape and by a press beside the box; the caller decides whether the dialog closes. */
  onClose(): void;
  /** What Enter does wherever the focus is, but in a text of several lines. Without it Enter is the focused control's. */
  onConfirm?(): void;
  /** False: a press beside the box asks nothing, since it would lose what was put together in it. */
  closesBeside?: boolean;
  children?: ReactNode;
  /**
   * The buttons at the end: Cancel as ghost, then the one filled button. The first control gets the focus, that within
   * `data-begin` where there is such a part, or the one with `data-safe` where a hasty Enter would lose something.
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

function Modal({
  title, onClose, onConfirm, closesBeside = true, children, actions, tone = 'default', width = 520,
}: Omit<DialogProps, 'open'>) {
  const id = useId();
  const box = useRef<HTMLDivElement>(null);

  const focusFirst = useEffectEvent((within: HTMLElement) => {
    const controls = tabbable(within.querySelector('[data-begin]') ?? within);
    // A form begins with its first control, whatever that is; elsewhere lists and long texts wait.
    const first = controls.find(({ dataset }) => 'safe' in dataset)
      ?? controls.find((control) => onConfirm || !control.matches('select, textarea'));
    (first ?? within).focus({ preventScroll: true });
    if (first instanceof HTMLInputElement) first.select();
  });

  useLayoutEffect(() => {
    if (!box.current) return undefined;
    const giveBack = keepFocus();
    focusFirst(box.current);
    const letGo = holdFocus(box.current);
    const uncover = coverOthers(box.current);
    return () => {
      uncover();
      letGo();
      giveBack();
    };
  }, []);

  const confirm = useEffectEvent(() => onConfirm?.());
  useKeys('dialog', (event) => {
    if (event.key === 'Escape') {
      onClose();
      return true;
    }
    if (event.key === 'Enter' && onConfirm && !(event.target instanceof HTMLTextAreaElement)) {
      // Held down since before the dialog, it confirms nothing.
      if (!event.repeat) {
        flushSync(applyTyped);
        confirm();
      }
      return true;
    }
    return event.key === 'Tab' && box.current !== null && turnAtTheEnds(box.current, event.shiftKey);
  });

  const pressBeside = (event: MouseEvent) => {
    if (event.target !== event.currentTarget) return;
    // Else the press would take the focus away again that closing gives back.
    event.preventDefault();
    // The second press of a double-click belongs to what opened the dialog.
    if (closesBeside && isFirstPress(event)) onClose();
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

/** Fields take what was typed into them when they are left. */
function applyTyped(): void {
  const { activeElement: field } = document;
  if (!(field instanceof HTMLElement) || !isTextEntry(field)) return;
  field.blur();
  field.focus({ preventScroll: true });
}

/** Nobody reaches the dialogs under this one. Answers the end of it. */
function coverOthers(box: HTMLElement): () => void {
  const under = [...document.querySelectorAll<HTMLElement>('.mv-scrim:not([inert])')].filter((scrim) => isBefore(scrim, box) && !scrim.contains(box));
  for (const scrim of under) scrim.inert = true;
  return () => { for (const scrim of under) scrim.inert = false; };
}

/** What floats above a dialog follows it in the page. */
const isBefore = (element: Element, box: Element) => (box.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_PRECEDING) !== 0;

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
    else if (isBefore(target, box)) {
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
