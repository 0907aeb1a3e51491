import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { shownSequences } from '../timeline/items';
import { allTracks } from '../timeline/lookup';

type Films = Pick<Project, 'items' | 'sequences'>;

/** The sequences that only play inside a merged clip. */
const mergedSequences = ({ items }: Films) =>
  new Set(Object.values(items).map(({ kind, sequenceId }) => (kind === 'merged' ? sequenceId : undefined)));

/** The id of the sequence to open where none is, or the open one has gone: none that only plays inside a merged clip. */
export function firstFilm(project: Films): string | null {
  const inner = mergedSequences(project);
  return Object.keys(project.sequences).find((id) => !inner.has(id)) ?? null;
}

/** The films that a project holds: sequences with something in them that neither play in another one nor serve as a source. */
export function filmsOf(project: Project): Sequence[] {
  const inner = mergedSequences(project);
  const all = Object.values(project.sequences);
  if (all.length > 1) for (const { id } of all) for (const shown of shownSequences(project, id)) if (shown !== id) inner.add(shown);
  return all.filter((sequence) => (
    !inner.has(sequence.id) && !sequence.multicamSourceId && allTracks(sequence).some(({ clips }) => clips.length > 0)
  ));
}
