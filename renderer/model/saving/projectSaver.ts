import { t } from '../../../packages/app-core/i18n/translator';
import type { Project } from '../../../src/core/model/project';
import { projectNameOf, SIMPLE_EXTENSION } from '../../../src/core/project/endings';
import { underName } from '../../../src/core/project/underName';
import { journalKey } from '../../../src/core/project/journalKey';
import { faultIn, reportMistake } from '../../bridge/faults';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import type { AskPerson } from './askPerson';
import type { HandedProject } from './editor';
import { journalEntryText, projectFileText } from './projectFileText';
import { projectMeta } from './projectMeta';
import { toText } from './projectText';
import { discardRecoveryCopy } from './recoveryCopies';
import { inOrder, inOwnOrder, soon, writesEnded } from './writes';

const LEAST_DELAY_SECONDS = 10;

/** An editor's open project, as saving sees it. */
export interface OpenProject extends HandedProject {
  /** Counts the projects that the editor opened: what comes late compares it. */
  opening: number;
}

/** What saving asks of an editor and tells it. Each editor has a store of its own. */
export interface SavedEditor<Taken extends OpenProject = OpenProject> {
  /** Whether a pause in the work writes the project's file too, and not its recovery copy alone. */
  readonly savesInPauses: boolean;
  /** What is open now, with everything that controls still hold, such as half-typed words; null when nothing is. */
  takeProject(): Taken | null;
  /** Asks the person for the file of a project. Null when they cancel. */
  chooseFile(project: Project): Promise<string | null>;
  /** `taken` is in this file now, under this name. The editor may have gone on since, or have opened another project. */
  projectSaved(taken: Taken, file: { path: string; key: string; name: string }): void;
  /** `taken` is in its recovery copy now. */
  copyKept(taken: Taken): void;
  /** A small picture of the project for the list of recent ones, as a data URL. */
  thumbnail(): Promise<string | null>;
  /** Tells the person that something was not saved, and why. */
  complain(reason: string): void;
  /** Tells the person what failed beside a save that succeeded. */
  warn(message: string): void;
  readonly ask: AskPerson;
}

interface WriteOptions {
  /** Whether the main process keeps this state as a version. */
  version: boolean;
  /** Whether to write over what somebody else has put into the file meanwhile. */
  replace: boolean;
}

/** Somebody else has written the project's file since it was opened or saved here. Their work is kept as a version. */
class ChangedElsewhere extends Error {}

const NOTHING_TOLD = { file: [], copy: [] };

/** How project and journal texts are made; tests that run without workers hand in their own. */
export interface ProjectTexts {
  projectFileText: typeof projectFileText;
  journalEntryText: typeof journalEntryText;
}

/**
 * Sees to it that nothing of an editor's work is lost. While somebody works, a recovery copy is written one delay after
 * the first change that is in none; where the editor wants it, the project's file follows once nothing has changed for a
 * delay.
 */
export class ProjectSaver<Taken extends OpenProject = OpenProject> {
  private static version = '1.0.0';
  /** Milliseconds. */
  private static delay = 30_000;
  private static readonly editors = new Set<Pick<SavedEditor, 'takeProject'>>();
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** When the first change was made that is in no file and no copy, or last failed to get there. By the page's own clock, which nobody sets back. */
  private unkeptSince: number | undefined;
  private lastChange = 0;
  /**
   * The opening whose file takes nothing by itself: its disk hasn't answered the last save yet, or somebody else changed it and the
   * person hasn't decided.
   */
  private heldUp: number | undefined;
  /** What the last recovery copy holds: another record for each. */
  private copied: Taken | undefined;
  /** What the last save put into a file. */
  private saved: Taken['project'] | undefined;
  /** The opening whose file holds what its last version does. */
  private versioned: number | undefined;
  /** Why the file and the copy can't be written, as the person was told. Asking for a save begins anew. */
  private told: Record<'file' | 'copy', readonly string[]> = NOTHING_TOLD;

  constructor(
    private readonly editor: SavedEditor<Taken>, private readonly texts: ProjectTexts = { projectFileText, journalEntryText },
  ) {
    ProjectSaver.editors.add(editor);
  }

  /** The version of the program that files name as their writer, whichever editor saves them. */
  static setVersion(version: string): void {
    ProjectSaver.version = version;
  }

  /** Of both editors. */
  static setDelay(seconds: number): void {
    ProjectSaver.delay = Math.max(LEAST_DELAY_SECONDS, seconds) * 1000;
  }

  /** To be called after every change, and when a project with unsaved changes was opened. */
  changed(): void {
    this.lastChange = performance.now();
    this.unkeptSince ??= this.lastChange;
    this.wake(this.unkeptSince);
  }

  /** To be called when another project was opened, or none is open any more. */
  rest(): void {
    clearTimeout(this.timer);
    this.unkeptSince = undefined;
  }

