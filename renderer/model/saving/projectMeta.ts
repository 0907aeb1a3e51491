import type { Project, ShapeId } from '../../../src/core/model/project';
import type { SequenceSettings } from '../../../src/core/model/sequence';
import type { RecentProject } from '../../../src/core/model/settings';
import { framesToSeconds } from '../../../src/core/time/rational';
import { SHAPES } from '../simple/project';
import { sequenceDuration } from '../timeline/lookup';

/** The shape that a frame has. What the advanced editor does to it, the project's own shape doesn't tell. */
function shapeOfFrame({ frameWidth, frameHeight }: SequenceSettings): ShapeId | 'custom' {
  const ids = Object.keys(SHAPES) as ShapeId[];
  return ids.find((id) => SHAPES[id].frameWidth * frameHeight === SHAPES[id].frameHeight * frameWidth) ?? 'custom';
}

/** What the list of recent projects tells of one. `thumb`: a small picture as a data URL. */
export function projectMeta(project: Project, thumb: string | null): Omit<RecentProject, 'path' | 'edited'> {
  const { name, movri } = project;
  const sequence = project.sequences[project.activeSequenceId ?? ''];
  if (!sequence) return { name, shape: '', seconds: 0, thumb };
  const { settings } = sequence;
  return {
    name,
    shape: `${movri?.shape && !movri.advancedEdited ? movri.shape : shapeOfFrame(settings)}, ${settings.frameWidth} × ${settings.frameHeight}`,
    seconds: framesToSeconds(sequenceDuration(sequence), settings.timebase),
    thumb,
  };
}
