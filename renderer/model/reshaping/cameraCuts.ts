import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { splitClipAt } from '../cutting/cutting';
import type { EditContext, EditResult } from '../timeline/edit';
import { editResult } from '../timeline/edit';
import { editPointsOf } from '../timeline/editPoints';
import { openShot } from '../timeline/links';
import { clipAt, openClips } from '../timeline/lookup';
import { cameraChanges, multicamAngleAt } from '../timeline/multicamAngles';
import { onPlainTracks, trackEdit } from '../timeline/plainTracks';
import { partingLinks } from '../timeline/shots';

/**
 * Shows another angle from the frame on, up to the next switch: later ones stay as they were. One to the angle that is on before it isn't
 * kept. Not on a locked track.
 */
export function switchCameraAngle({ sequence }: EditContext, clipId: string, frame: number, angle: number): EditResult {
  const { clip } = openClips(sequence, [clipId])[0] ?? {};
  if (!clip?.multicam) return editResult(t('Multi-Camera'));
  const { multicam } = clip;
  const time = Math.max(0, frame - clip.start);
  const chosen = { time, angle: Math.max(0, Math.min(multicam.angleCount - 1, angle)) };
  // The key of the camera that is on already is no edit, and so nothing to undo.
  if (multicam.switches.length > 0 && multicamAngleAt(clip, clip.start + time) === chosen.angle) return editResult(t('Camera Switch'));
  const others = multicam.switches.filter((other) => other.time !== time);
  const isOn = others.findLast((other) => other.time < time)?.angle === chosen.angle;
  multicam.switches = isOn ? others : [...others, chosen].sort((a, b) => a.time - b.time);
  multicam.angle = multicam.switches[0]!.angle;
  return editResult(t('Camera Switch'));
}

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
