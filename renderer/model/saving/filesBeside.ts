import type { Project } from '../../../src/core/model/project';
import { baseName, folderOf } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { namedFiles, withOtherFiles } from '../housekeeping/namedFiles';
import { titlePictures } from '../titles/pictures';
import { foundInLibrary } from './ownLibrary';

const missing = async (paths: readonly string[]): Promise<Set<string>> =>
  new Set(paths.length > 0 ? await invokeMain<string[]>('media:missing', [...new Set(paths)]) : []);

const foldersOf = (file: string): string[] => file.split(/[/\\]/).slice(0, -1);

/** Where a file lies if it moved along with another: all folders below those that differ are as they were. */
function placeAlong(file: string, from: string, to: string): string[] {
  const [was, is, folders] = [foldersOf(from), foldersOf(to), foldersOf(file)];
  while (was.length > 1 && is.length > 1 && was.at(-1) === is.at(-1)) {
    was.pop();
    is.pop();
  }
  return was.every((folder, i) => folder === folders[i]) ? [[...is, ...folders.slice(was.length), baseName(file)].join(folderOf(to).at(-1))] : [];
}

/** Where a file may lie that was moved with its project: in the same subfolder as before, or right beside it. */
function placesBeside(file: string, folder: string): string[] {
  const parent = foldersOf(file).at(-1) ?? '';
  return [folder + parent + folder.at(-1)! + baseName(file), folder + baseName(file)];
}

const mediaOf = ({ items }: Project) => Object.values(items).flatMap(({ media }) => (media?.path ? media : []));

/** The files that a project names and that are gone; none while all footage is there. */
async function lostFiles(project: Project): Promise<string[]> {
  const isAllThere = (await missing([...mediaOf(project).map((file) => file.path), ...titlePictures(project)])).size === 0;
  return isAllThere ? [] : [...await missing(namedFiles(project))];
}

/**
 * Where the lost files of a project are now, if they were moved to the folder of a file: by the paths that the project has.
 * Another film of the same name isn't taken for one: at least one file of each old folder has to be what it was. `formerly`: where
 * the file itself was. Of those that were never seen, such as an imported timeline's, the ones that moved along with it are found.
 * `gone`: the lost ones, where somebody has asked already: a disk in a network may take long with thousands.
 */
export async function filesBeside(project: Project, path: string, formerly = '', gone?: readonly string[]): Promise<ReadonlyMap<string, string>> {
  const lost = gone ?? await lostFiles(project);
  if (lost.length === 0) return new Map();
  const media = mediaOf(project);
  const folder = folderOf(path);
  const unseen = new Set(media.flatMap((file) => (file.fingerprint ? [] : file.path)));
  const placesOf = (file: string) => [
    ...formerly ? placeAlong(file, formerly, path) : [],
    ...formerly && unseen.has(file) ? [] : placesBeside(file, folder),
  ];
  const absent = await missing(lost.flatMap(placesOf));
  const places = new Map(lost.map((file) => [file, placesOf(file).filter((place) => !absent.has(place))]));
  const known = media.filter(({ path: file, fingerprint }) => fingerprint && places.get(file)?.length);
  const candidates = [...new Set(known.flatMap((file) => places.get(file.path)!))];
  const fingerprints = await invokeMain<(string | null)[]>('media:fingerprint', candidates);
  const contents = new Map(candidates.map((place, i) => [place, fingerprints[i]]));
  // Cameras give their files the same names: one of another's may lie in the likelier place.
  const same = new Map(known.flatMap(({ path: file, fingerprint }) => {
    const place = places.get(file)!.find((other) => contents.get(other) === fingerprint);
    return place === undefined ? [] : [[file, place] as const];
  }));
  const found = new Map(lost.flatMap((file) => {
    const place = same.get(file) ?? places.get(file)![0];
    return place === undefined ? [] : [[file, place] as const];
  }));
  const moved = new Set([...same.keys()].map(folderOf));
  for (const file of known) if (!moved.has(folderOf(file.path))) found.delete(file.path);
  return found;
}

