import type { Project } from '../../../src/core/model/project';
import { isSame } from '../store/isSame';
import { withLaterChanges } from './laterChanges';
import { SharedText } from './sharedText';

/** Edits with the same label that follow each other faster than this are one step. Milliseconds. */
const MERGE_WINDOW = 400;
/** From an edit until it is measured: what it changed is drawn by then. Milliseconds. */
const REST = 100;
/** From the opening of a project until it is measured: a long film is drawn by then, and nobody has edited it. Milliseconds. */
const OPENING_REST = 1000;

export interface HistoryEntry {
  /** The edit's name as Undo and Redo show it. */
  label: string;
  /** Milliseconds since the epoch. */
  at: number;
  /** To undo: the project before the edit. To redo: the project after it. */
  snapshot: Project;
  /** What the step made of the snapshot, or undoing it. Whatever changes from here on is no part of the step. */
  left?: Project;
  sequenceId: string | null;
}

const entryOf = (label: string, project: Project, at = Date.now(), left?: Project): HistoryEntry =>
  ({ label, at, snapshot: project, left, sequenceId: project.activeSequenceId });

/**
 * The project before a step, or after it. What was changed since without a step stays, and so do path and name: an edit
 * changes the document, never its file.
 */
function restore({ snapshot, left }: HistoryEntry, current: Project): Project {
  const restored = left ? withLaterChanges(left, current, snapshot) : snapshot;
  const { path, name } = current;
  return restored.path === path && restored.name === name ? restored : { ...restored, path, name };
}

/**
 * Undo and redo of a project that edits replace and never change. Steps share whatever their edits left alone, so a
 * step costs only what it changed, in memory as in the budget.
 */
export class UndoHistory {
  private past: HistoryEntry[] = [];
  /** The last one is the next to redo. */
  private future: HistoryEntry[] = [];
  /** What the last push took from `future`, for `drop` to give back. */
  private futureBeforePush: HistoryEntry[] = [];
  private lastPushAt = 0;
  private lastPushLabel = '';
  private text = new SharedText();
  private preparing?: ReturnType<typeof setTimeout>;

  constructor(readonly limit = 100, readonly byteBudget = 256 * 1024 * 1024) {}

  get undoLabel(): string | undefined {
    return this.past.at(-1)?.label;
  }

  get redoLabel(): string | undefined {
    return this.future.at(-1)?.label;
  }

  /** The steps to undo, oldest first. */
  get entries(): HistoryEntry[] {
    return [...this.past];
  }

  get depth(): number {
    return this.past.length;
  }

  /** The text that the projects kept would fill, in its units. What several of them hold counts once. */
  get bytes(): number {
    return this.text.lengthOf(this.snapshots());
  }

  /** Measures the open project, so that its next edit needn't. */
  prepare(project: Project): void {
    this.text.lengthOf([...this.snapshots(), project]);
  }

  /** Measures a project that was just opened, once it is drawn, so that its first edit needn't. */
  prepareOpened(project: Project): void {
    this.prepareIn(OPENING_REST, project);
  }

  /** Measures a project that was just edited, once that is drawn. With thousands of clips moved, the person would wait for it. */
  prepareSoon(project: Project): void {
    this.prepareIn(REST, project);
  }

  private prepareIn(rest: number, project: Project): void {
    clearTimeout(this.preparing);
    this.preparing = setTimeout(() => this.prepare(project), rest);
  }

  /**
   * Keeps the project as it is before an edit. False: merged into the step before. With `deferTrim`, `commitPush` or
   * `drop` must follow. With `goesOn`, edits with the same label are one step however long they take.
   */
  push(project: Project, label: string, at = Date.now(), deferTrim = false, goesOn = false): boolean {
    this.futureBeforePush = this.future;
    this.future = [];
    const merged = label === this.lastPushLabel && (goesOn || at - this.lastPushAt < MERGE_WINDOW) && this.past.length > 0;
    this.lastPushAt = at;
    if (merged) {
      const step = this.past.at(-1)!;
      if (step.left) step.snapshot = withLaterChanges(step.left, project, step.snapshot);
      return false;
    }
    this.past.push(entryOf(label, project, at));
    this.lastPushLabel = label;
    if (!deferTrim) this.trim();
    return true;
  }

  /** What the step pushed last made of the project. Without it, undoing the step takes later changes back too. */
  finish(left: Project): void {
    const step = this.past.at(-1);
    if (step) step.left = left;
  }

  commitPush(): void {
    this.futureBeforePush = [];
    this.trim();
  }

  /** Takes back the last push, whose result was `popped`. */
  drop(popped = true): void {
    if (popped) this.past.pop();
    this.future = this.futureBeforePush;
    this.futureBeforePush = [];
    this.endMerging();
    this.lastPushAt = 0;
  }

  /** Forgets the last steps as long as undoing them would change nothing, since what they made has gone again. */
  forgetIdle(current: Project): void {
    while (this.past.length > 0 && isSame(restore(this.past.at(-1)!, current), current)) this.past.pop();
    this.endMerging();
  }

  undo(current: Project): Project | undefined {
    return this.jumpTo(this.past.length - 1, current);
  }

  redo(current: Project): Project | undefined {
    const entry = this.future.pop();
    if (!entry) return undefined;
    const restored = restore(entry, current);
    this.past.push(entryOf(entry.label, current, Date.now(), restored));
    this.endMerging();
    this.trim();
    return restored;
  }

  /** Back to the project before the step at `index` of `entries`, as if by that many single undos. */
  jumpTo(index: number, current: Project): Project | undefined {
    if (!this.past[index]) return undefined;
    let project = current;
    for (const step of this.past.splice(index).reverse()) {
      const restored = restore(step, project);
      this.future.push(entryOf(step.label, project, Date.now(), restored));
      project = restored;
    }
    this.endMerging();
    return project;
  }

  clear(): void {
    clearTimeout(this.preparing);
    this.past = [];
    this.future = [];
    this.futureBeforePush = [];
    this.text = new SharedText();
    this.endMerging();
  }

  /** Forgets the oldest steps beyond the limit and the budget. The newest always stays. */
  trim(): void {
    this.past.splice(0, this.past.length - this.limit);
    while (this.past.length > 1 && this.bytes > this.byteBudget) this.past.shift();
  }

  private snapshots(): Project[] {
    return [...this.past, ...this.future].map((entry) => entry.snapshot);
  }

  /** The next edit is a step of its own, however soon it follows one with the same label. */
  endMerging(): void {
    this.lastPushLabel = '';
  }
}
