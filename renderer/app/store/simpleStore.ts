import { freeze } from 'immer';
import { t } from '../../../packages/app-core/i18n/translator';
import { reserveIds } from '../../../src/core/model/ids';
import type { Project } from '../../../src/core/model/project';
import { journalKey, unsavedJournalKey } from '../../../src/core/project/journalKey';
import { framesToSeconds } from '../../../src/core/time/rational';
import { baseName } from '../../bridge/files';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { UndoHistory } from '../../model/history/undoHistory';
import { journalEntryText, projectFileText } from '../../model/saving/projectFileText';
import { fromText, toText } from '../../model/saving/projectText';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { normalise } from '../../model/simple/normalise';
import { shapeOf } from '../../model/simple/project';
import type { Edit } from '../../model/store/edit';
import { applyEdit } from '../../model/store/edit';
import type { Store } from '../../model/store/store';
import { createStore } from '../../model/store/store';
import type { SimpleExportJob, SimpleState } from './state';

const TOAST_MS = 5000;
const LEAST_AUTOSAVE_SECONDS = 10;
/** Steady work restarts the autosave's timer with every edit; this long after the first change it is saved all the same. */
const LONGEST_UNSAVED_MS = 5 * 60_000;
const EXTENSION = /\.movrivid$/i;

type ThumbSource = () => string | null | undefined | Promise<string | null | undefined>;

/** How project and journal texts are made; tests that run without workers hand in their own. */
export interface StoreTexts {
  projectFileText: typeof projectFileText;
  journalEntryText: typeof journalEntryText;
}

/** A number that the window keeps between starts, or 1 when it holds none. */
function keptNumber(name: string): number {
  try {
    const text = localStorage.getItem(name);
    const value = text === null || text.trim() === '' ? Number.NaN : Number(text);
    return Number.isFinite(value) ? value : 1;
  } catch {
    return 1;
  }
}

function initialState(): SimpleState {
  const quality = keptNumber('vyk.previewQuality');
  return {
    screen: 'home',
    page: 'projects',
    project: null,
    path: null,
    key: 'unsaved',
    dirty: false,
    savedAt: null,
    selection: [],
    cut: null,
    playhead: 0,
    playing: false,
    library: 'media',
    crop: false,
    cropShape: null,
    zoom: 60,
    snap: true,
    exports: [],
    toast: null,
    missing: [],
    mode: 'simple',
    matteVersion: 0,
    previewQuality: quality === 0.5 || quality === 0.25 ? quality : 1,
    scrubSound: keptNumber('vyk.scrubSound') === 1,
  };
}

const clipIdsOf = (project: Project): Set<string> => new Set(
  Object.values(project.sequences)
    .flatMap((sequence) => [...sequence.videoTracks, ...sequence.audioTracks])
    .flatMap((track) => track.clips.map((clip) => clip.id)),
);

/**
 * Holds the window's state outside the advanced editor, edits the open project in labelled steps, and sees to it that
 * nothing is lost: files, automatic saves and the recovery journal.
 */
export class SimpleStore implements Store<SimpleState> {
  private readonly store = createStore(initialState());
  readonly get = this.store.get;
  readonly set = this.store.set;
  readonly subscribe = this.store.subscribe;

  private history = new UndoHistory(200);
  private opened = 0;
  private version = '1.0.0';
  private thumbSource: ThumbSource | null = null;
  private autosaveMs = 30_000;
  private autosaveTimer: ReturnType<typeof setTimeout> | undefined;
  private unsavedSince: number | undefined;
  private lastWrite: Promise<unknown> = Promise.resolve();
  private readonly pending = new Set<() => void>();
  private readonly openingListeners = new Set<(project: Project) => void>();

  constructor(private readonly texts: StoreTexts = { projectFileText, journalEntryText }) {}

  /**
   * The number of the present opening. Whatever waits (an import, a save, a tool) remembers it, and is dropped when
   * another project was opened or this one closed meanwhile.
   */
  get opening(): number {
    return this.opened;
  }

  /** Called with every project that is opened, once it is in the state. */
  whenOpened(listener: (project: Project) => void): () => void {
    this.openingListeners.add(listener);
    return () => { this.openingListeners.delete(listener); };
  }

  open(given: Project, path: string | null, options: { key?: string; dirty?: boolean } = {}): void {
    this.opened++;
    this.history = new UndoHistory(200);
    reserveIds(given);
    // Frozen and measured now, so that the first edit needn't.
    const project = freeze(applyEdit(given, normalise)!, true);
    this.history.prepare(project);
    this.set({
      screen: 'editor',
      mode: 'simple',
      project,
      path,
      key: options.key ?? (path ? journalKey(path) : unsavedJournalKey(project.id)),
      dirty: options.dirty ?? false,
      savedAt: path ? Date.now() : null,
      selection: [],
      cut: null,
      playhead: 0,
      library: 'media',
      crop: false,
      missing: [],
      ...this.labels(),
    });
    this.unsavedSince = undefined;
    this.scheduleAutosave();
    for (const listener of this.openingListeners) listener(project);
  }