  /**
   * Writes the project into its file, asking for one when it has none or for "save as". False when there is nothing to
   * save, the person cancelled, or writing failed, which the editor tells. So it does of a disk that doesn't answer; the write goes on.
   */
  async save(saveAs = false, keepVersion = true): Promise<boolean> {
    this.told = NOTHING_TOLD;
    const isSaved = await this.store(saveAs, { version: keepVersion, replace: saveAs });
    const open = this.editor.takeProject();
    // A battery that is nearly empty won't wait for the next copy.
    if (open && this.told.file.length > 0) await this.keepCopy(open);
    return isSaved;
  }

  private async store(saveAs: boolean, options: WriteOptions): Promise<boolean> {
    const asked = this.editor.takeProject();
    if (!asked) return false;
    try {
      const path = asked.path && !saveAs ? asked.path : await this.editor.chooseFile(asked.project);
      // What was on the screen when the file was named is what gets saved, also when the project is closed right after.
      const taken = this.editor.takeProject();
      if (!path || taken?.opening !== asked.opening) return false;
      const written = this.putAway(() => inOrder(path, () => {
        const now = this.present(taken);
        // While this waited, "Save as…" may have given the project another file, which holds newer work than this.
        const hasMoved = !saveAs && path === taken.path && path !== now.path;
        return hasMoved ? this.write(now, now.path!, options) : this.write(taken, path, options);
      }));
      const settled = this.settle(written, taken, options);
      if (await soon(Promise.allSettled([written]))) return await settled;
      this.heldUp = taken.opening;
      throw new Error(t('The disk does not answer. Is it still connected?'));
    } catch (error) {
      this.complain('file', error);
      return false;
    }
  }

  /** Sees to what comes of a save, however late its disk answers. */
  private async settle(written: Promise<unknown>, taken: Taken, options: WriteOptions): Promise<boolean> {
    const { copied } = this;
    await Promise.allSettled([written]);
    this.heldUp = undefined;
    try {
      await written;
      this.told = { ...this.told, file: [] };
      if (this.copied !== copied && this.copied?.opening === taken.opening) this.settleCopy(this.copied);
      // What was changed meanwhile follows in a pause.
      if (this.present(taken).dirty) this.wake(this.unkeptSince ?? this.lastChange);
      return true;
    } catch (error) {
      if (error instanceof ChangedElsewhere) return this.decide(taken, options);
      this.complain('file', error);
      return false;
    }
  }

  /** Asks where the work goes whose file holds somebody else's by now. Until that is answered, it is in its recovery copy. */
  private async decide(taken: Taken, options: WriteOptions): Promise<boolean> {
    this.heldUp = taken.opening;
    await this.keepCopy(taken);
    const isOpen = () => this.editor.takeProject()?.opening === taken.opening;
    const answer = isOpen() && await this.editor.ask<'later' | 'elsewhere' | 'here'>({
      title: t('Somebody else has saved this film'),
      text: t('{name} was saved on another computer or by another program since you opened it here. That version is kept in Backups. Where do your changes go?', {
        name: taken.project.name,
      }),
      answers: [
        { answer: 'later', label: t('Not now'), variant: 'ghost' },
        { answer: 'elsewhere', label: t('Save as…'), safe: true },
        { answer: 'here', label: t('Save over it'), variant: 'primary' },
      ],
    });
    if (!answer || answer === 'later' || !isOpen()) return false;
    return this.store(answer === 'elsewhere', { ...options, replace: true });
  }

  /** Writes a changed project into its file, or into its recovery copy while it has none or that can't be written. */
  async autosave(): Promise<void> {
    this.told = NOTHING_TOLD;
    await this.putSomewhere();
  }

  /** Writes the recovery copy at once, without waiting for the answer: the page may be about to end. */
  copyNow(): void {
    const open = this.editor.takeProject();
    if (!open?.dirty) return;
    const { project, path, key } = open;
    const text = JSON.stringify({ name: project.name, path, project: toText(project, ProjectSaver.version) });
    void invokeMain('project:autosave', { key, text }).catch(faultIn('project:autosave'));
  }

