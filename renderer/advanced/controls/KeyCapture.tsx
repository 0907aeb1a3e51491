import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { t } from '../../../packages/app-core/i18n/translator';
import { useKeys } from '../../ui';
import { keysFromEvent } from '../core/keys/chords';

export interface KeyCaptureProps {
  label: string;
  /** With the chord of the next key press. */
  onCapture(keys: string): void;
  /** Escape was pressed, or the field was left. */
  onCancel(): void;
}

const ALONE = new Set(['Control', 'Shift', 'Alt', 'AltGraph', 'Meta']);

/**
 * A field that takes the next key press for itself, whatever it does elsewhere. It has the focus at once, and leaves it to the
 * button that then stands in its place.
 */
export function KeyCapture({ label, onCapture, onCancel }: KeyCaptureProps) {
  const [focused, setFocused] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  const leave = (end: () => void) => {
    const place = field.current?.parentElement;
    flushSync(end);
    place?.querySelector('button')?.focus();
  };
  useKeys('dialog', (event) => {
    if (event.key === 'Escape') leave(onCancel);
    else if (!ALONE.has(event.key) && keysFromEvent(event)) leave(() => onCapture(keysFromEvent(event)));
    return true;
  }, focused);
  return (
    <input
      ref={field} autoFocus className="mv-number key-capture" readOnly aria-label={label} placeholder={t('Press keys…')}
      onFocus={() => setFocused(true)} onBlur={onCancel}
    />
  );
}
