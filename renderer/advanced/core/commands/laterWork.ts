import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { activeSequence, adjustProject, mutate, projectCheckpoint } from '../store/edits';
import { tellFailure } from '../store/notices';

/** Where work that takes its time belongs, whatever the person opens meanwhile. */
export interface WorkPlace {
  /** Whether its project is still open. */
  isOpen(): boolean;
  /**
   * One step in that project and that sequence, active or not. Look records up by id, and return false when they are gone.
   * Answers false when there was no step.
   */
  mutate(label: string, edit: (project: Project, sequence: Sequence | null) => unknown): boolean;
  /**
   * For what nobody waits for, as copies of files that are made in the background: no step in that project. The next undo is the
   * person's own last one, and what they have undone can still be redone.
   */
  adjust(edit: (project: Project) => unknown): void;
}

function placeOfWork(): WorkPlace {
  const { session } = projectCheckpoint();
  const sequenceId = activeSequence()?.id;
  const isOpen = () => projectCheckpoint().session === session;
  return {
    isOpen,
    mutate: (label, edit) => isOpen() && mutate(label, (project) => {
      const sequence = sequenceId === undefined ? null : project.sequences[sequenceId];
      return sequence === undefined ? false : edit(project, sequence);
    }),
    adjust(edit) { if (isOpen()) adjustProject(edit); },
  };
}

/**
 * For work that goes on after its dialog has closed. Its result finds its place or vanishes, and its failure is told to the
 * person; `what` names it there should the program itself be at fault.
 *
 *     void workOn('replace-footage', async (place) => {
 *       const media = await host.media.probe(path);
 *       if (place.mutate(t('Replace Footage'), (project) => setItemMedia(project, itemId, media))) toast('success', …);
 *     });
 */
export async function workOn(what: string, work: (place: WorkPlace) => Promise<unknown>): Promise<void> {
  try {
    await work(placeOfWork());
  } catch (error) {
    tellFailure(what, error);
  }
}
