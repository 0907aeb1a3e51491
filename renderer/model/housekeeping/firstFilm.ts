import type { Project } from '../../../src/core/model/project';

/** The id of the sequence to open where none is, or the open one has gone: none that only plays inside a merged clip. */
export function firstFilm({ items, sequences }: Pick<Project, 'items' | 'sequences'>): string | null {
  const inner = new Set(Object.values(items).map(({ kind, sequenceId }) => (kind === 'merged' ? sequenceId : undefined)));
  return Object.keys(sequences).find((id) => !inner.has(id)) ?? null;
}