  /** Writes a project that isn't the open one into a folder, beside a file of its name that is there. Answers the path. */
  async saveBeside(project: Project, folder: string): Promise<string> {
    const name = project.name.replace(/[<>:/\\|?*"]/g, '_');
    const { path } = await invokeMain<{ path: string }>('project:save', {
      path: `${folder}${folder.includes('\\') ? '\\' : '/'}${name}${SIMPLE_EXTENSION}`,
      text: await this.texts.projectFileText(project, ProjectSaver.version),
      meta: projectMeta(project, null),
      beside: true,
    });
    return path;
  }

  private async putSomewhere(): Promise<void> {
    const open = this.editor.takeProject();
    if (!open?.dirty) return;
    // Its first save may be under way.
    if (!open.path) await writesEnded();
    else if (this.heldUp !== open.opening && await this.store(false, { version: false, replace: false })) return;
    await this.keepCopy(open);
  }

  /** A project as it is by now. Whoever leaves one closes it at once: then it is what it was, and may be in its file. */
  private present(taken: Taken): Taken {
    const open = this.editor.takeProject();
    return open?.opening === taken.opening ? open : { ...taken, dirty: taken.project !== this.saved };
  }

  private wake(since: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.keep(), Math.max(0, since + ProjectSaver.delay - performance.now()));
  }

  private async keep(): Promise<void> {
    // A save under way may put the work away, or give it another file.
    await writesEnded();
    const open = this.editor.takeProject();
    if (!open?.dirty) return;
    const { savesInPauses } = this.editor;
    if (savesInPauses && performance.now() - this.lastChange >= ProjectSaver.delay) return this.putSomewhere();
    await this.keepCopy(open);
    // The file waits for a pause.
    if (savesInPauses && open.path) this.wake(this.unkeptSince ?? this.lastChange);
  }

  private async keepCopy(taken: Taken): Promise<void> {
    try {
      await this.putAway(() => inOwnOrder(async () => {
        // A save that this waited for may have put the work away, or given it another file.
        const left = this.present(taken);
        const { project, path, key, dirty } = left;
        if (!dirty) return;
        this.copied = { ...left };
        await invokeMain('project:autosave', { key, text: await this.texts.journalEntryText(project, path, ProjectSaver.version) });
        this.editor.copyKept(left);
      }));
      this.told = { ...this.told, copy: [] };
    } catch (error) {
      this.complain('copy', error);
      this.wake(performance.now());
    }
  }

  /** Runs a write of everything that was changed so far. When it fails, all of it waits for another delay. */
  private async putAway(write: () => Promise<unknown>): Promise<void> {
    const since = this.unkeptSince;
    this.unkeptSince = undefined;
    try {
      await write();
    } catch (error) {
      if (since !== undefined) this.unkeptSince = performance.now();
      throw error;
    }
  }

  private async write(taken: Taken, path: string, options: WriteOptions): Promise<void> {
    const name = (path !== taken.path && projectNameOf(path)) || taken.project.name;
    const project = underName(taken.project, name);
    const { key, dirty, path: before } = this.present(taken);
    // Whoever saves again and again would push the older versions out with copies of this one.
    const version = options.version
      && ((dirty && taken.project !== this.saved) || path !== taken.path || this.versioned !== taken.opening);
    // While its disk didn't answer, the person may have saved the project elsewhere.
    const isLeft = () => this.present(taken).path !== before;
    const answer = await invokeMain<{ changedElsewhere?: boolean; isNew?: boolean; warning?: string }>('project:save', {
      path,
      text: await this.texts.projectFileText(project, ProjectSaver.version),
      meta: projectMeta(project, await this.thumbnail()),
      key,
      ...options,
      version,
    }).catch((error: unknown) => { if (!isLeft()) throw error; });
    if (!answer || isLeft()) return;
    const { changedElsewhere, isNew, warning } = answer;
    if (changedElsewhere) throw new ChangedElsewhere();
    if (warning) this.editor.warn(warning);
    if (isNew && path === taken.path) {
      this.editor.warn(t('The project’s file was renamed, moved or deleted meanwhile. Your work is saved in a new one: {path}', { path }));
    }
    this.editor.projectSaved(taken, { path, key: journalKey(path), name });
    this.saved = taken.project;
    this.versioned = options.version && !warning ? taken.opening : undefined;
  }

  /**
   * Sees to a copy that was made while the disk took long with a save. It may hold nothing more than the file, or be called as the project
   * was before. Of a project that was left since, it may have gone with that older work.
   */
  private settleCopy(copied: Taken): void {
    const open = [...ProjectSaver.editors].map((editor) => editor.takeProject());
    // Where it is worked on, here or in the other editor, what that copy holds is still unsaved, or newer copies follow.
    if (open.some((other) => other?.dirty && other.key === copied.key)) return;
    const left = this.present(copied);
    if (left.dirty) void this.keepCopy(left);
    if (!left.dirty || left.key !== copied.key) void discardRecoveryCopy(copied.key).catch(faultIn('project:discardAutosave'));
  }

  /** A project without a picture in the list is better than one that isn't saved. */
  private async thumbnail(): Promise<string | null> {
    try {
      return await this.editor.thumbnail();
    } catch (error) {
      reportMistake('The picture of a project', error);
      return null;
    }
  }

  /** What fails every few seconds, as on a full disk, is told once. */
  private complain(what: 'file' | 'copy', error: unknown): void {
    const reason = hostErrorMessage(error);
    if (Object.values(this.told).flat().includes(reason)) return;
    this.editor.complain(reason);
    this.told = { ...this.told, [what]: [...this.told[what], reason] };
  }
}
