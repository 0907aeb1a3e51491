import type { ReactNode } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { allTracks } from '../../../model/timeline/lookup';
import { activeOf } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';

/** Whether a clip or a transition lies on a locked track. */
export const useLocked = (id: string): boolean => useApp(({ project }) => {
  const sequence = activeOf(project);
  return sequence !== null && allTracks(sequence).some(({ locked, clips, transitions }) => locked && [clips, transitions].some((things) => things.some((thing) => thing.id === id)));
});

/** The settings of a clip or a transition. On a locked track they are shown, and can't be changed. */
export function Lockable({ id, children }: { id: string; children: ReactNode }) {
  const isLocked = useLocked(id);
  return (
    <div className="fx-list">
      {isLocked && <p className="fx-note is-warning">{t('This track is locked. Unlock it first.')}</p>}
      <div className={isLocked ? 'mv-off' : undefined} inert={isLocked}>{children}</div>
    </div>
  );
}
