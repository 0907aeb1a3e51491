import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { sourceStart } from '../time/clipSpeed';
import { nestedSequenceOf } from '../time/shownClip';
import { rampTime } from '../time/speedRamp';
import { captionsAtRate, putCaptions } from './captionsInStep';
import { clipEnd, shownTracks } from './lookup';

/** Where a clip of a sequence shows a frame of that, or which of its own ends is nearer. */
function placeIn(clip: Clip, around: Sequence, inside: Sequence): (frame: number) => number {
  const [outer, inner] = [around, inside].map(({ settings: { timebase: { num, den } } }) => num / den) as [number, number];
  return (frame) => Math.min(clipEnd(clip), Math.max(clip.start, Math.round(clip.start + rampTime(clip, frame * outer / inner - sourceStart(clip)))));
}

/** A sequence with all captions that its film shows: those of the scenes in it come onto its own tracks of their languages. */
export function withCaptionsInside(project: Project, sequence: Sequence, around: readonly string[] = []): Sequence {
  const whole = { ...sequence, captionTracks: sequence.captionTracks.map((track) => ({ ...track, locked: false })) };
  for (const clip of shownTracks(sequence).flatMap(({ clips }) => clips)) {
    const id = nestedSequenceOf(project, clip);
    const scene = project.sequences[id ?? ''];
    // Cameras are seen without those of their sequence. What stands still or runs backwards isn't read.
    const isRead = clip.enabled && !clip.multicam && !clip.frameHold && !clip.speed.reverse;
    if (!scene || around.includes(scene.id) || !isRead) continue;
    const seen = withCaptionsInside(project, scene, [...around, sequence.id]).captionTracks.filter(({ hidden }) => !hidden);
    const captions = seen.flatMap((track) => track.cues.map((cue) => ({ track, cue })));
    putCaptions(whole, captionsAtRate(captions, placeIn(clip, sequence, scene)).filter(({ cue }) => cue.duration > 0), 0);
  }
  return whole;
}
