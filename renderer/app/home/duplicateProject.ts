/*
 * Copies a project through the main process: its text is read, the person names a target, and the
 * renamed text is written there. The reading comes first, so a source that can't be read ends in a
 * toast before a dialog opens. After the save, the recent list is fetched again, as the main
 * process and not the page keeps it up to date.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import type { AppSettings, RecentProject } from '../../../src/core/model/settings';
import { isProjectFile, projectNameOf, SIMPLE_EXTENSION } from '../../../src/core/project/endings';
import { underName } from '../../../src/core/project/underName';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { fromText, toText } from '../../model/saving/projectText';
import type { AppContext } from '../shell/appInfo';
import { simpleStore } from '../store/simpleStore';

/** The main process has changed the recent list: brings it onto the page. */
export async function refreshRecent({ changeSettings }: Pick<AppContext, 'changeSettings'>): Promise<void> {
  const { recent } = await invokeMain<AppSettings>('settings:get');
  await changeSettings({ recent });
}

/** Copies a project into a file that the person names. The copy comes first in the recent list. */
export async function duplicateProject(row: RecentProject, app: Pick<AppContext, 'info' | 'changeSettings'>): Promise<void> {
  try {
    const text = await invokeMain<string>('project:read', row.path);
    // The answer is null when the person cancels, which ends the copy without a message.
    const chosen = await invokeMain<string | null>('dialog:saveProject', t('{name} copy', { name: row.name }));
    if (!chosen) return;
    const path = isProjectFile(chosen) ? chosen : chosen + SIMPLE_EXTENSION;
    const name = projectNameOf(path);
    // The name comes from the chosen file, not the source, and goes into both text and meta:
    // "/v/Lake" becomes "/v/Lake.movrivid", named "Lake".
    await invokeMain('project:save', {
      path,
      text: toText(underName(fromText(text), name), app.info.version),
      meta: { name, shape: row.shape, seconds: row.seconds, thumb: row.thumb ?? null },
      replace: true,
    });
    await refreshRecent(app);
  } catch (error) {
    simpleStore.toast('error', hostErrorMessage(error));
  }
}
