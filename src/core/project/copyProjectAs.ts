import { deepCopy } from '../model/copy';
import type { Project } from '../model/project';
import { underName } from './underName';

/** A project to write under another name. It keeps every id. */
export function copyProjectAs(project: Project, name: string): Project {
  return { ...underName(deepCopy(project), name), path: null, dirty: false };
}
