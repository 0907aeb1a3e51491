import type { ComponentType, ReactNode } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../bridge/host';
import type { EditingMode, Editor, HandedProject, UnfinishedWork } from '../../model/saving/editor';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { mayStopComing } from '../../model/saving/comingIntoFilm';
import { isUnderWay } from '../../model/saving/underWay';
import { ask } from '../../ui';
import { keepVoice } from '../editor/voiceRecorder';
import { simpleStore } from '../store/simpleStore';
import { simpleEditor } from './simpleEditor';

/** The advanced editor, which the page's first file brings. */
export interface AdvancedEditor extends Editor {
  /** Lets go of the project, without a question. */
  close(): void;
  Screen: ComponentType<{ onSimple: () => void; onBack: () => void; onUpdates: () => void; exports: ReactNode }>;
  /** What it tells a person who has left its screen: its exports go on. */
  Notices: ComponentType;
}

let load: (() => Promise<AdvancedEditor>) | undefined;
let advanced: AdvancedEditor | undefined;

export function setAdvancedEditor(loading: () => Promise<AdvancedEditor>): void {
  load = loading;
}

/** Loads the advanced editor while a project of its own is still being read. What goes wrong is told once it is needed. */
export const expectAdvancedEditor = (): void => void load?.().catch(() => undefined);

/** The advanced editor's screen, once that was loaded. */
export const advancedScreen = (): AdvancedEditor['Screen'] | undefined => advanced?.Screen;

const isAdvancedInFront = () => {
  const { screen, mode } = simpleStore.get();
  return screen === 'editor' && mode === 'advanced';
};

/** The advanced editor's notices, for the screens that aren't its own. */
export const advancedNotices = (): AdvancedEditor['Notices'] | undefined => (isAdvancedInFront() ? undefined : advanced?.Notices);

/** The editor that has the open project. On the home screen, the simple one without any. */
export const editorInFront = (): Editor => (isAdvancedInFront() && advanced) || simpleEditor;

/** What closing the window would lose or end; null when nothing. Exports go on behind every screen. */
export function unfinishedWork(): UnfinishedWork & { copies?: boolean; imports?: boolean; tools?: boolean; recording?: boolean } | null {
  const { unsaved } = editorInFront().unfinishedWork();
  const all = (advanced?.unfinishedWork().exports ?? 0) + simpleStore.get().exports.filter(({ state, isAdvanced }) => state === 'running' && !isAdvanced).length;
  const work = {
    unsaved, exports: all, ...isUnderWay('copy') && { copies: true }, ...isUnderWay('import') && { imports: true }, ...isUnderWay('tool') && { tools: true },
    ...isUnderWay('recording') && { recording: true },
  };
  return Object.values(work).some(Boolean) ? work : null;
}

/** Brings what is handed over by `take` into an editor. It is loaded before, so that nothing is on the way meanwhile. */
async function show(mode: EditingMode, take: () => HandedProject | null): Promise<void> {
  const { opening } = simpleStore;
  if (mode === 'advanced') advanced ??= await load?.();
  // Somebody opened another project since.
  if (simpleStore.opening !== opening) return;
  const handed = take();
  if (!handed) return;
  if (mode === 'advanced' && advanced) {
    advanced.open(handed);
    simpleStore.makeRoom();
  } else {
    advanced?.close();
    simpleEditor.open(handed);
  }
}

/** Opens a project in the editor that it remembers. */
export const openInEditor = (handed: HandedProject): Promise<void> => show(handed.project.movri?.mode ?? 'simple', () => handed);

/** The simple editor begins each film at its start. One that comes from the other editor goes on where the person was. */
function goOnInSimple(): void {
  const { project } = simpleStore.get();
  const film = project && seqOf(project);
  if (film) simpleStore.set({ playhead: Math.max(0, Math.min(film.playhead, filmLength(film) - 1)) });
}

/** Hands the open project to the other editor, with the files that are on their way into it. Tools that work on it here end by that. */
export async function setMode(mode: EditingMode): Promise<void> {
  try {
    await keepVoice();
    const { opening } = simpleStore;
    if (!await mayStopComing(ask, 'import') || simpleStore.opening !== opening || isAdvancedInFront() === (mode === 'advanced')) return;
    const endsTool = isUnderWay('tool');
    await show(mode, () => {
      const handed = editorInFront().takeProject();
      return handed && { ...handed, project: { ...handed.project, movri: { ...handed.project.movri, mode } } };
    });
    if (mode === 'simple') goOnInSimple();
    if (endsTool) simpleStore.toast('info', t('A tool was still at work on this film, and has stopped. Start it again in the other editor.'));
  } catch (error) {
    simpleStore.toast('error', t('The other editor could not be opened: {reason}', { reason: hostErrorMessage(error) }));
  }
}

/** Whether the open film may make room: nothing comes into it any more, and what is unsaved was saved or given up. */
export const mayLeaveFilm = async (): Promise<boolean> => await mayStopComing(ask, 'import', 'tool') && editorInFront().mayLeave();

/** Back to the home screen, without a question about what is unsaved: that goes into the project's file, or into its recovery copy. */
export async function goHome(): Promise<void> {
  if (isUnderWay('import', 'tool') && !await mayStopComing(ask, 'import', 'tool')) return;
  const saved = editorInFront().autosave();
  advanced?.close();
  simpleStore.close();
  const notice = await saved;
  if (notice) simpleStore.toast(notice.kind, notice.text);
}
