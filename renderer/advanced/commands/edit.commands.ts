import { t } from '../../../packages/app-core/i18n/translator';
import { clipboardFromSelection, cutClips } from '../../model/placing/clipboard';
import { findClips } from '../../model/placing/findClips';
import { pasteIntoSequence } from '../../model/placing/paste';
import { duplicateItems, moveItems, removeItems, removeUnusedItems } from '../../model/placing/projectItems';
import { listedItems } from '../../model/housekeeping/listedItems';
import { allTracks } from '../../model/timeline/lookup';
import { deleteClips } from '../../model/reshaping/removal';
import { removeTransition } from '../../model/timeline/transitions';
import { deleteCues } from '../core/commands/deleteCues';
import { editAndSelect, editSequence } from '../core/commands/editSequence';
import { keepingInHand } from '../core/commands/keepingInHand';
import { focusedClip, focusedItems, requireSelection, requireSequence, selectedGap } from '../core/commands/subjects';
import { host } from '../core/host/hostAdapter';
import type { Commands } from '../core/registry/commands';
import { dispatch, opensDialog } from '../core/registry/commands';
import { targetBin } from '../core/project/targetBin';
import { activeSequence, currentProject, mutate, redo, setPlayhead, undo } from '../core/store/edits';
import { setStatus, toast } from '../core/store/notices';
import { clearSelection, selectClips, selectInOrder, setSelection } from '../core/store/selection';
import { getState, set } from '../core/store/store';
import { openDialog } from '../core/store/windows';
import { keepCopiedPreviews } from '../media/export/previews/renderPreviews';

function copyClips(): number {
  const sequence = activeSequence();
  if (!sequence || !requireSelection()) return 0;
  const { project, selection: { clipIds } } = getState();
  set({ clipboard: clipboardFromSelection({ project, sequence }, clipIds), cutItemIds: [] });
  return clipIds.length;
}

function deleteSelected(label: string, ripple: boolean): void {
  const { clipIds, transitionIds, cueIds } = getState().selection;
  if (!clipIds.length && cueIds.length) deleteCues(cueIds);
  else if (!clipIds.length && transitionIds.length) {
    editSequence(t('Clear Transition'), ({ sequence }) => {
      for (const id of transitionIds) removeTransition(sequence, id);
      return {};
    });
  } else {
    if (!requireSequence() || !requireSelection()) return;
    editSequence(label, (context) => deleteClips(context, clipIds, ripple));
  }
  clearSelection();
}

function clearItems(itemIds: readonly string[]): void {
  let kept: string[] = [];
  mutate(t('Clear'), (project) => { ({ kept } = removeItems(project, itemIds)); });
  setSelection({ itemIds: itemIds.filter((id) => getState().project.items[id]) });
  if (kept.length) toast('warning', t('Clips still use {items}.', { items: kept.slice(0, 4).join(', ') }), t('Remove those clips first.'));
}

function clear(label: string, ripple: boolean): void {
  const items = focusedItems();
  if (items) clearItems(items);
  else deleteSelected(label, ripple);
}

/** Moves the items that were cut into the bin that is shown. */
function pasteItems(cutItemIds: readonly string[]): void {
  let itemIds: string[] = [];
  mutate(t('Move to Bin'), (project) => {
    itemIds = moveItems(project, cutItemIds, targetBin(project));
    return itemIds.length > 0;
  });
  set({ cutItemIds: [] });
  if (itemIds.length > 0) setSelection({ itemIds });
}

function paste(label: string, mode: 'overwrite' | 'insert'): void {
  const { clipboard, cutItemIds } = getState();
  if (focusedItems() && cutItemIds.length > 0) pasteItems(cutItemIds);
  else if (!clipboard) toast('warning', t('The clipboard is empty.'));
  else if (requireSequence()) editAndSelect(label, (context) => pasteIntoSequence(context, clipboard, context.sequence.playhead, mode));
}

/** Puts copies of the selected clips behind the last of them. */
function duplicateClips(): void {
  const { clipIds } = getState().selection;
  if (!requireSequence() || !requireSelection()) return;
  editAndSelect(t('Duplicate'), (context) => {
    const content = clipboardFromSelection(context, clipIds);
    // Beside what they are copies of: a title's would lie over the film elsewhere.
    return pasteIntoSequence(context, content, content.endFrame, 'overwrite', 'same');
  });
}

function selectAll(): void {
  const { focusedPanel, currentBinId, projectSearch, project } = getState();
  const sequence = activeSequence();
  if (focusedPanel === 'project') {
    setSelection({ itemIds: listedItems(project, currentBinId, projectSearch).map(({ id }) => id) });
  } else if (sequence) {
    selectInOrder(allTracks(sequence).flatMap(({ clips }) => clips.map(({ id }) => id)));
  }
}

