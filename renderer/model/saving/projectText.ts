import type { Project } from '../../../src/core/model/project';
import { parseProjectFile, serializeProject } from '../../../src/core/project/file';
import { firstFilm } from '../housekeeping/firstFilm';
import { joinPieces } from '../timeline/joinPieces';

/** The text of a project file. Large projects are written without holding up the page by `projectFileText`. */
export const toText = (project: Project, appVersion: string): string => serializeProject(project, appVersion);

/** A project whose active sequence is gone opens with its first one. */
export function fromText(text: string): Project {
  const project = parseProjectFile(text);
  if (!Object.hasOwn(project.sequences, project.activeSequenceId ?? '')) project.activeSequenceId = firstFilm(project);
  for (const sequence of Object.values(project.sequences)) joinPieces(sequence);
  return project;
}
