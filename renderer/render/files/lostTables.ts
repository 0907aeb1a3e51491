import { t } from '../../../packages/app-core/i18n/translator';
import type { Project } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { lutPathsOf, videoEffectsOf } from './projectFiles';

/** What a person is told of pictures that are drawn without the colour tables of their grades, if there are any. */
export async function lostTables(project: Project): Promise<string | undefined> {
  const files = new Set([...videoEffectsOf(project)].flatMap(lutPathsOf));
  const lost = files.size > 0 ? await invokeMain<string[]>('media:missing', [...files]) : [];
  return lost.length === 0 ? undefined : t('Some pictures have other colours, as these files are missing: {files}', { files: lost.map(baseName).join(', ') });
}
