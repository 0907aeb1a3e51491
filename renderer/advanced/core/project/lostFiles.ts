import { t } from '../../../../packages/app-core/i18n/translator';
import type { Project } from '../../../../src/core/model/project';
import { faultIn } from '../../../bridge/faults';
import { invokeMain } from '../../../bridge/invoke';
import { projectCheckpoint } from '../store/edits';
import { toast } from '../store/notices';
import { getState } from '../store/store';

/** The paths of media that isn't where the project has it. */
export async function lostFiles({ items }: Project): Promise<ReadonlySet<string>> {
  const paths = new Set(Object.values(items).flatMap(({ media, offline }) => (media?.path && !offline ? media.path : [])));
  return new Set(paths.size > 0 ? await invokeMain<string[]>('media:missing', [...paths]) : []);
}

/** Tells the person what a project that was just opened lacks. */
export function tellLostFiles(): void {
  const { session } = projectCheckpoint();
  void lostFiles(getState().project).then(({ size: n }) => {
    if (n === 0 || projectCheckpoint().session !== session) return;
    const text = t(
      '{n, plural, one {# file is missing. It was moved, renamed or is on a drive that is not connected.} other {# files are missing. They were moved, renamed or are on a drive that is not connected.}}',
      { n },
    );
    toast('warning', text, `${t('File')} › ${t('Link Media…')}`);
  }).catch(faultIn('Looking for missing files'));
}
