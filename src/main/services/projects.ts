import { mkdir, stat } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../../../packages/app-core/files/atomicWrite';
import { numberedPath, writeNewFile } from '../../../packages/app-core/files/freeName';
import { inTurn } from '../../../packages/app-core/files/turns';
import { t } from '../../../packages/app-core/i18n/translator';
import { diskOf } from '../../../packages/app-core/media/mediaDisks';
import { isProjectFile, PROJECT_FILE_TYPES, SIMPLE_EXTENSION } from '../../core/project/endings';
import { journalKey } from '../../core/project/journalKey';
import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';
import { reasonOf } from '../router';
import type { RecentProject } from '../settings';
import { recentProjectIn } from '../settings';
import { Backups } from './backups';
import { exists, fieldsOf, isAbsolutePath, listOf, safeFileName, textOf } from './checks';
import { collectMedia } from './collect';
import { proposedFile } from './fileDialogs';
import { Journal } from './journal';
import { foreignText, hasLostDisk, keepDigests, keepDigestsIn, openedText, readKnownFile, rememberFile, standingText } from './knownFiles';
import { readyProjectFolder } from './projectFolder';
import { renameProject } from './renameProject';

const RECENT_LIMIT = 30;

/** Whether an ending is written as the program writes it. Another file of that name may lie beside it. */
const endsExactly = (file: string) => PROJECT_FILE_TYPES.some((type) => file.endsWith(`.${type}`));

/** What became of a save. `isNew`: no file was there before. `warning`: the file is written, but something beside it failed. */
type SaveAnswer = { saved: number; path: string; isNew: boolean; warning?: string } | { changedElsewhere: true };

/** Runs work and answers null, or the words for the reason why it failed. */
async function failureOf(work: () => unknown, words: (reason: string) => string): Promise<string | null> {
  try {
    await work();
    return null;
  } catch (error) {
    return words(reasonOf(error));
  }
}

