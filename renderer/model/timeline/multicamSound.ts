import type { Clip } from '../../../src/core/model/clip';
import type { Sequence } from '../../../src/core/model/sequence';
import { bondsIn } from './links';
import { allTracks, clipEnd } from './lookup';
import { enableMulticam, multicamAngleAt, multicamFrom } from './multicamAngles';
import { forReading } from './reading';

/** Frames of a clip during which one camera is chosen; without one, all are heard. */
export interface CameraPart {
  start: number;
  end: number;
  camera?: number;
}

/** What a clip of the cameras' sequence lets be seen or heard of them, from its start to its end. */
export function cameraParts(clip: Clip): CameraPart[] {
  const end = clipEnd(clip);
  if (!clip.multicam) return [{ start: clip.start, end }];
  const isSwitch = (frame: number) => frame > clip.start && frame < end && multicamAngleAt(clip, frame) !== multicamAngleAt(clip, frame - 1);
  const switches = new Set(clip.multicam.switches.map(({ time }) => clip.start + time).filter(isSwitch));
  const starts = [clip.start, ...switches];
  return starts.map((start, i) => ({ start, end: starts[i + 1] ?? end, camera: multicamAngleAt(clip, start) }));
}

/** Of frozen sequences, which don't change, what each camera sounds like. */
const known = new WeakMap<Sequence, Map<number, Sequence>>();

/** The cameras' sequence as it is heard while one of them is chosen. Sound that belongs to no camera, as a recorder's, is always there. */
export function soundOfCamera(cameras: Sequence, camera: number | undefined): Sequence {
  if (camera === undefined) return cameras;
  const found = known.get(cameras) ?? new Map<number, Sequence>();
  const { videoTracks, audioTracks } = cameras;
  const heard = found.get(camera)
    ?? { ...cameras, audioTracks: audioTracks.map((track, i) => (i === camera || i >= videoTracks.length ? track : { ...track, clips: [] })) };
  if (Object.isFrozen(cameras)) known.set(cameras, found.set(camera, heard));
  return heard;
}

/** Lets a new clip of the cameras' sequence switch between them: a picture always, a sound where it is to follow the picture. */
export function takeCameras(clip: Clip, cameras: Sequence | undefined): void {
  if (cameras?.multicamSourceId !== undefined && (clip.kind !== 'audio' || cameras.switchesSound)) enableMulticam(clip, cameras.videoTracks.length);
}

/**
 * The cameras that a sound has to play: where its picture is, those that are seen. Before and after that, it goes on with the nearest
 * one, or as it was heard when the picture was still longer.
 */
function camerasBeside(sound: Clip, picture: Clip | undefined): CameraPart[] {
  const own = cameraParts(sound);
  if (!picture) return own;
  const switchesBefore = own.some(({ start }) => start > sound.start && start <= picture.start);
  return [
    ...switchesBefore ? own.filter(({ start }) => start < picture.start) : [],
    ...cameraParts(picture),
    ...own.filter(({ start }) => start >= clipEnd(picture)),
  ];
}

/** Lets sounds that switch cameras follow the pictures that they are linked to. Runs after every edit, and writes only what differs. */
export function followCameras(sequence: Sequence, now = forReading(sequence)): void {
  if (!now.audioTracks.some(({ clips }) => clips.some(({ multicam }) => multicam))) return;
  const bondOf = bondsIn(allTracks(now));
  const pictures = now.videoTracks.flatMap(({ clips }) => clips.filter(({ multicam, linkId }) => multicam && linkId));
  for (const [row, { clips }] of now.audioTracks.entries()) {
    for (const [at, sound] of clips.entries()) {
      if (!sound.multicam) continue;
      const picture = pictures.find((other) => other.itemId === sound.itemId && bondOf(other) === bondOf(sound));
      const switches = camerasBeside(sound, picture).map(({ start, camera = 0 }) => ({ time: start - sound.start, angle: camera }));
      const beside = { ...sound, multicam: multicamFrom({ ...sound.multicam, switches }, 0) };
      const heard = cameraParts(beside).map(({ start, camera = 0 }) => ({ time: start - sound.start, angle: camera }));
      if (JSON.stringify(heard) === JSON.stringify(sound.multicam.switches)) continue;
      sequence.audioTracks[row]!.clips[at]!.multicam = { ...sound.multicam, angle: heard[0]!.angle, switches: heard };
    }
  }
}
