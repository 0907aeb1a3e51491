import type { ReactNode } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { allTracks } from '../../model/timeline/lookup';
import { activeOf } from '../core/store/edits';
import { useApp } from '../core/store/useApp';
import './lockable.css';

/** Whether a clip or a transition lies on a locked track. */
export const useLocked = (id?: string): boolean => useApp(({ project }) => {
  const sequence = activeOf(project);
  return sequence !== null && allTracks(sequence).some(({ locked, clips, transitions }) => locked && [clips, transitions].some((things) => things.some((thing) => thing.id === id)));
});

interface LockableProps {
  /** Of the clip or the transition. */
  id?: string;
  className: string;
  children: ReactNode;
}

/** The settings of a clip or a transition. On a locked track they are shown, and can't be changed. */
export function Lockable({ id, className, children }: LockableProps) {
  const isLocked = useLocked(id);
  return (
    <div className={`lockable ${className}`}>
      {isLocked && <p className="lock-note">{t('This track is locked. Unlock it first.')}</p>}
      <div className={isLocked ? 'mv-off' : undefined} inert={isLocked}>{children}</div>
    </div>
  );
}
