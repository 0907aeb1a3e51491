import type { Project } from '../../../src/core/model/project';
import { parseProjectFile, serializeProject } from '../../../src/core/project/file';

/** The text of a project file. Large projects are written without holding up the page by `projectFileText`. */
export const toText = (project: Project, appVersion: string): string => serializeProject(project, appVersion);

/** A project whose active sequence is gone opens with its first one. */
export function fromText(text: string): Project {
  const project = parseProjectFile(text);
  const ids = Object.keys(project.sequences);
  if (!ids.includes(project.activeSequenceId ?? '')) project.activeSequenceId = ids[0] ?? null;
  return project;
}
