import type { Project } from '../../../src/core/model/project';
import type { RecentProject } from '../../../src/core/model/settings';
import { framesToSeconds } from '../../../src/core/time/rational';
import { shapeOfFrame } from '../simple/project';
import { sequenceDuration } from '../timeline/lookup';

/** What the list of recent projects tells of one. `thumb`: a small picture as a data URL. */
export function projectMeta(project: Project, thumb: string | null): Omit<RecentProject, 'path' | 'edited'> {
  const { name, movri } = project;
  const sequence = project.sequences[project.activeSequenceId ?? ''];
  if (!sequence) return { name, shape: '', seconds: 0, thumb };
  const { settings } = sequence;
  return {
    name,
    // What the advanced editor does to the frame, the project's own shape doesn't tell.
    shape: `${movri?.shape && !movri.advancedEdited ? movri.shape : shapeOfFrame(settings)}, ${settings.frameWidth} × ${settings.frameHeight}`,
    seconds: framesToSeconds(sequenceDuration(sequence), settings.timebase),
    thumb,
  };
}