/** Selects the clip behind the selected one of those that a text finds, round and round. Without a text, what was searched last. */
function findNext(text: unknown): void {
  const sequence = activeSequence();
  const { project, clipQuery, selection: { focusedClipId } } = getState();
  const found = sequence ? findClips({ project, sequence }, typeof text === 'string' ? { query: text } : clipQuery) : [];
  const next = found[found.findIndex(({ id }) => id === focusedClipId) + 1] ?? found[0];
  if (!next) {
    setStatus(t('No matches.'));
    return;
  }
  selectClips([next.id]);
  setPlayhead(next.start);
}

/** Opens the clip's file in the program that the system has for it. */
async function editOriginal(): Promise<void> {
  const path = getState().project.items[focusedClip()?.itemId ?? '']?.media?.path;
  if (!path) {
    toast('warning', t('This clip has no original file to open.'));
    return;
  }
  const problem = await host.shell.openPath(path);
  if (problem) toast('error', t('The original file could not be opened.'), problem);
}

/** In the Project panel, clips elsewhere aren't meant. */
const isMeant = () => focusedItems()?.length !== 0;

const undoing = (label: string | undefined) => (label === undefined ? undefined : t('Undo {label}', { label }));
const redoing = (label: string | undefined) => (label === undefined ? undefined : t('Redo {label}', { label }));

export default {
  'edit.undo': {
    label: ({ history }) => undoing(history.undoLabel),
    run: () => setStatus(undoing(keepingInHand(undo)) ?? t('Nothing to undo')),
    isEnabled: ({ history }) => history.undoLabel !== undefined,
  },
  'edit.redo': {
    label: ({ history }) => redoing(history.redoLabel),
    run: () => setStatus(redoing(keepingInHand(redo)) ?? t('Nothing to redo')),
    isEnabled: ({ history }) => history.redoLabel !== undefined,
  },
  'edit.cut': {
    run() {
      const cutItemIds = focusedItems();
      if (cutItemIds) {
        set({ cutItemIds });
        setStatus(t('To move what you cut, paste it in another bin.'));
      } else if (requireSequence() && copyClips()) {
        const { clipIds } = getState().selection;
        editSequence(t('Cut'), (context) => cutClips(context, clipIds));
        clearSelection();
      }
    },
    isEnabled: isMeant,
  },
  'edit.copy': {
    run() {
      const count = requireSequence() && copyClips();
      if (count) setStatus(t('Copied {count} clip(s)', { count }));
    },
    isEnabled: () => focusedItems() === undefined,
  },
  'edit.paste': { run: () => paste(t('Paste'), 'overwrite') },
  'edit.pasteInsert': { run: () => paste(t('Paste Insert'), 'insert') },
  'edit.pasteAttributes': {
    dialog: 'paste-attributes',
    run() {
      if (!requireSelection()) return;
      if (getState().clipboard?.attributes) openDialog('paste-attributes');
      else toast('warning', t('Copy a single clip first to paste its attributes.'));
    },
  },
  'edit.removeAttributes': { dialog: 'remove-attributes', run: () => { if (requireSelection()) openDialog('remove-attributes'); } },
  'edit.clear': { run: () => clear(t('Clear'), false), isEnabled: isMeant },
  'edit.rippleDelete': {
    run(clicked) {
      // An empty place of a lane: what is selected elsewhere isn't meant.
      if (typeof clicked === 'object' && clicked !== null && 'frame' in clicked) return dispatch('sequence.closeGap', clicked);
      const gap = focusedItems() ? null : selectedGap();
      if (!gap) return clear(t('Ripple Delete'), true);
      clearSelection();
      return dispatch('sequence.closeGap', { trackId: gap.trackId, frame: gap.range[0] });
    },
    isEnabled: isMeant,
  },
  'edit.duplicate': {
    run() {
      const items = focusedItems();
      if (!items) return duplicateClips();
      let itemIds: string[] = [];
      const before = currentProject();
      if (!mutate(t('Duplicate'), (project) => { itemIds = duplicateItems(project, items); })) return;
      keepCopiedPreviews(before);
      setSelection({ itemIds });
    },
    isEnabled: isMeant,
  },
  'edit.selectAll': { run: selectAll },
  'edit.deselectAll': { run: clearSelection },
  'edit.find': opensDialog('find'),
  'edit.findFaces': { run: findNext },
  'edit.label': { dialog: 'label', run: () => { if (focusedItems()?.length || requireSelection()) openDialog('label', { target: 'clip' }); } },
  'edit.removeUnused': {
    run() {
      let removed = 0;
      mutate(t('Remove Unused'), (project) => { removed = removeUnusedItems(project).length; });
      toast('info', t('Removed {removed} unused item(s).', { removed }));
    },
  },
  'edit.editOriginal': { run: editOriginal },
} satisfies Commands;
