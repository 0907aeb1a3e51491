import { t } from '../../../packages/app-core/i18n/translator';
import { linkFile } from '../../media/reading/replacedFiles';
import { makeItemsOffline } from '../../model/housekeeping/offlineItems';
import { workOn } from '../core/commands/laterWork';
import type { Commands } from '../core/registry/commands';
import { mutate } from '../core/store/edits';
import { setStatus } from '../core/store/notices';
import { getState } from '../core/store/store';
import { forgetAllOutdated } from '../media/export/previews/renderPreviews';
import { clearMediaCaches } from '../media/files';
import type { MediaFile } from '../../media/reading/readMediaFile';
import { FILES_AT_ONCE, readMediaFile } from '../../media/reading/readMediaFile';

/** Looks into every file again: some may have changed, gone or come back. */
const refreshProject = () => workOn('file.refreshAllProjects', async (place) => {
  const items = Object.values(getState().project.items).filter(({ kind, media }) => media?.path && kind !== 'sequence');
  const found: { id: string; file: MediaFile | undefined }[] = [];
  for (let i = 0; i < items.length; i += FILES_AT_ONCE) {
    found.push(...await Promise.all(items.slice(i, i + FILES_AT_ONCE).map(async ({ id, media }) => (
      { id, file: await readMediaFile(media!.path).catch(() => undefined) }
    ))));
    if (!place.isOpen()) return;
  }
  // Before the step, by which everything is drawn anew.
  await clearMediaCaches();
  if (!place.isOpen()) return;
  mutate(t('Refresh Projects'), (project) => {
    for (const { id, file } of found) {
      if (file) linkFile(project, id, file);
      else makeItemsOffline(project, [id]);
    }
  });
  await forgetAllOutdated();
  const offline = found.filter(({ file }) => !file).length;
  const n = found.length - offline;
  setStatus(offline > 0
    ? t('Refreshed {n, plural, one {# file} other {# files}}, {offline} offline', { n, offline })
    : t('Refreshed {n, plural, one {# file} other {# files}}', { n }));
});

export default {
  'file.refreshAllProjects': { run: refreshProject },
} satisfies Commands;