/** Saving, recovering, renaming and collecting projects. */
export function projectServices(context: MainContext): RequestHandlers {
  const { folders, settings, editor, desktop } = context;
  const backups = new Backups(path.join(folders.userData, 'backups'));
  const journal = new Journal(path.join(folders.userData, 'autosave'));
  keepDigestsIn(folders.userData);

  const changeRecent = (change: (recent: RecentProject[]) => RecentProject[]) =>
    settings.set({ recent: change(settings.get().recent).slice(0, RECENT_LIMIT) });

  /** Puts a project in front of the recent ones. Without a picture at hand it keeps the last one. */
  function listProject(file: string, meta: unknown, edited: number): void {
    const facts = fieldsOf(meta);
    const thumb = facts.thumb ?? settings.get().recent.find((project) => project.path === file)?.thumb;
    const entry = recentProjectIn({ ...facts, thumb, path: file, edited });
    if (entry) changeRecent((recent) => [entry, ...recent.filter((project) => project.path !== file)]);
  }

  /** What touches projects' files happens in the order of the requests, but waits for no other disk, which may not answer. */
  const inOrder = (handler: (payload: unknown) => Promise<unknown>) => (payload: unknown) => (
    inTurn(`projects on ${diskOf(textOf(payload) || textOf(fieldsOf(payload).path))}`, () => handler(payload))
  );

  /** Keeps what somebody else put into a project's file. Answers whether that was done since the window knew the file. */
  async function keepForeignWork(file: string): Promise<boolean> {
    const foreign = await foreignText(file);
    if (foreign) await backups.keepStanding(file, foreign, settings.get().versions);
    return foreign?.expected === true;
  }

  /**
   * Writes a project's file. `key` names the recovery copy whose work is in the file then. With `beside`, a file that
   * exists is left alone, and the project gets a numbered name next to it; the answer tells where it went. With
   * `replace` false, a file that was changed elsewhere is left alone until the person has decided. True: they chose this file.
   */
  async function save(payload: unknown, settleCopy: (file: string) => Promise<void>): Promise<SaveAnswer> {
    const { path: wanted, text, key, version, meta, beside, replace } = fieldsOf(payload);
    if (!isAbsolutePath(wanted) || !endsExactly(wanted) || typeof text !== 'string') throw new Error(t('not a project file'));
    if (beside !== true && await keepForeignWork(wanted) && replace === false) return { changedElsewhere: true };
    const folder = path.dirname(wanted);
    const isThere = await exists(wanted);
    if (!isThere && (hasLostDisk(wanted) || !await exists(folder))) {
      throw new Error(t('{folder} is not there any more. Is its disk still connected? Otherwise choose another place with “Save as…”.', { folder }));
    }
    const isNew = beside === true || !isThere;
    // Whoever saves an older version or another film over this one replaces its last state, which may be in no version.
    const takesFile = replace === true || (textOf(key) !== '' && key !== journalKey(wanted));
    const replaced = isNew ? null : await (takesFile ? standingText : openedText)(wanted).catch(() => null);
    const file = beside === true ? await writeNewFile((number) => numberedPath(wanted, number), text) : wanted;
    if (beside !== true) await atomicWrite(file, text);
    await rememberFile(file, text);
    await settleCopy(file).catch(() => undefined);
    const saved = Date.now();
    // The work is safe. What fails from here on doesn't make the save fail, and takes no room from it on a full disk.
    const unversioned = (reason: string) => t('The project is saved, but no version of it could be kept: {reason}', { reason });
    // Automatic saves make no versions, and a film that was sent or moved has none.
    const notKept = replaced && await failureOf(() => backups.keepStanding(file, replaced, settings.get().versions), unversioned);
    const noVersion = version !== false && await failureOf(() => backups.keep(file, text, settings.get().versions), unversioned);
    const notListed = Boolean(meta) && await failureOf(() => listProject(file, meta, saved),
      (reason) => t('The project is saved, but not in the list of recent projects: {reason}', { reason }));
    // All lie on one disk, and have one reason.
    return { saved, path: file, isNew, warning: notKept || noVersion || notListed || undefined };
  }

  /** A project that was only opened is a recent one too. */
  async function opened(payload: unknown) {
    const { path: file, meta } = fieldsOf(payload);
    if (!isAbsolutePath(file) || !isProjectFile(file)) throw new Error(t('not a project file'));
    listProject(file, meta, (await stat(file)).mtimeMs);
    return true;
  }

  async function renamed(payload: unknown) {
    const { path: old, name } = fieldsOf(payload);
    const newName = safeFileName(textOf(name).trim());
    if (!isAbsolutePath(old) || !isProjectFile(old) || !newName) throw new Error(t('not a project file'));
    const file = await renameProject(old, newName, [backups, journal]);
    changeRecent((recent) => recent.map((project) => (project.path === old ? { ...project, path: file, name: newName } : project)));
    return file;
  }

  async function trash(file: unknown) {
    if (!isAbsolutePath(file) || !isProjectFile(file)) throw new Error(t('not a project file'));
    if (await exists(file)) await desktop.moveToTrash(file);
    changeRecent((recent) => recent.filter((project) => project.path !== file));
    return true;
  }

  async function made(folder: string) {
    await mkdir(folder, { recursive: true });
    return folder;
  }

  const filters = () => [{ name: t('Movri Video Editor projects'), extensions: PROJECT_FILE_TYPES }];

  return {
    'project:save': (payload) => {
      const settleCopy = journal.beginSave(textOf(fieldsOf(payload).key));
      return inOrder((given) => save(given, settleCopy))(payload);
    },
    'project:read': inOrder(async (file) => {
      if (typeof file !== 'string' || !endsExactly(file)) throw new Error(t('not a project file'));
      return readKnownFile(file);
    }),
    // Whether somebody else has written the file since the window read or wrote it, or removed it.
    'project:changed': inOrder(async (file) => !await exists(textOf(file)) || (await foreignText(textOf(file)))?.expected === true),
    'project:opened': inOrder(opened),
    'project:autosave': async (payload) => {
      const { key, text } = fieldsOf(payload);
      await journal.write(textOf(key), textOf(text));
      await keepDigests().catch(() => undefined);
      return true;
    },
    'project:recoverable': (file) => journal.list(typeof file === 'string' ? file : undefined),
    'project:discardAutosave': async (key) => {
      await journal.discard(textOf(key));
      return true;
    },
    'project:versions': inOrder((file) => backups.versions(textOf(file))),
    'project:backups': inOrder(() => backups.projects()),
    'project:readVersion': (file) => backups.read(textOf(file)),
    'project:defaultDir': () => readyProjectFolder(context),
    'project:proxyDir': () => made(path.join(folders.userData, 'proxies')),
    'project:trash': inOrder(trash),
    'project:rename': inOrder(renamed),
    'project:collect': (payload) => {
      const { folder, files } = fieldsOf(payload);
      if (!isAbsolutePath(folder)) throw new Error(t('choose a folder'));
      return collectMedia(folder, listOf(files), (progress) => editor.send('progress:collect', progress));
    },
    'dialog:openProject': async () => {
      const [file] = await desktop.dialogs.open({ title: t('Open project file'), start: await readyProjectFolder(context), filters: filters() });
      return file ?? null;
    },
    'dialog:saveProject': async (name) => desktop.dialogs.save({
      title: t('Save project'),
      start: await proposedFile(context, (safeFileName(textOf(name)) || t('Untitled')) + SIMPLE_EXTENSION),
      filters: filters(),
    }),
  };
}
