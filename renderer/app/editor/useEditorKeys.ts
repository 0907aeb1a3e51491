/*
 * Turns key presses on the editor screen into edits, playback, zooming and project actions. The
 * hook at the end first drops what isn't meant for watching while the film fills the screen.
 * Combinations with Ctrl or Cmd then go to one switch, F1 and Alt are settled in the hook itself,
 * and plain keys reach the other switch unless the target is a text entry. Project, playhead and
 * selection are read from the store at the moment of the press, while full screen and the dialogs
 * belong to the caller and come in as `actions`.
 */
import { frames } from '../../model/simple/clips';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { t } from '../../../packages/app-core/i18n/translator';
import type { KeyTaker } from '../../ui';
import { commandKey, isTextEntry, useKeys } from '../../ui';
import { copySelection, paste } from '../editing/clipboard';
import { addTitleAtPlayhead, deleteSelection, duplicateSelection, splitAtPlayhead, toggleCropping } from '../editing/commands';
import { sendEditorEvent } from '../editing/events';
import { shuttle, stopShuttle } from '../editing/shuttle';
import { importDialog } from '../library/importDialog';
import { scrubTo, seek, togglePlay } from '../player/transport';
import { simpleStore } from '../store/simpleStore';
import { ZOOM_STEP, zoomBy, zoomToFit } from '../timeline/zoom';

interface EditorActions {
  back(): void;
  openExport(): void;
  openShortcuts(): void;
  fullScreen: boolean;
  setFullScreen(full: boolean): void;
}

/**
 * Frames count from 0, so a length of 100 gives 99. An empty film gives 0 instead of -1, as does a
 * missing project.
 */
const lastFrame = () => {
  const { project } = simpleStore.get();
  return project ? Math.max(0, filmLength(seqOf(project)) - 1) : 0;
};

function withControl(event: KeyboardEvent, actions: EditorActions): ReturnType<KeyTaker> {
  const typing = isTextEntry(event.target);
  const { selection } = simpleStore.get();
  switch (commandKey(event)) {
    // While somebody types, the field keeps these two.
    case 'z':
      if (event.shiftKey) simpleStore.redo();
      else simpleStore.undo();
      return 'again';
    case 'y':
      simpleStore.redo();
      return 'again';
    case 's': void simpleStore.save(event.shiftKey); return true;
    case 'e': actions.openExport(); return true;
    case 'i': void importDialog(); return true;
    case 'd': duplicateSelection(); return true;
    case 'c': {
      // In a text field Ctrl+C belongs to the text, so clips are copied only outside of one.
      if (typing || selection.length === 0) return false;
      const n = copySelection();
      simpleStore.toast('info', t('{n, plural, one {# clip copied} other {# clips copied}}', { n }));
      return true;
    }
    case 'x':
      if (typing || selection.length === 0) return false;
      // Copying has to come first, because the next call deletes the clips that it reads.
      copySelection();
      deleteSelection();
      return true;
    case 'v':
      if (typing) return false;
      void paste();
      return true;
    case '=': case '+': zoomBy(ZOOM_STEP); return 'again';
    case '-': zoomBy(1 / ZOOM_STEP); return 'again';
    default: return false;
  }
}

function alone(event: KeyboardEvent, actions: EditorActions): boolean {
  const { project, playhead, selection, crop, snap } = simpleStore.get();
  // Shift lengthens the step of both arrow keys; without an open project it stays at 1.
  const step = event.shiftKey && project ? frames(seqOf(project), 1) : 1;
  switch (commandKey(event)) {
    case ' ': togglePlay(); return true;
    case 'k': stopShuttle(); return true;
    case 'l': shuttle(1); return true;
    case 'j': shuttle(-1); return true;
    case 'ArrowLeft': scrubTo(playhead - step); return true;
    case 'ArrowRight': scrubTo(playhead + step); return true;
    // Of the film's keys as well, or they would move what was pressed last.
    case 'ArrowUp': case 'ArrowDown': return true;
    case 'Home': seek(0); return true;
    case 'End': seek(lastFrame()); return true;
    case 's': splitAtPlayhead(); return true;
    case 'Delete': case 'Backspace': deleteSelection(event.shiftKey); return true;
    case 'c':
      if (selection.length === 0) return false;
      toggleCropping();
      return true;
    case 'r':
      if (selection.length === 0) return false;
      sendEditorEvent('vyk:tab', 'speed');
      return true;
    case 't': addTitleAtPlayhead(); return true;
    case 'n': simpleStore.set({ snap: !snap }); return true;
    case 'f': actions.setFullScreen(!actions.fullScreen); return true;
    case 'z':
      if (!event.shiftKey) return false;
      zoomToFit();
      return true;
    case '?': actions.openShortcuts(); return true;
    case 'Escape':
      // One press leaves one state: full screen first, then cropping, and only then are the
      // selection and the cut cleared.
      if (actions.fullScreen) actions.setFullScreen(false);
      else if (crop) simpleStore.set({ crop: false });
      else simpleStore.set({ selection: [], cut: null });
      return true;
    default: return false;
  }
}

/** What a film hears that fills the screen, besides saving: nobody would see what the other keys change. */
const WATCHING = new Set([' ', 'j', 'k', 'l', 'f', 'ArrowLeft', 'ArrowRight', 'Home', 'End', 'Escape']);
/**
 * With Ctrl or Cmd only S passes, whether or not Shift is held. Without them Alt rules a key out,
 * so Alt+ArrowLeft can't leave the editor from full screen.
 */
const isForWatching = (event: KeyboardEvent) =>
  (event.ctrlKey || event.metaKey ? commandKey(event) === 's' : WATCHING.has(commandKey(event)) && !event.altKey);

/** The keyboard of the editor screen. It is asked when no menu, dialog or focused control wants the key. */
export function useEditorKeys(actions: EditorActions): void {
  useKeys('application', (event) => {
    if (actions.fullScreen && !isForWatching(event)) return true;
    if (event.ctrlKey || event.metaKey) return withControl(event, actions);
    if (event.key === 'F1') {
      actions.openShortcuts();
      return true;
    }
    // Alt with any key but the left arrow ends here, or Alt+S would split a clip like S alone.
    if (event.altKey) {
      if (event.key !== 'ArrowLeft') return false;
      actions.back();
      return true;
    }
    return !isTextEntry(event.target) && alone(event, actions);
  });
}
