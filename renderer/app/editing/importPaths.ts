import { t } from '../../../packages/app-core/i18n/translator';
import { captionImportExtensions } from '../../../src/core/export/mediaExtensions';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { framesToSeconds } from '../../../src/core/time/rational';
import { baseName } from '../../bridge/files';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { mediaSource } from '../../media/reading/mediaSource';
import { damagedPhotos } from '../../media/strips/thumbnails';
import { soundTracksOf } from '../../model/media/channels';
import { addMedia, itemsByPath, readMedia } from '../../model/media/media';
import { underWay } from '../../model/saving/underWay';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import { normalise } from '../../model/simple/normalise';
import { removeItem } from '../../model/simple/removeItem';
import { setTransition, transitionAtCut, transitionIdOf } from '../../model/simple/transitions';
import { forReading } from '../../model/timeline/reading';
import { placedItemIds } from '../library/mediaItems';
import { simpleStore } from '../store/simpleStore';

/** What the program's own songs and sounds are called, by path, once they were seen in the library. */
export const builtInNames = new Map<string, string>();

/** How files come in all the same: what logos come as from who drew them, and what somebody else wrote down for the film. */
const OTHER_WAYS: readonly (readonly [files: RegExp, hint: string])[] = [
  [/\.(svg|ai|eps|pdf)$/i, t('Save drawings as PNG first.')],
  [new RegExp(`\\.(${captionImportExtensions.join('|')})$`, 'i'), t('Captions can be imported in the advanced editor.')],
];

function tellUnreadable(paths: readonly string[]): void {
  const told = t(
    '{n, plural, one {# file could not be read} other {# files could not be read}}: {names}',
    { n: paths.length, names: paths.map(baseName).join(', ') },
  );
  const hints = OTHER_WAYS.flatMap(([files, hint]) => (paths.some((path) => files.test(path)) ? hint : []));
  simpleStore.toast('error', hints.length > 0 ? `${told}. ${hints.join(' ')}` : told);
}

/** Takes an item out as if it had never come: the clips beside it are joined as they were with it. False when it stays. */
function takeOut(project: Project, id: string): boolean {
  const before = forReading(seqOf(project));
  const cut = mainTrack(before).clips.find(({ itemId }) => itemId === id)?.start ?? 0;
  const joined = transitionAtCut(before, cut);
  if (!project.items[id] || !removeItem(project, id)) return false;
  normalise(project);
  if (joined) setTransition(project, cut, transitionIdOf(joined), framesToSeconds(joined.duration, before.settings.timebase));
  return true;
}

/**
 * Photos come in without being opened. Their small pictures, which the library wants anyway, tell which are damaged: those go again, as
 * other files that can't be read don't come in at all.
 */
export async function lookAtPhotos(items: readonly ProjectItem[]): Promise<void> {
  const { opening } = simpleStore;
  const damaged: ProjectItem[] = [];
  // One at a time: somebody may play the film already.
  for (const item of items) {
    if (simpleStore.opening !== opening) return;
    damaged.push(...await damagedPhotos([item]));
  }
  if (damaged.length === 0) return;
  // Those on a card that was pulled out come back with it.
  const gone = await invokeMain<string[]>('media:missing', damaged.map(({ media }) => media!.path));
  if (simpleStore.opening !== opening) return;
  for (const { id, media } of damaged) {
    if (gone.includes(media!.path)) continue;
    // It comes while somebody works: their next undo means their own last step.
    simpleStore.takeBack((project) => takeOut(project, id));
  }
  tellUnreadable(damaged.map(({ media }) => media!.path));
}

/** Streamers record their game, their own voice and the chat side by side. Films have the same sound twice, in stereo and around. */
function tellUnheard(items: readonly ProjectItem[]): void {
  const unheard = items.filter((item) => {
    const tracks = soundTracksOf(item);
    return tracks?.every(({ length }) => length === tracks[0]!.length);
  });
  if (unheard.length === 0) return;
  const names = unheard.map(({ name }) => name).join(', ');
  simpleStore.toast('info', t('Only the first of several sound tracks is heard: {names}. The advanced editor has all of them.', { names }));
}

