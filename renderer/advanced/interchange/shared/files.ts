import { stripExtension } from '../../../../src/core/export/mediaExtensions';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import type { OpenFile } from '../../../bridge/exportFile';
import { openFile } from '../../../bridge/exportFile';
import type { FileFilter } from '../../core/host/hostApi';
import { host } from '../../core/host/hostAdapter';
import { activeOf, currentProject } from '../../core/store/edits';
import { withMutedPictures } from './mutedPictures';
import { withRecordedFiles } from './recordedFiles';

/** What an export writes, as it is now, and where the person wants it. */
export interface Wanted {
  project: Project;
  /** Plays files wherever several were recorded together. */
  sequence: Sequence;
  path: string;
}

/** Asks where the active sequence goes. Nothing without one, or when the person changes their mind. */
export async function askForExport(title: string, filter: FileFilter): Promise<Wanted | undefined> {
  const project = currentProject();
  const sequence = activeOf(project);
  const path = sequence && await host.dialog.save({ title, defaultPath: `${stripExtension(sequence.name)}.${filter.extensions[0]}`, filters: [filter] });
  return path ? { project, sequence: withRecordedFiles(project, withMutedPictures(sequence!)), path } : undefined;
}

/**
 * Writes a file whole or not at all, in place of an older one: the person agreed to that. Without `replace` it gets a free name
 * beside it.
 */
export async function writeWhole<Result>(path: string, write: (file: OpenFile) => Promise<Result>, replace = true): Promise<Result> {
  const file = await openFile(path);
  try {
    const result = await write(file);
    await file.finish(replace);
    return result;
  } catch (error) {
    await file.discard();
    throw error;
  }
}