  /** One undoable step. False, and no trace, when no project is open or the edit returns false. */
  commit(label: string, edit: Edit<Project>): boolean {
    const { project, playhead } = this.get();
    if (!project) return false;
    const edited = applyEdit(project, edit, normalise);
    if (!edited) return false;
    this.history.push(project, label);
    this.set({
      project: edited,
      dirty: true,
      playhead: Math.max(0, Math.min(playhead, filmLength(seqOf(edited)) - 1)),
      ...this.labels(),
    });
    this.scheduleAutosave();
    return true;
  }

  undo(): void {
    this.applyPendingEdits();
    this.step((current) => this.history.undo(current));
  }

  redo(): void {
    this.applyPendingEdits();
    this.step((current) => this.history.redo(current));
  }

  /** A control that still holds a change (typed text) registers here how to commit it; the answer ends that. */
  holdEdit(apply: () => void): () => void {
    this.pending.add(apply);
    return () => { this.pending.delete(apply); };
  }

  /** Commits what controls still hold. Runs before saves, exports and changes of screen. */
  applyPendingEdits(): void {
    for (const apply of Array.from(this.pending)) apply();
  }

  setVersion(version: string): void {
    this.version = version;
  }

  setThumbSource(source: ThumbSource | null): void {
    this.thumbSource = source;
  }

  setAutosaveSeconds(seconds: number): void {
    this.autosaveMs = Math.max(LEAST_AUTOSAVE_SECONDS, seconds) * 1000;
  }

  /** Writes a changed project into its file, or into the recovery journal while it has none or that can't be written. */
  async autosave(): Promise<void> {
    this.applyPendingEdits();
    const { project, path, key, dirty } = this.get();
    if (!project || !dirty) return;
    const opening = this.opened;
    if (path && await this.save(false, false)) return;
    try {
      await this.inOrder(async () => invokeMain('project:autosave', {
        key, text: await this.texts.journalEntryText(project, path, this.version),
      }));
      if (this.opened !== opening) return;
      this.unsavedSince = undefined;
      if (!path) this.set({ savedAt: Date.now() });
    } catch (error) {
      if (!path) this.reportSaving(error);
    }
  }

  /** Writes the recovery copy at once, without waiting for the answer: the page may be about to end. */
  journalNow(): void {
    const { project, path, key, dirty } = this.get();
    if (!project || !dirty) return;
    const text = JSON.stringify({ name: project.name, path, project: toText(project, this.version) });
    void invokeMain('project:autosave', { key, text }).catch(() => undefined);
  }

  /** Removes the open project's recovery copy, after any that is still being written. */
  discardRecoveryCopy(): void {
    const { key } = this.get();
    void this.inOrder(() => invokeMain('project:discardAutosave', key)).catch(() => undefined);
  }

  /**
   * Writes the project into its file, asking for one when it has none or for "save as". False when there is nothing to
   * save, the person cancelled, or writing failed, which a toast tells.
   */
  async save(saveAs = false, keepVersion = true): Promise<boolean> {
    this.applyPendingEdits();
    const { path: oldPath, project, key } = this.get();
    if (!project) return false;
    const opening = this.opened;
    try {
      let path = oldPath;
      if (!path || saveAs) {
        const chosen = await invokeMain<string | null>('dialog:saveProject', project.name);
        if (!chosen || this.opened !== opening) return false;
        path = EXTENSION.test(chosen) ? chosen : `${chosen}.movrivid`;
      }
      const name = path === oldPath ? undefined : baseName(path).replace(EXTENSION, '') || undefined;
      // What was on the screen when the file was named is what gets saved, also when the project is closed right after.
      const taken = { project: this.get().project ?? project, key, opening };
      return await this.inOrder(() => this.write(path, name, keepVersion, taken));
    } catch (error) {
      this.reportSaving(error);
      return false;
    }
  }

