import type { Project } from '../../../src/core/model/project';
import { compact } from './arrange';
import { addMissingLanes, seqOf } from './lanes';
import { advancedEdited } from './project';
import { animateTitles } from './titles/animateText';

/**
 * Derives again what follows from other settings. Runs after every edit and on every project that is opened, writes only
 * what differs, and changes nothing the second time.
 */
export function normalise(project: Project): void {
  const sequence = seqOf(project);
  addMissingLanes(sequence);
  // A project without a shape was made in the advanced editor.
  if (!project.movri?.shape && !advancedEdited(project)) project.movri = { ...project.movri, advancedEdited: true };
  if (!advancedEdited(project)) compact(sequence);
  animateTitles(project);
}
