import type { Project } from '../../../src/core/model/project';
import type { RecentProject } from '../../../src/core/model/settings';
import { framesToSeconds } from '../../../src/core/time/rational';
import { filmLength, seqOf } from '../simple/lanes';
import { shapeOf } from '../simple/project';

/** What the list of recent projects tells of one. `thumb`: a small picture as a data URL. */
export function projectMeta(project: Project, thumb: string | null): Omit<RecentProject, 'path' | 'edited'> {
  const sequence = seqOf(project);
  const { frameWidth, frameHeight, timebase } = sequence.settings;
  return {
    name: project.name,
    shape: `${shapeOf(project)}, ${frameWidth} × ${frameHeight}`,
    seconds: framesToSeconds(filmLength(sequence), timebase),
    thumb,
  };
}
