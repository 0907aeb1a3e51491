import { freeze } from 'immer';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Keyframe } from '../../../../src/core/model/animation';
import type { Mask } from '../../../../src/core/model/effects';
import type { Sequence } from '../../../../src/core/model/sequence';
import { findMask } from '../../../model/effects/effects';
import { showsTheSame } from '../../../model/effects/measured';
import { findClip } from '../../../model/timeline/lookup';
import { forReading } from '../../../model/timeline/reading';
import { actsOnSource } from '../../../model/effects/stages';
import { maskOffsetAt, maskPointsAt } from '../../../render/masks/mask';
import { placeInPicture } from '../../../model/frameGraph/placement';
import { activeOf, currentProject } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { analyse, TRACKING } from './analysis';
import type { Direction, Point } from './follow';
import { effectsFrom, filmOf, follow, frameOf, lying, seenAt } from './follow';

/** The mask's movement with a new part of it, in the order in which it was followed, and whatever lies outside that part. */
function withPart(mask: Mask, part: readonly Keyframe<number[]>[]): Keyframe<number[]>[] {
  const [from, to] = [part[0]!.time, part.at(-1)!.time];
  const others = forReading(mask.keyframes?.offset ?? []).filter(({ time }) => time < Math.min(from, to) || time > Math.max(from, to));
  return [...others, ...part].sort((a, b) => a.time - b.time);
}

/** Lets a mask follow what it lies on, from the playhead to the clip's end or its start. */
export async function trackMask(clipId: string, effectId: string, maskId: string, direction: Direction): Promise<void> {
  const project = currentProject();
  const sequence = activeOf(project);
  const clip = sequence && findClip(sequence, clipId);
  const found = clip && findMask(clip, effectId, maskId);
  if (!sequence || !clip || !found?.mask.points.length) return;
  const { effect, mask } = found;
  const start = Math.max(0, Math.min(clip.duration - 1, getState().playhead - clip.start));
  const film = filmOf({ project, sequence, clip }, start);
  if (!film) {
    toast('warning', t('Only video clips can be tracked.'));
    return;
  }
  const later = effectsFrom(clip, effectId);
  const find = (now: Sequence) => {
    const owner = findClip(now, clipId);
    return owner && findMask(owner, effectId, maskId);
  };
  await analyse(maskId, TRACKING, find, async (keep, watch) => {
    const length = direction === 'forward' ? clip.duration - start : start + 1;
    // An effect on the source itself has its masks there, too.
    const isOnSource = actsOnSource(effect);
    const corners = maskPointsAt(mask, start).map((point) => (isOnSource ? point : placeInPicture(lying(film, start, later), point)));
    const followed = await follow(film, { corners, start, direction, length, margin: [1, 1], smallest: 12 }, watch);
    if (!followed) return undefined;
    const { path, count } = followed;
    const base = maskOffsetAt(mask, start);
    const onMask = (place: Point, i: number) => (isOnSource ? place : seenAt(film, frameOf(start, direction, i), place, later));
    const origin = onMask(path[0]!, 0);
    const part = path.map((place, i): Keyframe<number[]> => {
      const [x, y] = onMask(place, i);
      return { time: frameOf(start, direction, i), value: [base[0] + x - origin[0], base[1] + y - origin[1]], interpolation: 'linear' };
    });
    const label = direction === 'forward' ? t('Track Mask Forward') : t('Track Mask Backward');
    const isKept = keep(label, (_, now) => {
      const owner = now && findClip(now, clipId);
      const moved = owner && findMask(owner, effectId, maskId)?.mask;
      if (!moved || !showsTheSame(owner, clip)) return false;
      moved.keyframes = { ...moved.keyframes, offset: freeze(withPart(moved, part), true) };
      moved.tracked = true;
      return true;
    });
    if (!isKept) return undefined;
    if (path.length < count) {
      toast('warning', t('The tracker lost the target; the keyframes stop where it was last sure.'), t('{keep} of {path} frames tracked', { keep: path.length, path: count }));
    } else toast('success', t('Tracked {path} frames.', { path: count }));
    return undefined;
  });
}
