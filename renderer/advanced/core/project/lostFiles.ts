import { t } from '../../../../packages/app-core/i18n/translator';
import { faultIn } from '../../../bridge/faults';
import { invokeMain } from '../../../bridge/invoke';
import { titlePictures } from '../../../model/titles/pictures';
import { lostLooks } from '../../../render/files/lostLooks';
import { projectCheckpoint } from '../store/edits';
import { toast } from '../store/notices';
import { getState, set } from '../store/store';

/** The files that the open project needs: its media, but those that somebody took offline, and pictures of titles. */
export function neededFiles(): string[] {
  const { project } = getState();
  const media = Object.values(project.items).flatMap((item) => (item.media?.path && !item.offline ? item.media.path : []));
  return [...new Set([...media, ...titlePictures(project)])];
}

/** Looks which media and pictures of titles aren't where the project has them, and marks that from then on. Answers how many files were lost. */
async function lookForFiles(): Promise<number> {
  const { session } = projectCheckpoint();
  const paths = neededFiles();
  const lost = new Set(paths.length > 0 ? await invokeMain<string[]>('media:missing', paths) : []);
  if (projectCheckpoint().session !== session) return 0;
  const { lostFiles: before } = getState();
  if (lost.size !== before.size || [...lost].some((path) => !before.has(path))) set({ lostFiles: lost });
  return lost.size;
}

/** Looks again: a disk may have been connected, or gone. */
export const lookForFilesAgain = (): void => void lookForFiles().catch(faultIn('Looking for missing files'));

/** Tells by what the film looks different on this computer. */
async function tellLostLooks(): Promise<void> {
  const { session } = projectCheckpoint();
  const { project } = getState();
  const texts = await lostLooks(project, Object.values(project.sequences));
  if (projectCheckpoint().session === session) for (const text of texts) toast('warning', text);
}

/** Tells the person what a project that was just opened lacks. */
export function tellLostFiles(): void {
  void tellLostLooks().catch(faultIn('Looking for what a film lacks'));
  void lookForFiles().then((n) => {
    if (n === 0) return;
    const text = t(
      '{n, plural, one {# file is missing. It was moved, renamed or is on a drive that is not connected.} other {# files are missing. They were moved, renamed or are on a drive that is not connected.}}',
      { n },
    );
    toast('warning', text, `${t('File')} › ${t('Link Media…')}`);
  }).catch(faultIn('Looking for missing files'));
}
