import { memo } from 'react';
import type { PointerEvent } from 'react';
import type { Track } from '../../../../src/core/model/sequence';
import { sequenceDuration } from '../../../model/timeline/lookup';
import { useDrag, useStore } from '../../../ui';
import { activeSequence } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { useApp, usePlayhead, useSequence } from '../../core/store/useApp';
import { stage } from './stage';
import { scrollTo, showFrom } from './view';

const percent = (share: number) => `${share * 100}%`;
/** Shares of the width that a clip and the window take at least. */
const NARROWEST = { clip: 0.002, window: 0.02 };
/** Share that is left free behind each clip. */
const GAP = 0.001;

/** Parts of the film that are told apart: more than a window has pixels. */
const PARTS = 4000;

/** The outline of what lies on any of the tracks. An hour has thousands of clips, most of them over others. */
function outlineOf(tracks: readonly Track[], length: number): string {
  const covered = new Uint8Array(PARTS + 1);
  for (const { clips } of tracks) {
    for (const { start, duration } of clips) {
      const end = start / length + Math.max(NARROWEST.clip, duration / length - GAP);
      covered.fill(1, Math.round(start / length * PARTS), Math.round(Math.min(1, end) * PARTS));
    }
  }
  let outline = '';
  for (let from = covered.indexOf(1); from >= 0;) {
    const to = covered.indexOf(0, from);
    outline += `M${from} 0H${to}V1H${from}z`;
    from = covered.indexOf(1, to);
  }
  return outline;
}

const Outline = memo(({ tracks, length }: { tracks: readonly Track[]; length: number }) => (
  <svg viewBox={`0 0 ${PARTS} 1`} preserveAspectRatio="none"><path d={outlineOf(tracks, length)} /></svg>
));

function PlayheadMark({ length }: { length: number }) {
  return <b style={{ transform: `translateX(${percent(Math.min(1, usePlayhead() / length))})` }} />;
}

type Handle = 'start' | 'end';

/** The whole film in a narrow line, with a window on what is in sight: it scrolls the lanes, and its ends zoom them. */
export function Navigator() {
  const sequence = useSequence();
  const { scale, scroll } = useApp(({ timelineView }) => timelineView);
  const width = useStore(stage, (state) => state.width);
  const follow = useDrag();
  if (!sequence) return null;
  const length = Math.max(1, sequenceDuration(sequence));
  const seen = Math.max(1, width * scale);

  const drag = (event: PointerEvent<HTMLElement>) => {
    const handle = event.target instanceof HTMLElement ? event.target.dataset.handle as Handle | undefined : undefined;
    const perPixel = length / Math.max(1, event.currentTarget.clientWidth);
    const first = scroll * scale;
    follow(event, {
      onMove({ dx }) {
        if (!activeSequence()) return;
        const moved = dx * perPixel;
        if (handle === 'start') showFrom(first + moved, (seen - moved) / Math.max(1, width));
        else if (handle === 'end') showFrom(first, (seen + moved) / Math.max(1, width));
        else scrollTo(Math.max(0, Math.min(length - seen, first + moved)) / getState().timelineView.scale);
      },
      onEnd: () => undefined,
    });
  };

  return (
    <div className="tracks-navigator" dir="ltr" aria-hidden onPointerDown={drag}>
      <Outline tracks={sequence.videoTracks} length={length} />
      <div style={{ transform: `translateX(${percent(Math.min(1 - NARROWEST.window, scroll * scale / length))})` }}>
        <span style={{ width: percent(Math.max(NARROWEST.window, Math.min(1, seen / length))) }}><u data-handle="start" /><u data-handle="end" /></span>
      </div>
      <PlayheadMark length={length} />
    </div>
  );
}
