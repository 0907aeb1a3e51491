import { t } from '../../../packages/app-core/i18n/translator';
import type { Project } from '../model/project';
import { damagedFile } from './damage';
import { migrateInPlace } from './migrate';
import { ProjectFileError } from './projectFileError';

const MAGIC = 'corvel-video-project';
const FILE_VERSION = 1;
/** Letters at a file's beginning among which the mark stands. */
const HEAD = 100;

/** What a project file holds. Indented by two spaces, its JSON text is the file. */
export interface ProjectFileEnvelope {
  magic: string;
  /** Of the file format. */
  version: number;
  /** The program that wrote it. */
  app: { name: string; version: string };
  /** ISO 8601, UTC. */
  savedAt: string;
  /** How the advanced editor's panels were docked. Other projects can take that over; opening this one doesn't. */
  workspace?: { id: string; layout: unknown };
  project: Project;
}

export function projectFileRecord(project: Project, appVersion: string, workspace?: ProjectFileEnvelope['workspace']): ProjectFileEnvelope {
  return {
    magic: MAGIC,
    version: FILE_VERSION,
    app: { name: t('Movri Video Editor'), version: appVersion },
    savedAt: new Date().toISOString(),
    ...workspace && { workspace },
    project: { ...project, dirty: false },
  };
}

/** The text of a project file. In the window, `projectFileText` makes the same without holding up the page. */
export function serializeProject(project: Project, appVersion = '1.0.0'): string {
  return JSON.stringify(projectFileRecord(project, appVersion), null, 2);
}

/**
 * Reads a project file's text, whatever version wrote it. Throws a {@link ProjectFileError} that says what is wrong. Of a file that
 * is none of ours, it says so in the same words in every language.
 */
export function parseProjectFile(text: string): Project {
  let file: unknown;
  try {
    file = JSON.parse(text);
  } catch (error) {
    // One of ours that was cut short, as by a disk that failed.
    if (text.slice(0, HEAD).includes(`"${MAGIC}"`)) throw damagedFile('');
    throw new ProjectFileError(`Not a Movri Video Editor project: ${(error as Error).message}`);
  }
  const { magic, version, project } = (file ?? {}) as Partial<Record<keyof ProjectFileEnvelope, unknown>>;
  if (magic !== MAGIC || typeof project !== 'object' || !project) {
    throw new ProjectFileError('Not a Movri Video Editor project file.');
  }
  if (Number(version ?? 0) > FILE_VERSION) {
    throw new ProjectFileError(
      `This project was saved by a newer version of Movri Video Editor (file version ${String(version)}).`);
  }
  return migrateInPlace(project as Project, Number(version ?? FILE_VERSION));
}
