import { useLayoutEffect, useMemo, useRef } from 'react';
import type { KeyboardEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { formatFramesAs } from '../../../../src/core/time/timecode';
import { sequenceDuration } from '../../../model/timeline/lookup';
import { classes } from '../../../ui';
import { playsIn } from '../../core/state/monitors';
import { activeSequence } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { useApp, usePlayhead, useSequence } from '../../core/store/useApp';
import { scrub } from '../../media/transport';
import { placeOf, TRACK_HEADER_WIDTH } from './geometry';
import { stage } from './stage';
import { scrollTo, showPlayhead } from './view';

const across = (x: number) => ({ transform: `translateX(${Math.round(TRACK_HEADER_WIDTH + x)}px)` });

/** Pixels between the playhead and the right edge at which the film is turned like a page, and from the left edge after that. */
const PAGE = { ahead: 20, behind: 40 };

/**
 * Keeps the playhead in sight while the film plays, in the way that the preferences choose. Whoever scrolls meanwhile sees what
 * they want to: the film is followed again once its playhead has come by and runs out of sight.
 */
class Follower {
  private scroll?: number;
  private wasSeen = false;
  private isResting = false;

  follow(): void {
    const { playhead, timelineView: { scale, scroll }, prefs: { general: { timelinePlaybackAutoScroll: way } } } = getState();
    if (way === 'no-scroll') return;
    const { width } = stage.get();
    const at = playhead / scale;
    const sequence = activeSequence();
    // Who sees the film's end sees all that is to come.
    const isEndSeen = !!sequence && sequenceDuration(sequence) / scale <= scroll + width + 1;
    const isSeen = at >= scroll && at <= scroll + width - (isEndSeen ? 0 : PAGE.ahead);
    const isSmooth = way === 'smooth-scroll' && !isEndSeen && at - scroll > width / 2 + 1;
    const isMoved = this.scroll !== undefined && this.scroll !== scroll;
    this.isResting = isMoved || (this.isResting && (isSeen ? isSmooth : !this.wasSeen));
    if (!this.isResting && (isSmooth || !isSeen)) scrollTo(isSmooth ? Math.floor(at - width / 2) : at - PAGE.behind);
    this.scroll = getState().timelineView.scroll;
    this.wasSeen = isSeen;
  }
}

/** While a hand holds something on the tracks, the film stays under it. */
const isHeld = (line: Element | null): boolean => line?.closest('.tracks-area')?.matches(':active') ?? false;

/** The line at the playhead, which arrow keys move when it has the focus. */
export function Playhead() {
  const playhead = usePlayhead();
  const view = useApp(({ timelineView }) => timelineView);
  const settings = useSequence()?.settings;
  const x = placeOf(view, playhead);
  const isPlaying = useApp(({ playback }) => playsIn('program', playback));
  const line = useRef<HTMLDivElement>(null);
  const follower = useMemo(() => (isPlaying ? new Follower() : undefined), [isPlaying]);
  useLayoutEffect(() => { if (!isHeld(line.current)) follower?.follow(); }, [playhead, follower]);
  useLayoutEffect(() => { if (!getState().playback.playing && !isHeld(line.current)) showPlayhead(); }, [playhead]);
  const step = (event: KeyboardEvent) => {
    const direction = Number(event.key === 'ArrowRight') - Number(event.key === 'ArrowLeft');
    if (!direction || event.ctrlKey || event.altKey || event.metaKey || event.shiftKey) return;
    event.preventDefault();
    scrub(playhead + direction);
  };
  return (
    <div
      ref={line} className={classes('tracks-playhead', x < 0 && 'is-away')} style={across(x)} role="slider" tabIndex={0} aria-label={t('Playhead')} aria-valuemin={0} aria-valuenow={playhead}
      aria-valuetext={settings && formatFramesAs(playhead, settings.timebase, settings.displayFormat)} onKeyDown={step}
      onFocus={() => showPlayhead()}
    />
  );
}

/** Where what is dragged snaps. */
export function SnapLine() {
  const x = useApp(({ timelineView }) => (timelineView.snapIndicator === null ? null : placeOf(timelineView, timelineView.snapIndicator)));
  return x === null || x < 0 ? null : <div className="tracks-snap" style={across(x)} />;
}
