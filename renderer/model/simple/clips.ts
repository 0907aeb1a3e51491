import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { framesToSeconds, secondsToFrames } from '../../../src/core/time/rational';
import { isStill } from '../media/media';
import { linked } from '../timeline/links';
import { findClip, trackOfClip } from '../timeline/lookup';
import { forReading } from '../timeline/reading';
import { isThroughEdit } from '../timeline/throughEdit';
import { LANES, mainTrack } from './lanes';
import { textLayerOf } from './titles/simpleGraphic';

export { clipEnd } from '../timeline/lookup';

/** A lane's clips; together those that go on from each other. */
export function runsOf(clips: readonly Clip[]): Clip[][] {
  const runs: Clip[][] = [];
  for (const [at, clip] of clips.entries()) {
    if (at > 0 && isThroughEdit(clips[at - 1]!, clip)) runs.at(-1)!.push(clip);
    else runs.push([clip]);
  }
  return runs;
}

/** What a clip is to the panels. */
export type SimpleRole = 'text' | 'sticker' | 'music' | 'voice' | 'sound' | 'photo' | 'video' | 'overlay';

/** Whole frames of the sequence, to the nearest. */
export const frames = (sequence: Sequence, seconds: number): number => secondsToFrames(seconds, sequence.settings.timebase);
export const seconds = (sequence: Sequence, frame: number): number => framesToSeconds(frame, sequence.settings.timebase);

export { linked } from '../timeline/links';
export { allClips } from '../timeline/lookup';

export const clipById = (sequence: Sequence, id: string): Clip | undefined => findClip(sequence, id);
export const trackOf = (sequence: Sequence, id: string): Track | undefined => trackOfClip(sequence, id);

export const isMain = (sequence: Sequence, clip: Clip): boolean =>
  forReading(mainTrack(sequence).clips).some(({ id }) => id === clip.id);

/** Whether a clip lies on a locked lane, or its sound does: an edit of both would leave them out of step. */
export const isHeld = (sequence: Sequence, clip: Clip): boolean =>
  [clip, ...linked(sequence, clip)].some(({ id }) => trackOf(sequence, id)?.locked);

/** The role of a clip on a track of the simple editor's film. */
export function roleOnTrack(project: Pick<Project, 'items' | 'graphics'>, track: Pick<Track, 'kind' | 'index'> | undefined, clip: Clip): SimpleRole {
  const item = project.items[clip.itemId ?? ''];
  if (item?.kind === 'graphic') {
    const graphic = project.graphics[item.graphicId ?? ''];
    return !graphic?.layers.length || textLayerOf(graphic) ? 'text' : 'sticker';
  }
  if (track?.kind === 'audio') {
    if (track.index === LANES.music) return 'music';
    return track.index === LANES.sound ? 'sound' : 'voice';
  }
  if (track?.index !== LANES.video) return 'overlay';
  return isStill(item) ? 'photo' : 'video';
}

export const roleOf = (project: Project, sequence: Sequence, clip: Clip): SimpleRole =>
  roleOnTrack(project, trackOf(sequence, clip.id), clip);
