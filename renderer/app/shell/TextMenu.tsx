/*
 * Listens on the window for right clicks in text fields and shows an editing menu at the pointer.
 * Its commands go to the document, which applies them to the focused field.
 */
import { useEffect, useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { isTextEntry, PopupMenu } from '../../ui';

interface Opened {
  x: number;
  y: number;
  hasSelection: boolean;
}

/**
 * Text selected inside an input or textarea is known by its own offsets, for example 2 and 5;
 * equal offsets are just a caret. Other editable elements use the document's selection.
 */
const isSelected = (field: EventTarget | null) => (
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
    ? field.selectionStart !== field.selectionEnd
    : !document.getSelection()?.isCollapsed
);

/** The menu of every text field. */
export function TextMenu() {
  const [opened, setOpened] = useState<Opened | null>(null);
  useEffect(() => {
    const open = (event: MouseEvent) => {
      // The listener is on the window, so handlers further in run first and can claim the click by
      // preventing its default.
      if (event.defaultPrevented || !isTextEntry(event.target)) return;
      event.preventDefault();
      setOpened({ x: event.clientX, y: event.clientY, hasSelection: isSelected(event.target) });
    };
    window.addEventListener('contextmenu', open);
    return () => window.removeEventListener('contextmenu', open);
  }, []);
  if (!opened) return null;
  const edit = (command: string) => () => void document.execCommand(command);
  return (
    <PopupMenu
      x={opened.x} y={opened.y} label={t('Text')} onClose={() => setOpened(null)}
      items={[
        { label: t('Cut'), keys: t('Ctrl+X'), disabled: !opened.hasSelection, run: edit('cut') },
        { label: t('Copy'), keys: t('Ctrl+C'), disabled: !opened.hasSelection, run: edit('copy') },
        { label: t('Paste'), keys: t('Ctrl+V'), run: edit('paste') },
        null,
        { label: t('Select all'), keys: t('Ctrl+A'), run: edit('selectAll') },
      ]}
    />
  );
}
