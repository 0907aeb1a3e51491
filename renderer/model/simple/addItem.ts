import type { Clip } from '../../../src/core/model/clip';
import { createClip } from '../../../src/core/model/clip';
import { newId } from '../../../src/core/model/ids';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Track } from '../../../src/core/model/sequence';
import { generatorOfItem } from '../frameGraph/frameSource';
import { isStill } from '../media/media';
import { putClips } from '../timeline/cutting';
import { itemDurationFrames } from '../timeline/items';
import { clipEnd, trackById } from '../timeline/lookup';
import { forReading } from '../timeline/reading';
import { arrange } from './arrange';
import { frameScalingOf } from './fit';
import { addInOrder, freeStart, mainTrack, musicTrack, seqOf, voiceTrack } from './lanes';
import { addSound, speechLaneFor } from './soundRoom';

/** The first frame after the track's last clip. */
export const trackEnd = ({ clips }: Track): number => forReading(clips).reduce((end, clip) => Math.max(end, clipEnd(clip)), 0);

/** What every clip of an item has: the whole of it, in frames of the film. */
export function clipFields(project: Project, item: ProjectItem): Partial<Clip> & { duration: number } {
  const duration = Math.max(1, itemDurationFrames(project, item, seqOf(project).settings.timebase));
  const endless = isStill(item) || generatorOfItem(item) !== undefined;
  const fields = { itemId: item.id, name: item.name, duration, ...!endless && { sourceDuration: duration } };
  return item.sequenceId === undefined ? fields : { ...fields, nestedSequenceId: item.sequenceId };
}

export const isSoundOnly = ({ media }: ProjectItem): boolean => !!media && !media.video;

export interface AddOptions {
  /** Where a sound goes. Absent: after the last one of its lane. */
  frame?: number;
  /** The lane of a sound, if it isn't the music lane. */
  trackId?: string;
  /** Where in the main lane's order a picture goes. Absent: at the end. */
  index?: number;
}

/**
 * Adds a picture with its sound to the main lane, or a sound to the music lane. Answers the new clips, picture first; none
 * when that lane is locked.
 */
export function addItem(project: Project, item: ProjectItem, { frame, index, trackId = '' }: AddOptions = {}): Clip[] {
  const fields = clipFields(project, item);
  if (isSoundOnly(item)) {
    const lane = trackById(seqOf(project), trackId) ?? musicTrack(seqOf(project));
    if (lane.locked) return [];
    const sound = createClip({ ...fields, kind: 'audio', start: freeStart(lane, frame ?? trackEnd(lane), fields.duration) });
    addInOrder(lane, sound);
    return [sound];
  }
  if (mainTrack(seqOf(project)).locked) return [];
  return arrange(project, (sequence) => {
    const lane = mainTrack(sequence);
    const at = Math.max(0, Math.min(lane.clips.length, index ?? lane.clips.length));
    const placed = { ...fields, start: lane.clips[at]?.start ?? trackEnd(lane), linkId: newId('link') };
    const picture = createClip({ ...placed, kind: 'video', ...frameScalingOf(project) });
    putClips(lane, at, picture);
    if (!item.media?.audio.length) return [picture];
    const sound = createClip({ ...placed, kind: 'audio' });
    addSound(sequence, voiceTrack(sequence), sound);
    return [picture, sound];
  });
}

/**
 * Adds a recording where it was spoken: on the voice lane, or beside it where that is taken. `lead`: frames at its
 * beginning that are left out.
 */
export function addVoiceOver(project: Project, item: ProjectItem, frame: number, lead = 0): Clip {
  const fields = clipFields(project, item);
  const inPoint = Math.min(lead, fields.duration - 1);
  const clip = createClip({
    ...fields, kind: 'audio', start: Math.max(0, Math.round(frame)), inPoint, duration: fields.duration - inPoint,
  });
  addInOrder(speechLaneFor(seqOf(project), clip.start, clipEnd(clip)), clip);
  return clip;
}
