import type { KeyboardEvent } from 'react';
import type { EditorDialogProps } from './EditorDialog';
import { EditorDialog } from './EditorDialog';

export interface SettingsDialogProps extends Omit<EditorDialogProps, 'enterConfirms' | 'cancelLabel'> {
  /** The panes, in the order of their names. */
  nav: readonly { id: string; label: string }[];
  /** The pane that is shown; `children` is what stands in it. The dialog keeps the values of all panes. */
  current: string;
  onNavigate(id: string): void;
  /** What somebody types at once goes to the pane's first control, not to the names of the panes. */
  beginsInPane?: boolean;
}

/** A dialog of several pages. Enter belongs to its controls. */
export function SettingsDialog({ nav, current, onNavigate, beginsInPane, children, width = 880, ...dialog }: SettingsDialogProps) {
  const at = Math.max(0, nav.findIndex(({ id }) => id === current));
  // Arrows turn the pages; Tab leads on into the one that is shown.
  const turn = (event: KeyboardEvent<HTMLElement>) => {
    const to = at + Number(event.key === 'ArrowDown') - Number(event.key === 'ArrowUp');
    if (to === at || !nav[to]) return;
    event.preventDefault();
    onNavigate(nav[to].id);
    event.currentTarget.querySelectorAll('button')[to]?.focus();
  };
  return (
    <EditorDialog {...dialog} width={width} enterConfirms={false}>
      <div className="settings">
        <nav aria-label={dialog.title} onKeyDown={turn}>
          {nav.map(({ id, label }, index) => (
            <button
              key={id} type="button" aria-current={id === current ? 'page' : undefined} data-safe={id === current || undefined}
              tabIndex={index === at ? 0 : -1} onClick={() => onNavigate(id)}
            >
              {label}
            </button>
          ))}
        </nav>
        <div className="settings__pane" key={current} data-begin={beginsInPane}>{children}</div>
      </div>
    </EditorDialog>
  );
}
