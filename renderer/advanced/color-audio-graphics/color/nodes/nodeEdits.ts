import { nodeDefaults } from '../../../../../src/core/catalogue/gradeParams';
import type { NodeGraph } from '../../../../../src/core/catalogue/nodeGraph';
import { graphOf } from '../../../../../src/core/catalogue/nodeGraph';
import type { Clip } from '../../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../../src/core/model/effects';
import { goBeforeMotions } from '../../../../model/attributes/addEffects';
import { findEffect, newEffect } from '../../../../model/effects/effects';
import { isOnPicture } from '../../../../model/effects/stages';
import { openClips } from '../../../../model/timeline/lookup';
import type { ProjectEdit } from '../../../core/store/edits';
import { getState } from '../../../core/store/store';
import type { GradeEdit } from '../target';
import { timeIn } from '../target';

export const findNodeGrade = (clip: Clip): EffectInstance | undefined => findEffect(clip, 'node-grade');

/** An edit of a clip's graph of colour nodes, which is made where there is none. Locked clips stay as they are. */
export function nodeGradeEdit(clipId: string, change: GradeEdit): ProjectEdit {
  const { playhead } = getState();
  return (_, sequence) => {
    const [placed] = sequence ? openClips(sequence, [clipId]) : [];
    if (!placed) return false;
    const { clip } = placed;
    if (!findNodeGrade(clip)) clip.effects.push(newEffect('node-grade'));
    const grade = findNodeGrade(clip)!;
    const wasOnPicture = isOnPicture(grade);
    change(grade, timeIn(clip, playhead));
    // A window on a face stays there when the picture is moved.
    if (!wasOnPicture && isOnPicture(grade)) goBeforeMotions(clip, grade);
    return true;
  };
}

/** Stores a graph. New nodes begin at their defaults, whatever one of the same id has left behind. */
export const nodeGraphEdit = (clipId: string, graph: NodeGraph): ProjectEdit => nodeGradeEdit(clipId, (grade) => {
  const before = new Set(graphOf(grade).nodes.map(({ id }) => id));
  for (const { id, kind } of graph.nodes) if (kind === 'grade' && !before.has(id)) Object.assign(grade.params, nodeDefaults(id));
  grade.params.graph = JSON.stringify(graph);
});
