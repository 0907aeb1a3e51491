import { t } from '../../../packages/app-core/i18n/translator';
import type { ProjectItem } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { addMedia, readMedia } from '../../model/simple/media';
import { mediaSource } from '../media/mediaSource';
import { simpleStore } from '../store/simpleStore';

/** Brings files, and what folders hold, into the open project as one step. Answers the new items. */
export async function importPaths(paths: readonly string[]): Promise<ProjectItem[]> {
  const { project } = simpleStore.get();
  if (!project || paths.length === 0) return [];
  const { opening } = simpleStore;
  try {
    const files = await invokeMain<string[]>('media:expand', paths);
    if (files.length === 0) {
      simpleStore.toast('info', t('There are no videos, photos or sound files there.'));
      return [];
    }
    const { added, failed } = await readMedia(project, files, mediaSource);
    if (simpleStore.opening !== opening) return [];
    if (failed.length) {
      simpleStore.toast('error', t(
        '{n, plural, one {# file could not be read} other {# files could not be read}}: {names}',
        { n: failed.length, names: failed.map(({ path }) => baseName(path)).join(', ') },
      ));
    }
    let fresh: string[] = [];
    simpleStore.commit(t('Import media'), (draft) => {
      fresh = addMedia(draft, added).map(({ id }) => id);
      return fresh.length > 0;
    });
    const items = simpleStore.get().project?.items;
    return fresh.flatMap((id) => items?.[id] ?? []);
  } catch (error) {
    simpleStore.toast('error', t('The files could not be imported: {reason}', { reason: hostErrorMessage(error) }));
    return [];
  }
}
