import type { Project } from '../../../src/core/model/project';
import type { Edit } from '../../model/store/edit';
import { applyEdit } from '../../model/store/edit';
import { allTracks } from '../../model/timeline/lookup';
import { seqOf } from '../../model/simple/lanes';
import { simpleStore } from '../store/simpleStore';

/** What a drag would do if it ended now. */
export interface Plan {
  /** Of the undo step. */
  label: string;
  edit: Edit<Project>;
  /** Plans with the same key do the same. */
  key: string;
  /** The frame to which an edge is drawn. */
  snapped?: number;
  /** The cut or the clip that gets something. */
  takesCut?: number;
  takesClip?: string;
  /** Follows the edit. */
  after?: () => void;
  /** Follows one that changed nothing. */
  refused?: () => void;
}

/** The film as a plan would leave it. */
export const filmAfter = (project: Project, { edit }: Plan): Project => applyEdit(project, edit) ?? project;

const idsOf = (project: Project) => allTracks(seqOf(project)).flatMap(({ clips }) => clips.map(({ id }) => id));

/** The clips that a film has got since. */
export function placedSince(before: Project, film: Project): ReadonlySet<string> {
  const known = new Set(idsOf(before));
  return new Set(idsOf(film).filter((id) => !known.has(id)));
}

export function carryOut({ label, edit, after, refused }: Plan): void {
  if (simpleStore.commit(label, edit)) after?.();
  else refused?.();
}
