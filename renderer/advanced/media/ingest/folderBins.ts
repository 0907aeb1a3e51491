import { newId } from '../../../../src/core/model/ids';
import type { Project } from '../../../../src/core/model/project';
import { baseName } from '../../../bridge/files';
import { addItemToBin } from '../../../model/timeline/items';

/** The names of the folders that hold a file, from the chosen one downwards. None for a file that was chosen by itself. */
export function foldersOf(path: string, chosen: readonly string[]): string[] {
  const folder = chosen.find((other) => path.startsWith(other) && /^[/\\]/.test(path.slice(other.length)));
  return folder === undefined ? [] : [baseName(folder), ...path.slice(folder.length + 1).split(/[/\\]/).slice(0, -1)];
}

/** The bin for what lies in folders of these names, within a bin. Those that it lacks are made. */
export function binForFolders(project: Project, binId: string, names: readonly string[]): string {
  return names.reduce((parent, name) => {
    const known = project.items[parent]?.children?.find((id) => project.items[id]?.kind === 'bin' && project.items[id].name === name);
    if (known !== undefined) return known;
    const id = newId('bin');
    addItemToBin({ project }, { id, kind: 'bin', name, parentId: null, children: [], createdAt: Date.now() }, parent);
    return id;
  }, project.items[binId] ? binId : project.rootBinId);
}