  /** Writes a project that isn't the open one into a folder, beside a file of its name that is there. Answers the path. */
  async saveBeside(project: Project, folder: string): Promise<string> {
    const name = project.name.replace(/[<>:/\\|?*"]/g, '_');
    const { path } = await invokeMain<{ path: string }>('project:save', {
      path: `${folder}${folder.includes('\\') ? '\\' : '/'}${name}.movrivid`,
      text: await this.texts.projectFileText(project, this.version),
      meta: this.factsOf(project),
      beside: true,
    });
    return path;
  }

  /** Opens a `.movrivid` file. Fails with the reason when it can't be read; the open project then stays. */
  async load(path: string): Promise<void> {
    const project = fromText(await invokeMain<string>('project:read', path));
    this.open(project, path);
  }

  /** Hands the project to the other editor. */
  setMode(mode: 'simple' | 'advanced', given?: Project, dirty?: boolean): void {
    this.applyPendingEdits();
    const state = this.get();
    const source = given ?? state.project;
    if (!source) return;
    const project = { ...source, movri: { ...source.movri, mode } };
    if (mode === 'simple') {
      this.open(project, state.path, { dirty: dirty ?? state.dirty, key: state.key });
      this.set({ mode });
    } else {
      this.set({ mode, project, dirty: dirty ?? state.dirty });
    }
    this.scheduleAutosave();
  }

  /** Back to the home screen, without a project. */
  close(): void {
    clearTimeout(this.autosaveTimer);
    this.opened++;
    this.history.clear();
    this.set({ screen: 'home', project: null, path: null, dirty: false, selection: [], playing: false });
  }

  toast(kind: 'info' | 'error', text: string): void {
    const toast = { kind, text };
    this.set({ toast });
    setTimeout(() => { if (this.get().toast === toast) this.set({ toast: null }); }, TOAST_MS);
  }

  updateExport(id: string, patch: Partial<SimpleExportJob>): void {
    this.set({ exports: this.get().exports.map((job) => (job.id === id ? { ...job, ...patch } : job)) });
  }

  private labels(): Pick<SimpleState, 'undoLabel' | 'redoLabel'> {
    return { undoLabel: this.history.undoLabel, redoLabel: this.history.redoLabel };
  }

  private step(take: (current: Project) => Project | undefined): void {
    const { project: current, selection } = this.get();
    const project = current && take(current);
    if (!project) return;
    const ids = clipIdsOf(project);
    this.set({ project, dirty: true, selection: selection.filter((id) => ids.has(id)), ...this.labels() });
    this.scheduleAutosave();
  }

  private scheduleAutosave(): void {
    clearTimeout(this.autosaveTimer);
    const { project, dirty, mode } = this.get();
    if (!project || !dirty || mode !== 'simple') return;
    this.unsavedSince ??= Date.now();
    const latest = this.unsavedSince + Math.max(this.autosaveMs, LONGEST_UNSAVED_MS);
    const delay = Math.max(0, Math.min(this.autosaveMs, latest - Date.now()));
    this.autosaveTimer = setTimeout(() => void this.autosave(), delay);
  }

  /** Writes follow each other: a text that took longer to make never lands on a newer one. */
  private inOrder<Result>(write: () => Promise<Result>): Promise<Result> {
    const result = this.lastWrite.then(write);
    this.lastWrite = result.catch(() => undefined);
    return result;
  }

  private async write(
    path: string, name: string | undefined, keepVersion: boolean, taken: { project: Project; key: string; opening: number },
  ): Promise<boolean> {
    const written = name && name !== taken.project.name ? { ...taken.project, name } : taken.project;
    const text = await this.texts.projectFileText(written, this.version);
    await invokeMain('project:save', { path, text, version: keepVersion, meta: await this.metaOf(written) });
    const key = journalKey(path);
    const { project } = this.get();
    if (this.opened === taken.opening && project) {
      // An edit that came meanwhile isn't in the file: the project stays changed.
      const edited = project !== taken.project;
      this.set({
        project: edited ? { ...project, name: written.name } : written,
        path,
        key,
        dirty: edited,
        savedAt: Date.now(),
      });
      this.unsavedSince = undefined;
      this.scheduleAutosave();
    }
    if (taken.key !== key) await invokeMain('project:discardAutosave', taken.key);
    return true;
  }

  private factsOf(project: Project) {
    const sequence = seqOf(project);
    const { frameWidth, frameHeight, timebase } = sequence.settings;
    return {
      name: project.name,
      shape: `${shapeOf(project)}, ${frameWidth} × ${frameHeight}`,
      seconds: framesToSeconds(filmLength(sequence), timebase),
    };
  }

  private async metaOf(project: Project) {
    let thumb: string | null = null;
    try {
      thumb = (await this.thumbSource?.()) ?? null;
    } catch {
      // A project without a picture in the list is better than one that isn't saved.
    }
    return { ...this.factsOf(project), thumb };
  }

  private reportSaving(error: unknown): void {
    this.toast('error', t('The project could not be saved: {reason}', { reason: hostErrorMessage(error) }));
  }
}

export const simpleStore = new SimpleStore();
