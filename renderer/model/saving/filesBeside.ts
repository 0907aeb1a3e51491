import type { Project } from '../../../src/core/model/project';
import { folderOf } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { namedFiles } from '../housekeeping/namedFiles';

const missing = async (paths: readonly string[]): Promise<Set<string>> =>
  new Set(paths.length > 0 ? await invokeMain<string[]>('media:missing', [...new Set(paths)]) : []);


/** Where a file may lie that was moved with its project: in the same subfolder as before, or right beside it. */
function placesOf(file: string, folder: string): string[] {
  const [parent = '', name = ''] = file.split(/[/\\]/).slice(-2);
  return [folder + parent + folder.at(-1)! + name, folder + name];
}

/**
 * Where the lost files of a project are now, if they were moved to the folder of a file: by the paths that the project has.
 * Another film of the same name isn't taken for one: at least one file of each old folder has to be what it was.
 */
export async function filesBeside(project: Project, path: string): Promise<ReadonlyMap<string, string>> {
  const media = Object.values(project.items).flatMap((item) => (item.media?.path ? item.media : []));
  if ((await missing(media.map((file) => file.path))).size === 0) return new Map();
  const folder = folderOf(path);
  const lost = [...await missing(namedFiles(project))];
  const absent = await missing(lost.flatMap((file) => placesOf(file, folder)));
  const found = new Map(lost.flatMap((file) => {
    const place = placesOf(file, folder).find((other) => !absent.has(other));
    return place === undefined ? [] : [[file, place] as const];
  }));
  const known = media.filter(({ path: file, fingerprint }) => fingerprint && found.has(file));
  const fingerprints = await invokeMain<(string | null)[]>('media:fingerprint', known.map((file) => found.get(file.path)));
  const moved = new Set(known.filter(({ fingerprint }, i) => fingerprint === fingerprints[i]).map((file) => folderOf(file.path)));
  for (const file of known) if (!moved.has(folderOf(file.path))) found.delete(file.path);
  return found;
}
