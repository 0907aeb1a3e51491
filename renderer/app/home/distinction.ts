import { baseName } from '../../bridge/files';

export interface NamedProject {
  name: string;
  path: string;
}

const folderOf = (path: string): string => path.slice(0, -baseName(path).length - 1);

/** What tells a project from others of its name, as copies have it: its folder, or its file where they share that too. */
export function distinction({ name, path }: NamedProject, all: readonly NamedProject[]): string | undefined {
  const namesakes = all.filter((other) => other.name === name && other.path !== path);
  if (namesakes.length === 0) return undefined;
  return baseName(namesakes.some((other) => folderOf(other.path) === folderOf(path)) ? path : folderOf(path));
}
