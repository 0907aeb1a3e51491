import type { Clip, MulticamInfo } from '../../../src/core/model/clip';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { isSame } from '../store/isSame';
import { SLACK } from '../time/moment';
import { evenPosition } from '../time/speedRamp';
import { byStart } from './cutting';
import { bondsIn } from './links';
import { allTracks, clipEnd } from './lookup';
import { cameraChanges, enableMulticam, multicamAngleAt, multicamFrom } from './multicamAngles';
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
  const starts = [clip.start, ...cameraChanges(clip)];
  return starts.map((start, i) => ({ start, end: starts[i + 1] ?? end, camera: multicamAngleAt(clip, start) }));
}

/**
 * For each camera the tracks of its sound: those that play its recordings, wherever tracks came or went since. Where a better sound took
 * their place, the one that lies there.
 */
function soundTracksOf({ videoTracks, audioTracks }: Sequence): Track[][] {
  const own = videoTracks.map(({ clips }) => {
    const recordings = new Set(clips.map(({ itemId }) => itemId));
    return audioTracks.filter((track) => track.clips.some(({ itemId }) => itemId !== undefined && recordings.has(itemId)));
  });
  const isFilmed = (camera: number) => videoTracks[camera]!.clips.length > 0;
  return own.map((tracks, camera) => (tracks.length > 0 || !isFilmed(camera) ? tracks : audioTracks.filter((track, i) => i === camera && !own.flat().includes(track))));
}

/** The cameras' sequence in which the sound of all but one is silent. */
function withoutOthers(cameras: Sequence, camera: number): Sequence {
  const tracks = soundTracksOf(cameras);
  const others = new Set(tracks.flat().filter((track) => !tracks[camera]?.includes(track)));
  return { ...cameras, audioTracks: cameras.audioTracks.map((track) => (others.has(track) ? { ...track, clips: [] } : track)) };
}

/** Of frozen sequences, which don't change, what each camera sounds like. */
const known = new WeakMap<Sequence, Map<number, Sequence>>();

/** The cameras' sequence as it is heard while one of them is chosen. Sound that belongs to no camera, as a recorder's, is always there. */
export function soundOfCamera(cameras: Sequence, camera: number | undefined): Sequence {
  if (camera === undefined) return cameras;
  const found = known.get(cameras) ?? new Map<number, Sequence>();
  const heard = found.get(camera) ?? withoutOthers(cameras, camera);
  if (Object.isFrozen(cameras)) known.set(cameras, found.set(camera, heard));
  return heard;
}

/** Lets a new clip of the cameras' sequence switch between them: a picture always, a sound where it is to follow the picture. */
export function takeCameras(clip: Clip, cameras: Sequence | undefined): void {
  if (cameras?.multicamSourceId !== undefined && (clip.kind !== 'audio' || cameras.switchesSound)) enableMulticam(clip, cameras.videoTracks.length);
}

/** Whether a picture lies in step over a sound that goes on beneath all of it, as after a cut of the picture alone. */
const isCutAbove = (picture: Clip, sound: Clip): boolean => sound.start <= picture.start && clipEnd(picture) <= clipEnd(sound)
  && Math.abs(evenPosition(picture, sound.start) - evenPosition(sound, sound.start)) < SLACK;

/** For sounds, the pictures whose cameras they follow: the linked one, and the pieces of it that were cut off alone. In their order. */
function picturesIn(sequence: Sequence): (sound: Clip) => Clip[] {
  const bondOf = bondsIn(allTracks(sequence));
  const withSound = new Set(sequence.audioTracks.flatMap(({ clips }) => clips.flatMap((clip) => bondOf(clip) ?? [])));
  const lanes = sequence.videoTracks.map(({ clips }) => {
    const alone: Clip[] = [];
    const linked = new Map<string, Clip[]>();
    for (const clip of clips.filter(({ multicam }) => multicam)) {
      const bond = bondOf(clip) ?? '';
      if (withSound.has(bond)) linked.set(bond, [...linked.get(bond) ?? [], clip]);
      else alone.push(clip);
    }
    return { linked, alone };
  });
  return (sound) => {
    const isOfSameCameras = ({ itemId }: Clip) => itemId === sound.itemId;
    for (const { linked, alone } of lanes) {
      const own = linked.get(bondOf(sound) ?? '')?.filter(isOfSameCameras) ?? [];
      if (own.length > 0) return [...own, ...alone.filter((clip) => isOfSameCameras(clip) && isCutAbove(clip, sound))].sort(byStart);
    }
    return [];
  };
}

/**
 * The cameras that a sound has to play: where its pictures are, those that are seen. Before and after them, it goes on with the nearest
 * one, or as it was heard when there was still a picture.
 */
function camerasBeside(sound: Clip, pictures: readonly Clip[]): CameraPart[] {
  const own = cameraParts(sound);
  const [first] = pictures;
  if (!first) return own;
  const switchesBefore = own.some(({ start }) => start > sound.start && start <= first.start);
  const isCovered = (frame: number) => pictures.some((picture) => picture.start <= frame && frame < clipEnd(picture));
  const beside = own.filter(({ start }) => (start < first.start ? switchesBefore : !isCovered(start)));
  return [...beside, ...pictures.flatMap(cameraParts)].sort(byStart);
}

/** The cameras of a sound as switches, without any that it doesn't reach. */
function soundSwitches(sound: Clip, multicam: MulticamInfo, pictures: readonly Clip[]): MulticamInfo['switches'] {
  const switchesOf = (parts: readonly CameraPart[]) => parts.map(({ start, camera = 0 }) => ({ time: start - sound.start, angle: camera }));
  return switchesOf(cameraParts({ ...sound, multicam: multicamFrom({ ...multicam, switches: switchesOf(camerasBeside(sound, pictures)) }, 0) }));
}

/**
 * Lets sounds that switch cameras follow the pictures that they are linked to, once their track isn't locked. Runs after every edit, and
 * writes only what differs.
 */
export function followCameras(sequence: Sequence, now = forReading(sequence)): void {
  if (!now.audioTracks.some(({ clips }) => clips.some(({ multicam }) => multicam))) return;
  const picturesOf = picturesIn(now);
  for (const [row, { clips, locked }] of now.audioTracks.entries()) {
    for (const [at, sound] of locked ? [] : clips.entries()) {
      const { multicam } = sound;
      const switches = multicam && soundSwitches(sound, multicam, picturesOf(sound));
      if (!switches || isSame(switches, multicam.switches)) continue;
      sequence.audioTracks[row]!.clips[at]!.multicam = { ...multicam, angle: switches[0]!.angle, switches };
    }
  }
}