/** Milliseconds after which somebody wonders whether their files are coming. */
const PATIENCE = 400;

/** Says that files are on their way into a project that was opened, if it takes longer. Answers what ends that. */
function tellImporting(files: number, opening: number): () => void {
  const say = (more: number) => { if (simpleStore.opening === opening) simpleStore.set({ importing: simpleStore.get().importing + more }); };
  let told = 0;
  const timer = setTimeout(() => say(told = files), PATIENCE);
  return () => {
    clearTimeout(timer);
    if (told) say(-told);
  };
}

interface Imported {
  /** The files that were meant, also those that the project had already. */
  files: readonly string[];
  /** The new items. */
  added: ProjectItem[];
}

const NOTHING: Imported = { files: [], added: [] };

function importFiles(paths: readonly string[]): Promise<Imported> {
  const { opening } = simpleStore;
  return underWay('import', (isWanted) => readFiles(paths, isWanted), () => simpleStore.opening === opening);
}

async function readFiles(paths: readonly string[], isWanted: () => boolean): Promise<Imported> {
  const { project } = simpleStore.get();
  if (!project || paths.length === 0) return NOTHING;
  const { opening } = simpleStore;
  let end = () => {};
  try {
    const files = await invokeMain<string[]>('media:expand', paths);
    if (files.length === 0) {
      simpleStore.toast('info', t('There are no videos, photos or sound files there.'));
      return NOTHING;
    }
    end = tellImporting(files.length, opening);
    const { added, failed } = await readMedia(project, files, mediaSource, isWanted);
    if (!isWanted()) return NOTHING;
    if (failed.length) tellUnreadable(failed.map(({ path }) => path));
    for (const item of added) item.name = builtInNames.get(item.media?.path ?? '') ?? item.name;
    let fresh: string[] = [];
    simpleStore.commit(t('Import media'), (draft) => {
      fresh = addMedia(draft, added).map(({ id }) => id);
      return fresh.length > 0;
    });
    const items = simpleStore.get().project?.items;
    const imported = fresh.flatMap((id) => items?.[id] ?? []);
    tellUnheard(imported);
    void lookAtPhotos(imported);
    return { files, added: imported };
  } catch (error) {
    simpleStore.toast('error', t('The files could not be imported: {reason}', { reason: hostErrorMessage(error) }));
    return NOTHING;
  } finally {
    end();
  }
}

/** Brings files, and what folders hold, into the open project as one step. Answers the new items. */
export const importPaths = async (paths: readonly string[]): Promise<ProjectItem[]> => (await importFiles(paths)).added;

/** The items of files, and of what folders hold, in their order. Only what the project doesn't have yet is imported. */
export async function itemsOfFiles(paths: readonly string[]): Promise<ProjectItem[]> {
  const { files } = await importFiles(paths);
  const { project } = simpleStore.get();
  const items = project && itemsByPath(project);
  return [...new Set(files)].flatMap((path) => items?.get(path) ?? []);
}

/**
 * The items that come into the film with what is dropped beside the timeline. A file that the film has already was meant to come in again,
 * but one in a folder wasn't: people drop that again once it holds more.
 */
export async function itemsForFilm(paths: readonly string[]): Promise<ProjectItem[]> {
  const found = await itemsOfFiles(paths);
  const { project } = simpleStore.get();
  if (!project || found.length === 0) return [];
  const inFilm = placedItemIds(project);
  const wanted = found.filter(({ id, media }) => !inFilm.has(id) || paths.includes(media!.path));
  if (wanted.length === 0) simpleStore.toast('info', t('The film has everything in that folder already.'));
  return wanted;
}
