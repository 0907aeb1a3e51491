import { memo } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { muteLane, seqOf } from '../../model/simple/lanes';
import { trackById } from '../../model/timeline/lookup';
import type { IconName } from '../../ui';
import { Icon, IconButton } from '../../ui';
import { simpleStore } from '../store/simpleStore';
import type { LaneKind } from './lanes';

function changeLane(label: string, id: string, change: (lane: Track, sequence: Sequence) => void): void {
  simpleStore.commit(label, (project) => {
    const track = trackById(seqOf(project), id);
    if (!track) return false;
    change(track, seqOf(project));
    return true;
  });
}

const flip = (label: string, id: string, flag: 'hidden' | 'locked'): void => changeLane(label, id, (lane) => { lane[flag] = !lane[flag]; });

interface LaneHeadProps {
  id: string;
  kind: LaneKind;
  lane: string;
  icon: IconName;
  hidden: boolean;
  muted: boolean;
  locked: boolean;
}

/** A lane's name, and what hides, silences and locks it. */
export const LaneHead = memo(({ id, kind, lane, icon, hidden, muted, locked }: LaneHeadProps) => (
  <div className="timeline-head" data-coach={kind === 'main' ? 'timeline' : undefined}>
    <Icon name={icon} size={16} />
    <span className="mv-cut" dir="auto">{lane}</span>
    {/* The advanced editor hides the main lane, too. */}
    {kind === 'text' || kind === 'overlay' || hidden ? (
      <IconButton
        size="sm" icon="eye" iconSize={15} pressed={hidden} onClick={() => flip(t('Hide lane'), id, 'hidden')}
        label={hidden ? t('Show {lane}', { lane }) : t('Hide {lane}', { lane })}
      />
    ) : (
      <IconButton
        size="sm" icon={muted ? 'mute' : 'volume'} iconSize={15} pressed={muted}
        onClick={() => changeLane(t('Mute lane'), id, (track, sequence) => muteLane(sequence, track, !muted))}
        label={muted ? t('Unmute {lane}', { lane }) : t('Mute {lane}', { lane })}
      />
    )}
    <IconButton
      size="sm" icon="lock" iconSize={15} pressed={locked} onClick={() => flip(t('Lock lane'), id, 'locked')}
      label={locked ? t('Unlock {lane}', { lane }) : t('Lock {lane}', { lane })}
    />
  </div>
));
