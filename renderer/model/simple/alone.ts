import type { Clip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import type { Project } from '../../../src/core/model/project';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import { findClip } from '../timeline/lookup';
import { takeOverTracks } from '../timeline/plainTracks';
import { forReading } from '../timeline/reading';
import { seqOf } from './lanes';

/** A clip of a lane, to be changed: where the film is no draft but plain records, a copy takes the place of a frozen one. */
export function openAt({ clips }: Track, at: number): Clip {
  const clip = clips[at]!;
  return Object.isFrozen(clip) ? clips[at] = { ...clip } : clip;
}

/** Moves a clip of a lane. */
export function putAt({ clips }: Track, at: number, start: number): void {
  const clip = clips[at]!;
  // The copy is frozen, too: the end of the edit would look for what is new in each of thousands.
  if (Object.isFrozen(clip)) clips[at] = Object.freeze({ ...clip, start });
  else clip.start = start;
}

/**
 * Runs an edit that trims, moves or removes clips as a step of its own, in a fraction of the time: on plain records instead
 * of drafts, of which it would wake thousands. It changes the clips named by `ids`, with those linked to them, and moves all
 * others by {@link putAt}. Nobody changes a clip on the same draft after it.
 */
export function alone<Result>(project: Project, ids: readonly string[], edit: (project: Project) => Result): Result {
  const now = forReading(project);
  const film = seqOf(now);
  const links = new Set(ids.flatMap((id) => findClip(film, id)?.linkId ?? []));
  const isNamed = ({ id, linkId = '' }: Clip) => ids.includes(id) || links.has(linkId);
  const copy = (track: Track): Track => ({
    ...track, clips: track.clips.map((clip) => (isNamed(clip) ? deepCopy(clip) : clip)), transitions: track.transitions.map((each) => ({ ...each })),
  });
  const edited: Sequence = { ...film, videoTracks: film.videoTracks.map(copy), audioTracks: film.audioTracks.map(copy) };
  // A title that is cut in two becomes two.
  const { items, graphics } = project;
  const result = edit({ ...now, items, graphics, sequences: { ...now.sequences, [film.id]: edited } });
  takeOverTracks(seqOf(project), film, edited);
  return result;
}
