import type { Project } from '../../../src/core/model/project';

const FILE = /^(?:\/|[A-Za-z]:[/\\]|\\\\).*\.\w+$/;

/** Every file that a project names: media, colour tables, mattes, pictures in titles, previews. */
export function namedFiles(project: Project): string[] {
  const files = new Set<string>();
  const look = (value: unknown): void => {
    if (typeof value === 'string') {
      if (FILE.test(value)) files.add(value);
    } else if (typeof value === 'object' && value !== null) Object.values(value).forEach(look);
  };
  look(project);
  return [...files];
}

/** The project with other files in the place of those that it names. */
export const withOtherFiles = (project: Project, files: ReadonlyMap<string, string>): Project => (
  files.size === 0 ? project : JSON.parse(JSON.stringify(project), (_, value: unknown) => (typeof value === 'string' ? files.get(value) ?? value : value)) as Project
);
