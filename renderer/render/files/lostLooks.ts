import { t } from '../../../packages/app-core/i18n/translator';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { baseName } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { lostBackgrounds } from '../../model/saving/lostBackgrounds';
import { lostFonts } from '../../model/saving/lostFonts';
import { allClips } from '../../model/timeline/lookup';
import { lutPathsOf, videoEffectsOf } from './projectFiles';

/** What a person is told of pictures that are drawn without the colour tables of their grades, if there are any. */
async function lostTables(project: Project): Promise<string | undefined> {
  const files = new Set([...videoEffectsOf(project)].flatMap(lutPathsOf));
  const lost = files.size > 0 ? await invokeMain<string[]>('media:missing', [...files]) : [];
  return lost.length === 0 ? undefined : t('Some pictures have other colours, as these files are missing: {files}', { files: lost.map(baseName).join(', ') });
}

/** What a person is told of all by which a film looks different on this computer. `sequences`: those that they see. */
export async function lostLooks(project: Project, sequences: readonly Sequence[]): Promise<string[]> {
  const texts = await Promise.all([lostBackgrounds(sequences.flatMap(allClips)), lostTables(project), lostFonts(project)]);
  return texts.filter((text) => text !== undefined);
}
