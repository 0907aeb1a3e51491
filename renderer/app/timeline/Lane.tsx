import { memo, useCallback, useDeferredValue } from 'react';
import type { ReactNode } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { countUpTo } from '../../../src/core/model/bisect';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { roleOnTrack } from '../../model/simple/clips';
import { isSame } from '../../model/store/isSame';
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

/** Fewer clips are all in one stretch: one that moves on into another is made anew, and would lose the focus. */
const MANY = 100;

/** Clips that lie one after the other, placed from a common frame: what shifts them all moves only that. */
interface Stretch {
  key: string;
  start: number;
  clips: Clip[];
}

/**
 * The clips between two frames, and one more on each side, which the Tab key can reach. A stretch begins with each clip
 * whose id ends in 0, one in 36: wherever edits move them, clips stay together.
 */
function stretchesIn(clips: readonly Clip[], from: number, to: number): Stretch[] {
  const begins = ({ id }: Clip) => clips.length > MANY && id.endsWith('0');
  const stretchFrom = (clip?: Clip): Stretch => ({ key: clip?.id ?? '', start: clip?.start ?? 0, clips: [] });
  const first = Math.max(0, countUpTo(clips, from, clipEnd) - 1);
  const last = countUpTo(clips, to, (clip) => clip.start) + 1;
  const stretches = [stretchFrom(clips.slice(0, first).findLast(begins))];
  for (const clip of clips.slice(first, last)) {
    if (begins(clip)) stretches.push(stretchFrom(clip));
    stretches.at(-1)!.clips.push(clip);
  }
  return stretches;
}

/** Whether a stretch has moved as a whole, with nothing else about its clips changed. */
function hasOnlyMoved(before: Stretch, now: Stretch): boolean {
  const way = now.start - before.start;
  return before.clips.length === now.clips.length
    && now.clips.every((clip, at) => isSame({ ...before.clips[at], start: before.clips[at]!.start + way }, clip));
}

interface ClipBoxesProps {
  stretch: Stretch;
  selection: ReadonlySet<string>;
  boxOf: (clip: Clip, start: number, selected: boolean) => ReactNode;
}

const isDrawnAlike = (before: ClipBoxesProps, { stretch: { start, clips }, selection, boxOf }: ClipBoxesProps) =>
  before.boxOf === boxOf && before.stretch.start === start && before.stretch.clips.length === clips.length
  && before.stretch.clips.every((clip, at) => clip === clips[at] && before.selection.has(clip.id) === selection.has(clip.id));

/** The clips of a stretch. An edit, or another selection, leaves all alone in which nothing changes. */
const ClipBoxes = memo(({ stretch: { start, clips }, selection, boxOf }: ClipBoxesProps) => (
  clips.map((clip) => boxOf(clip, start, selection.has(clip.id)))
), isDrawnAlike);

interface StretchBoxProps extends ClipBoxesProps {
  /** Pixels. */
  perFrame: number;
}

/** A stretch. Boxes that only move with it are made anew after all is drawn: their names tell when they are seen. */
const StretchBox = memo(({ stretch, perFrame, ...boxes }: StretchBoxProps) => {
  const before = useDeferredValue(stretch);
  return (
    <div className="timeline-stretch" style={{ left: stretch.start * perFrame }}>
      <ClipBoxes stretch={hasOnlyMoved(before, stretch) ? before : stretch} {...boxes} />
    </div>
  );
}, isDrawnAlike);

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
  track, kind, name, icon, muted, top, height, items, graphics, zoom, fps, from, to, edge, selection, missing, landing, takesClip, origin,
  cut = null, takesCut, mark,
}: LaneProps) => {
  const { id, kind: medium, index, clips, hidden, locked } = track;
  const perFrame = zoom / fps;
  const boxOf = useCallback((clip: Clip, stretchStart: number, selected: boolean) => {
    const item = items[clip.itemId ?? ''];
    const left = clip.start * perFrame;
    const width = Math.max(LEAST_WIDTH, clip.duration * perFrame);
    return (
      <TimelineClip
        key={clip.id} clip={clip} item={item} role={roleOnTrack({ items, graphics }, { kind: medium, index }, clip)}
        missing={missing.has(item?.media?.path ?? '')} left={(clip.start - stretchStart) * perFrame} width={width} zoom={zoom} fps={fps}
        from={Math.max(0, from - left)} to={Math.min(width, to - left)} crossing={left < edge + STEP && left + width > edge}
        selected={selected} locked={locked} landing={landing.has(clip.id)} taking={takesClip === clip.id}
      />
    );
  }, [medium, index, locked, items, graphics, zoom, fps, perFrame, from, to, edge, missing, landing, takesClip]);
  return (
    <div className="timeline-lane" style={{ top, height }}>
      <LaneHead {...{ id, kind, icon, hidden, muted, locked }} lane={name} />
      <div className={classes('timeline-body', (hidden || (muted && medium === 'audio')) && 'is-off')} role="group" aria-label={name}>
        {origin && <span className="timeline-origin" style={{ left: origin.start * perFrame, width: origin.duration * perFrame }} />}
        {stretchesIn(clips, from / perFrame, to / perFrame).map((stretch) => (
          <StretchBox key={stretch.key} stretch={stretch} selection={selection} perFrame={perFrame} boxOf={boxOf} />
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