/** Where the very files lay that items have now, by their places. */
export const formerPlacesOfSame = ({ items }: Project, now: Project): Map<string, string> => new Map(Object.values(now.items).flatMap(({ id, media, proxyPath }) => {
  const before = items[id];
  if (!media?.fingerprint || before?.media?.fingerprint !== media.fingerprint) return [];
  const pairs = [[before.media.path, media.path], [before.proxyPath, proxyPath]] as const;
  return pairs.flatMap(([was, is]) => (was !== undefined && is !== undefined && was !== is ? [[is, was] as const] : []));
}));

/** Where files of the project that was opened last lay when it was saved, or before a person found them, by their places now. */
const former = new Map<string, string>();

export const formerPlaces = (): ReadonlyMap<string, string> => former;

/** For a project in which a person has found files since `before`: what was rendered with them is still good. */
export function noteFound(before: Project, now: Project): void {
  for (const [is, was] of formerPlacesOfSame(before, now)) former.set(is, was);
}

function noteMoved(files: ReadonlyMap<string, string>): ReadonlyMap<string, string> {
  for (const [was, is] of files) former.set(is, was);
  return files;
}

/** Lost folders that are looked for around a project. */
const MOST_FOLDERS = 20;

/** A disk, or what a computer in the network shares. Looked for above that, a folder would be taken for another computer. */
const rootOf = (file: string): string => /^(?:\\\\[^\\]+\\[^\\]+|[^/\\]*)/.exec(file)![0];

/** Where a file may lie if it moved with a project and all that is around it: in some of its folders, below one of the project's. */
function placesAround(file: string, project: string): string[] {
  const root = rootOf(project);
  const [folders, around] = [file.slice(rootOf(file).length), project.slice(root.length)].map(foldersOf) as [string[], string[]];
  return around.flatMap((_, up) => folders.map((_folder, from) => (
    root + [...around.slice(0, around.length - up), ...folders.slice(from + 1), baseName(file)].join(folderOf(project).at(-1))
  )));
}

/**
 * A project whose files are found where they moved with it: beside it or, as one of them shows, wherever they lie among the
 * folders of a job that was moved as a whole. Music of the program itself is found where that is.
 */
export async function withMovedFiles(given: Project, path: string): Promise<Project> {
  const gone = await lostFiles(given);
  former.clear();
  const own = await foundInLibrary(gone);
  const project = withOtherFiles(given, noteMoved(own));
  const lost = gone.filter((file) => !own.has(file));
  const beside = await filesBeside(project, path, '', lost);
  const near = withOtherFiles(project, noteMoved(beside));
  const left = new Set(lost.filter((file) => !beside.has(file)));
  const ofFolders = new Map(mediaOf(near).filter((file) => file.fingerprint && left.has(file.path)).map((file) => [folderOf(file.path), file]));
  const sought = [...ofFolders.values()].slice(0, MOST_FOLDERS).map((file) => ({ file, places: placesAround(file.path, path) }));
  const absent = await missing(sought.flatMap(({ places }) => places));
  for (const { file, places } of sought) {
    const there = places.filter((place) => !absent.has(place));
    const is = there[(await invokeMain<(string | null)[]>('media:fingerprint', there)).indexOf(file.fingerprint!)];
    if (is !== undefined) return withOtherFiles(near, noteMoved(await filesBeside(near, is, file.path, [...left])));
  }
  return near;
}

/** Which of some lost pictures lie in the folder of a file, and where: by the paths under which they are sought. */
export async function picturesBeside(pictures: readonly string[], path: string): Promise<Map<string, string>> {
  const places = [...await missing(pictures)].map((picture) => [picture, folderOf(path) + baseName(picture)] as const);
  const absent = await missing(places.map(([, place]) => place));
  return new Map(places.filter(([, place]) => !absent.has(place)));
}
