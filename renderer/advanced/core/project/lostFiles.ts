import { t } from '../../../../packages/app-core/i18n/translator';
import { FONTS } from '../../../../src/core/model/fonts';
import { faultIn } from '../../../bridge/faults';
import { invokeMain } from '../../../bridge/invoke';
import { clipsOf } from '../../../model/housekeeping/usedItems';
import { lostBackgrounds } from '../../../model/saving/lostBackgrounds';
import { flattenLayers } from '../../../model/titles/layerTree';
import { titlePictures } from '../../../model/titles/pictures';
import { projectCheckpoint } from '../store/edits';
import { toast } from '../store/notices';
import { getState, set } from '../store/store';

/** Looks which media and pictures of titles aren't where the project has them, and marks that from then on. Answers how many files were lost. */
async function lookForFiles(): Promise<number> {
  const { session } = projectCheckpoint();
  const { project } = getState();
  const media = Object.values(project.items).flatMap((item) => (item.media?.path && !item.offline ? item.media.path : []));
  const paths = new Set([...media, ...titlePictures(project)]);
  const lost = new Set(paths.size > 0 ? await invokeMain<string[]>('media:missing', [...paths]) : []);
  if (projectCheckpoint().session !== session) return 0;
  const { lostFiles: before } = getState();
  if (lost.size !== before.size || [...lost].some((path) => !before.has(path))) set({ lostFiles: lost });
  return lost.size;
}

/** Looks again: a disk may have been connected, or gone. */
export const lookForFilesAgain = (): void => void lookForFiles().catch(faultIn('Looking for missing files'));

async function tellLostBackgrounds(): Promise<void> {
  const { session } = projectCheckpoint();
  const text = await lostBackgrounds(Object.values(getState().project.sequences).flatMap(clipsOf));
  if (text !== undefined && projectCheckpoint().session === session) toast('warning', text);
}

/** As long as only the program's own fonts are known, nobody can tell which are missing. */
async function tellLostFonts(): Promise<void> {
  const { session } = projectCheckpoint();
  const { items, graphics } = getState().project;
  const layers = Object.values(items).flatMap(({ graphicId = '' }) => flattenLayers(graphics[graphicId]?.layers ?? []));
  const own: readonly string[] = FONTS;
  const used = new Set(layers.flatMap(({ textStyle }) => (textStyle && !own.includes(textStyle.fontFamily) ? textStyle.fontFamily : [])));
  if (used.size === 0) return;
  const installed = await invokeMain<readonly string[]>('sx:media.fonts', []).catch((): string[] => []);
  const lost = [...used].filter((font) => !installed.includes(font));
  if (lost.length === 0 || installed.length <= own.length || projectCheckpoint().session !== session) return;
  toast('warning', t('Some titles have other letters: their fonts are not installed.'), lost.join(', '));
}

/** Tells the person what a project that was just opened lacks. */
export function tellLostFiles(): void {
  void tellLostFonts().catch(faultIn('Looking for missing fonts'));
  void tellLostBackgrounds().catch(faultIn('Looking for lost backgrounds'));
  void lookForFiles().then((n) => {
    if (n === 0) return;
    const text = t(
      '{n, plural, one {# file is missing. It was moved, renamed or is on a drive that is not connected.} other {# files are missing. They were moved, renamed or are on a drive that is not connected.}}',
      { n },
    );
    toast('warning', text, `${t('File')} › ${t('Link Media…')}`);
  }).catch(faultIn('Looking for missing files'));
}
