import { createClip } from '../../src/core/model/clip';
import { createProject } from '../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../src/core/model/sequence';
import { replaceProject } from './core/store/edits';
import { selectClips } from './core/store/selection';

/** For tests: opens a small film and selects its first clip. */
export function openSampleFilm() {
  const project = createProject('Road trip');
  const sequence = createSequence('Fine cut', defaultSequenceSettings());
  project.sequences[sequence.id] = sequence;
  project.activeSequenceId = sequence.id;
  const [first, second] = [0, 100].map((start) => createClip({ start, duration: 100, name: `Ridge walk ${start}` }));
  sequence.videoTracks[0]!.clips.push(first!, second!);
  replaceProject(project);
  selectClips([first!.id]);
  return { project, sequence, clips: [first!, second!] as const };
}
