import { t } from '../../../packages/app-core/i18n/translator';
import { createProject } from '../../../src/core/model/project';
import type { AppSettings } from '../../../src/core/model/settings';
import { isProjectFile } from '../../../src/core/project/endings';
import { unsavedJournalKey } from '../../../src/core/project/journalKey';
import type { Preferences } from '../../../src/core/project/preferences';
import { faultIn } from '../../bridge/faults';
import { invokeMain } from '../../bridge/invoke';
import { withOwnLabels } from '../../model/housekeeping/ownLabels';
import { openProject } from '../home/openProject';
import { simpleStore } from '../store/simpleStore';
import { openInEditor } from './editors';
import { openFiles } from './openFiles';
import { offerUnsavedWork, tellOfBrokenExport, tellOfBrokenVoice } from './recovery';

/** An empty project of the advanced editor, for whoever wants to see no home screen. */
async function openEmptyProject(preferences: Preferences): Promise<void> {
  const project = createProject(t('Untitled Project'));
  project.settings = withOwnLabels(project.settings, preferences);
  project.movri = { mode: 'advanced' };
  await openInEditor({ project, path: null, key: unsavedJournalKey(project.id), dirty: false });
}

/** Opens what the preferences say. The home screen stays where that is nothing. */
async function openPreferred(): Promise<void> {
  const [preferences, { recent }] = await Promise.all([invokeMain<Preferences>('sx:prefs.load', []), invokeMain<AppSettings>('settings:get')]);
  const { atStartupOpen, showHomeOnStartup } = preferences.general;
  const [newest] = recent;
  // Else somebody was quicker.
  const isAtHome = () => simpleStore.get().screen === 'home';
  if (atStartupOpen === 'most-recent' && newest !== undefined && isAtHome()) await openProject(newest.path);
  if (!showHomeOnStartup && isAtHome()) await openEmptyProject(preferences);
}

/**
 * Files that the program was started with come first, then unsaved work, then what the person prefers. Whoever opens a project
 * and media one after the other, while the window still comes, wants these in it.
 */
export async function beginWork(): Promise<void> {
  const starts = await invokeMain<string[][]>('app:pending');
  const hasProject = (files: readonly string[]) => files.some(isProjectFile);
  const inOrder = [...starts.filter(hasProject), ...starts.filter((files) => !hasProject(files))];
  await Promise.all(inOrder.map((files) => openFiles(files).catch(faultIn('Opening files'))));
  const wasOffered = await offerUnsavedWork();
  void tellOfBrokenVoice().catch(faultIn('A voice-over that broke off'));
  void tellOfBrokenExport().catch(faultIn('An export that broke off'));
  if (starts.flat().length === 0 && !wasOffered) await openPreferred();
}
