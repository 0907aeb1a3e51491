import { memo } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { countUpTo } from '../../../src/core/model/bisect';
import type { Track } from '../../../src/core/model/sequence';
import { formatTime } from '../../bridge/formatTime';
import { classes, Icon } from '../../ui';

interface CutMarkerProps {
  /** Frame. */
  cut: number;
  /** Pixels. */
  x: number;
  time: string;
  joined: boolean;
  /** Pixels of the shorter clip beside it. */
  room: number;
  selected: boolean;
  /** The transition that is held over the timeline would land here. */
  taking: boolean;
}

/** Pixels beside a marker from which on there is room for its icon. Below, a line stands for a transition. */
const ICON_ROOM = 40;

const CutMarker = memo(({ cut, x, time, joined, room, selected, taking }: CutMarkerProps) => {
  const isSmall = room < ICON_ROOM && !selected && !taking;
  return (
    <button
      type="button" data-cut={cut} aria-pressed={selected} style={{ left: x }}
      className={classes('timeline-cut', joined && 'is-joined', isSmall && 'is-small', taking && 'is-taking')}
      aria-label={joined ? t('Transition at {time}', { time }) : t('Cut at {time}', { time })}
    >
      {joined && !isSmall && <Icon name="transition" size={14} />}
      {/* Half of a short clip is left to grab that. */}
      <span className="timeline-cut-hold" style={{ width: room / 2 }} />
    </button>
  );
});

export interface CutMarkersProps {
  /** The main lane. */
  track: Track;
  /** The selected cut. */
  selected: number | null;
  taking?: number;
  perFrame: number;
  fps: number;
  /** Pixels that are drawn. */
  from: number;
  to: number;
}

/** The cuts of the main lane. Where clips are too small for them, only transitions, by a line, and the selected one are marked. */
export function CutMarkers({ track: { clips, transitions }, selected, taking, perFrame, fps, from, to }: CutMarkersProps) {
  const joined = new Set(transitions.map(({ cutAt }) => cutAt));
  const [first, last] = [from, to].map((x) => countUpTo(clips, x / perFrame, (clip) => clip.start)) as [number, number];
  return clips.slice(first, last).flatMap(({ start }, place) => {
    const at = first + place;
    if (at === 0) return [];
    const [isSelected, isTaking, isJoined] = [start === selected, start === taking, joined.has(start)];
    const room = Math.min(clips[at - 1]!.duration, clips[at]!.duration) * perFrame;
    if (room < ICON_ROOM && !isSelected && !isTaking && !isJoined) return [];
    return (
      <CutMarker
        key={clips[at]!.id} cut={start} x={start * perFrame} time={formatTime(start / fps)} joined={isJoined} room={room}
        selected={isSelected} taking={isTaking}
      />
    );
  });
}
