import { createClip } from '../../../../src/core/model/clip';
import type { Project } from '../../../../src/core/model/project';
import { createProject } from '../../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../../src/core/model/sequence';

/** For tests: a film of pictures with their sounds, "a", "b" and so on, one after the other; lengths in frames. */
export function testFilm(...lengths: number[]): Project {
  const project = createProject('Film');
  const sequence = createSequence('Cut', defaultSequenceSettings(), 3, 3);
  let start = 0;
  for (const [at, duration] of lengths.entries()) {
    const name = String.fromCharCode(97 + at);
    for (const track of [sequence.videoTracks[0]!, sequence.audioTracks[0]!]) {
      track.clips.push(createClip({
        id: `${name} ${track.kind}`, name, kind: track.kind, start, duration, inPoint: 100, sourceDuration: 1000, linkId: name,
      }));
    }
    start += duration;
  }
  project.sequences[sequence.id] = sequence;
  project.activeSequenceId = sequence.id;
  return project;
}
