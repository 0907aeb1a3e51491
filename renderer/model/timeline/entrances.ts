import { countUpTo } from '../../../src/core/model/bisect';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { curveOf } from '../time/curve';
import { clipAt, clipEnd } from './lookup';
import { itemOf } from './shownClip';

/** Frames of a sequence: those after `from`, up to `to`. */
interface Stretch {
  from: number;
  to: number;
}

/** Frames at which something else comes into the picture inside a clip: its camera changes, or the sequence that it plays has a cut. */
function entrancesWithin(project: Project, sequence: Sequence, clip: Clip, { from, to }: Stretch, around: readonly string[]): number[] {
  const { start, multicam, frameHold } = clip;
  if (multicam) return multicam.switches.map(({ time }) => start + time);
  const nested = project.sequences[itemOf(project, clip.itemId)?.sequenceId ?? ''];
  if (!nested || around.includes(nested.id) || frameHold) return [];
  const [own, theirs] = [sequence.settings.timebase, nested.settings.timebase];
  const pace = (theirs.num * own.den) / (theirs.den * own.num);
  const { at, when } = curveOf(clip);
  const ends = [Math.max(start, from), Math.min(clipEnd(clip), to)].map((frame) => Math.floor(at(frame) * pace));
  return entrances(project, nested, { from: Math.min(...ends), to: Math.max(...ends) }, around).map((frame) => Math.ceil(when(frame / pace)));
}

/**
 * The frames of a stretch at which a picture comes into sight: a clip starts, or the transition that leads to it, another
 * camera is chosen, or a nested sequence does any of this.
 */
export function entrances(project: Project, sequence: Sequence, stretch: Stretch, around: readonly string[] = []): number[] {
  const { from, to } = stretch;
  const inside = [...around, sequence.id];
  const entrancesOn = (track: Track) => {
    const { clips, transitions } = track;
    const coming = clips.slice(countUpTo(clips, from, ({ start }) => start), countUpTo(clips, to, ({ start }) => start));
    const seen = [clipAt(track, from), ...coming].filter((clip) => clip !== undefined);
    return [...[...coming, ...transitions].map(({ start }) => start), ...seen.flatMap((clip) => entrancesWithin(project, sequence, clip, stretch, inside))];
  };
  return sequence.videoTracks.flatMap(entrancesOn).filter((frame) => frame > from && frame <= to);
}
