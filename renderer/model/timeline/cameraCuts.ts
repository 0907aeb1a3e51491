import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { splitClipAt } from './cutting';
import type { EditContext, EditResult } from './edit';
import { editResult } from './edit';
import { editPointsOf } from './editPoints';
import { openShot } from './links';
import { clipAt } from './lookup';
import { cameraChanges, multicamAngleAt } from './multicamAngles';
import { onPlainTracks, trackEdit } from './plainTracks';
import { partingLinks } from './shots';

/** Cuts a clip where another camera is seen in it from that frame on, for what joins or trims two clips. Answers whether there was one. */
export const cutAtCamera = (sequence: Sequence, { id }: Track, frame: number): boolean => onPlainTracks(sequence, (plain) => {
  const track = [...plain.videoTracks, ...plain.audioTracks].find((other) => other.id === id && !other.locked);
  const clip = track && clipAt(track, frame);
  return clip !== undefined && cameraChanges(clip).includes(frame) && partingLinks(plain, () => splitClipAt(track!, clip, frame)) !== undefined;
});

/** How far a change of the camera can go: each of the two stays on for at least a frame. */
export function cameraWay(clip: Clip, frame: number, delta: number): number {
  const points = editPointsOf(clip);
  const at = points.indexOf(frame);
  if (at < 1 || at === points.length - 1) return 0;
  return Math.max(points[at - 1]! + 1, Math.min(points[at + 1]! - 1, frame + delta)) - frame;
}

/** Lets another camera take over earlier or later, as a rolling trim moves the cut between two clips. */
export const rollCameras = trackEdit(({ sequence }: EditContext, clipId: string, frame: number, delta: number): EditResult => {
  for (const { clip } of openShot(sequence, clipId)) {
    const moved = cameraWay(clip, frame, delta);
    if (moved === 0) continue;
    const chosen = { time: frame + moved - clip.start, angle: multicamAngleAt(clip, frame) };
    const [first, last] = [frame, frame + moved].sort((a, b) => a - b) as [number, number];
    // Between them may be others that nobody sees.
    const others = clip.multicam!.switches.filter(({ time }) => clip.start + time < first || clip.start + time > last);
    clip.multicam = { ...clip.multicam!, switches: [...others, chosen].sort((a, b) => a.time - b.time) };
  }
  return editResult(t('Rolling Trim'));
});
