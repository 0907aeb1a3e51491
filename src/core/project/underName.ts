import type { Project } from '../model/project';

/** A project under another name. Films that were named after the project go on being so, unless another film has that name by now. */
export function underName<Named extends Pick<Project, 'name'> & Partial<Project>>(project: Named, name: string): Named {
  if (project.name === name) return project;
  const { sequences, items } = project;
  const isTaken = Object.values(sequences ?? {}).some((sequence) => sequence.name === name);
  const isFilm = (id?: string | null) => !isTaken && sequences?.[id ?? '']?.name === project.name;
  const renamed = <Entry extends { name: string }>(entries: Record<string, Entry>, isMeant: (id: string, entry: Entry) => boolean) =>
    Object.fromEntries(Object.entries(entries).map(([id, entry]) => [id, isMeant(id, entry) ? { ...entry, name } : entry]));
  return {
    ...project, name,
    ...sequences && { sequences: renamed(sequences, isFilm) },
    ...items && { items: renamed(items, (_, item) => item.name === project.name && isFilm(item.sequenceId)) },
  };
}
