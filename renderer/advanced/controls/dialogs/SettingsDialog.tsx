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
  return (
    <EditorDialog {...dialog} width={width} enterConfirms={false}>
      <div className="settings">
        <nav aria-label={dialog.title}>
          {nav.map(({ id, label }) => (
            <button
              key={id} type="button" aria-current={id === current ? 'page' : undefined} data-safe={id === current || undefined}
              onClick={() => onNavigate(id)}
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
