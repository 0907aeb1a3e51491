import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { matchedFrame } from '../../model/frameGraph/matchedFrame';
import { editPoints } from '../../model/timeline/editPoints';
import type { FrameRange } from '../../model/timeline/gaps';
import { nextGap, previousGap, sequenceGaps } from '../../model/timeline/gaps';
import { allTracks, clipAt, clipEnd, findClip } from '../../model/timeline/lookup';
import { openInSource } from '../core/project/openInSource';
import { activeSequence, setPlayhead } from '../core/store/edits';
import { toast } from '../core/store/notices';
import { getState, set } from '../core/store/store';
import { goToPanel } from '../core/workspace/walkToFrame';

export type Direction = 'next' | 'previous';

/** The track that commands for a single one look at: the first that is targeted, video before sound. */
const leadingTrack = (sequence: Sequence): Track | undefined => allTracks(sequence).find((track) => track.targeted) ?? sequence.videoTracks[0];

/** The clip under the playhead on that track. */
export function clipUnderPlayhead(): Clip | undefined {
  const sequence = activeSequence();
  const track = sequence && leadingTrack(sequence);
  return track ? clipAt(track, getState().playhead) : undefined;
}

function goToGapIn(gap: FrameRange | undefined, noMore: string): void {
  if (gap) setPlayhead(gap[0]);
  else toast('info', noMore);
}

/** Moves the playhead to the next or the previous gap that all tracks share, or that of one. */
export function goToGap(direction: Direction, scope: 'sequence' | 'track'): void {
  const sequence = activeSequence();
  if (!sequence) return;
  const { playhead } = getState();
  const track = scope === 'track' ? leadingTrack(sequence) : undefined;
  if (track) {
    goToGapIn((direction === 'next' ? nextGap : previousGap)(track, playhead), t('No more gaps on {name}.', { name: track.name }));
  } else {
    const gaps = sequenceGaps(sequence);
    const gap = direction === 'next' ? gaps.find(([from]) => from > playhead) : gaps.findLast(([, to]) => to < playhead);
    goToGapIn(gap, t('No more gaps in the sequence.'));
  }
}

/** Moves the playhead to the next or the previous edit point, on the targeted tracks or, when none is, on all. */
export function goToEditPoint(direction: Direction): void {
  const sequence = activeSequence();
  if (!sequence) return;
  const { playhead } = getState();
  const targeted = allTracks(sequence).filter((track) => track.targeted);
  const points = (targeted.length ? targeted : allTracks(sequence)).flatMap(editPoints);
  const found = direction === 'next' ? points.filter((point) => point > playhead) : points.filter((point) => point < playhead);
  if (found.length) setPlayhead(direction === 'next' ? Math.min(...found) : Math.max(...found));
}

/** The clip whose menu was opened, if the playhead stands on it. */
function clickedClip(clicked: unknown): Clip | undefined {
  const { clipId } = (clicked ?? {}) as { clipId?: unknown };
  const clip = typeof clipId === 'string' ? findClip(activeSequence()!, clipId) : undefined;
  const { playhead } = getState();
  return clip && clip.start <= playhead && playhead < clipEnd(clip) ? clip : undefined;
}

/** Shows the frame under the playhead in the Source Monitor. `reverse`: the Program Monitor keeps the focus. */
export function matchFrame(reverse = false, clicked?: unknown): void {
  const sequence = activeSequence();
  if (!sequence) return;
  const { project, playhead } = getState();
  const clip = clickedClip(clicked) ?? clipUnderPlayhead();
  const match = clip && matchedFrame({ project, sequence }, clip, playhead);
  if (!match) {
    toast('info', t('No clip under the playhead on the targeted track.'));
    return;
  }
  const { itemId, frame } = match;
  openInSource(itemId);
  set(({ source }) => ({ source: { ...source, playhead: frame } }));
  if (reverse) goToPanel('program-monitor');
  toast('info', reverse ? t('Reverse match frame') : t('Match frame'));
}
