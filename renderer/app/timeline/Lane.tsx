import { memo, useMemo } from 'react';
import type { ReactNode } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { countUpTo } from '../../../src/core/model/bisect';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { roleOnTrack } from '../../model/simple/clips';
import { clipEnd } from '../../model/timeline/lookup';
import { classes, Icon } from '../../ui';
import { CutMarkers } from './CutMarker';
import type { DragView } from './dragView';
import { LaneHead } from './LaneHead';
import type { LaneView } from './lanes';
import { TimelineClip } from './TimelineClip';
import { STEP } from './useView';

/** Pixels: the smallest clip can still be seen. */
const LEAST_WIDTH = 4;

/** The clips in a stretch of the lane, and one more on each side, which the Tab key can reach. */
function clipsIn(clips: readonly Clip[], start: number, end: number): readonly Clip[] {
  const before = countUpTo(clips, start, clipEnd) - 1;
  return clips.slice(Math.max(0, before), countUpTo(clips, end, (clip) => clip.start) + 1);
}

/** Fewer clips stay together: one that moves on into another stretch is made anew, and would lose the focus. */
const MANY = 200;

/** Clips by the stretch of the lane in which they begin. */
function byStretch(clips: readonly Clip[], perFrame: number): Map<number, Clip[]> {
  const stretches = new Map<number, Clip[]>();
  for (const clip of clips) {
    const stretch = clips.length > MANY ? Math.floor(clip.start * perFrame / STEP) : 0;
    const those = stretches.get(stretch);
    if (those) those.push(clip);
    else stretches.set(stretch, [clip]);
  }
  return stretches;
}

/**
 * Makes each clip's box once. What an edit left alone then isn't even compared with how it was drawn: a whole film in sight
 * has thousands of clips.
 */
function drawnOnce(draw: (clip: Clip) => ReactNode): (clip: Clip) => ReactNode {
  const drawn = new WeakMap<Clip, ReactNode>();
  return (clip) => {
    if (!drawn.has(clip)) drawn.set(clip, draw(clip));
    return drawn.get(clip);
  };
}

interface StretchProps {
  clips: readonly Clip[];
  boxOf: (clip: Clip) => ReactNode;
}

const isSameStretch = (before: StretchProps, now: StretchProps) =>
  before.boxOf === now.boxOf && before.clips.length === now.clips.length && before.clips.every((clip, at) => clip === now.clips[at]);

/** Some of a lane's clips. An edit leaves all stretches alone but its own. */
const Stretch = memo(({ clips, boxOf }: StretchProps) => <div className="timeline-stretch">{clips.map(boxOf)}</div>, isSameStretch);

export interface LaneProps extends LaneView, Pick<Project, 'items' | 'graphics'>, Pick<DragView, 'landing' | 'takesClip'> {
  /** Pixels a second, and frames. */
  zoom: number;
  fps: number;
  /** Pixels that are drawn. */
  from: number;
  to: number;
  /** See the timeline's view. */
  edge: number;
  selection: ReadonlySet<string>;
  /** Paths of files that don't exist. */
  missing: ReadonlySet<string>;
  /** Where a clip was taken from that is in the hand. */
  origin?: DragView['origin'];
  /** For the main lane: its selected cut, the one that a transition would join, and where media will be inserted. */
  cut?: number | null;
  takesCut?: number;
  mark?: number;
}

/** A row of the timeline: its name, and those of its clips that are in sight. */
export const Lane = memo(({
  track, kind, name, icon, top, height, items, graphics, zoom, fps, from, to, edge, selection, missing, landing, takesClip, origin,
  cut = null, takesCut, mark,
}: LaneProps) => {
  const { id, kind: medium, index, clips, hidden, muted, locked } = track;
  const perFrame = zoom / fps;
  const boxOf = useMemo(() => drawnOnce((clip) => {
    const item = items[clip.itemId ?? ''];
    const left = clip.start * perFrame;
    const width = Math.max(LEAST_WIDTH, clip.duration * perFrame);
    return (
      <TimelineClip
        key={clip.id} clip={clip} item={item} role={roleOnTrack({ items, graphics }, { kind: medium, index }, clip)}
        missing={missing.has(item?.media?.path ?? '')} left={left} width={width} zoom={zoom} fps={fps}
        from={Math.max(0, from - left)} to={Math.min(width, to - left)} crossing={left < edge + STEP && left + width > edge}
        selected={selection.has(clip.id)} locked={locked} landing={landing.has(clip.id)} taking={takesClip === clip.id}
      />
    );
  }), [medium, index, locked, items, graphics, zoom, fps, perFrame, from, to, edge, selection, missing, landing, takesClip]);
  return (
    <div className="timeline-lane" style={{ top, height }}>
      <LaneHead {...{ id, kind, icon, hidden, muted, locked }} lane={name} />
      <div className={classes('timeline-body', (hidden || (muted && medium === 'audio')) && 'is-off')} role="group" aria-label={name}>
        {origin && <span className="timeline-origin" style={{ left: origin.start * perFrame, width: origin.duration * perFrame }} />}
        {[...byStretch(clipsIn(clips, from / perFrame, to / perFrame), perFrame)].map(([stretch, those]) => (
          <Stretch key={stretch} clips={those} boxOf={boxOf} />
        ))}
        {kind === 'main' && <CutMarkers {...{ track, perFrame, fps, from, to }} selected={cut} taking={takesCut} />}
        {mark !== undefined && <span className="timeline-mark" style={{ left: mark * perFrame }} />}
        {kind === 'main' && clips.length === 0 && (
          <p className="timeline-hint">
            <Icon name="plus" size={16} />
            {t('Drag clips here, or double-click a clip in Media to add it to the end.')}
          </p>
        )}
      </div>
    </div>
  );
});
