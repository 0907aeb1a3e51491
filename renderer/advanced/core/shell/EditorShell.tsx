/*
 * Lays out the editor's title bar, workspace, status bar, toasts and dialogs, and turns key
 * presses into commands. Commands run through the registry's dispatch, as those of the File menu
 * do.
 */
import { Spinner, useKeys } from '../../../ui';
import { dispatch } from '../registry/commands';
import { useApp } from '../store/useApp';
import { Workspace } from '../workspace/Workspace';
import { Dialogs } from './Dialogs';
import './shell.css';
import type { Ways } from './TitleBar';
import { TitleBar } from './TitleBar';
import { Toasts } from './Toasts';

/**
 * Modifiers must be written in this order, Ctrl before Shift, to match the text built from a key
 * press.
 */
const KEYS: Readonly<Record<string, string>> = {
  'Ctrl+S': 'file.save', 'Ctrl+Shift+S': 'file.saveAs', 'Ctrl+O': 'file.openProject', 'Ctrl+I': 'file.import', 'Ctrl+Z': 'edit.undo', 'Ctrl+Shift+Z': 'edit.redo',
};

function StatusBar() {
  const text = useApp((state) => state.statusText);
  const busy = useApp((state) => state.busy);
  return (
    <footer className="advanced-status">
      {busy && <Spinner />}
      <span className="mv-cut" role="status">{text}</span>
    </footer>
  );
}

/** The frame of the advanced editor. */
export function EditorShell(ways: Ways) {
  useKeys('application', ({ key, ctrlKey, metaKey, shiftKey }) => {
    // The Meta key counts as Ctrl, and letters are compared in upper case: Meta+Shift+z becomes
    // "Ctrl+Shift+Z", which is edit.redo.
    const command = (ctrlKey || metaKey) && KEYS[`Ctrl+${shiftKey ? 'Shift+' : ''}${key.toUpperCase()}`];
    if (!command) return false;
    void dispatch(command);
    return true;
  });
  return (
    <main className="advanced" data-density="compact">
      <TitleBar {...ways} />
      <div className="advanced-work"><Workspace /></div>
      <StatusBar />
      <Toasts />
      <Dialogs />
    </main>
  );
}
