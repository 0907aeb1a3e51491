import type { Project } from '../../../src/core/model/project';
import { SharedText } from './sharedText';

/** Edits with the same label that follow each other faster than this are one step. Milliseconds. */
const MERGE_WINDOW = 400;

export interface HistoryEntry {
  /** The edit's name as Undo and Redo show it. */
  label: string;
  /** Milliseconds since the epoch. */
  at: number;
  /** To undo: the project before the edit. To redo: the project after it. */
  snapshot: Project;
  sequenceId: string | null;
}

const entryOf = (label: string, project: Project, at = Date.now()): HistoryEntry =>
  ({ label, at, snapshot: project, sequenceId: project.activeSequenceId });

/** An edit changes the document, never its file: what undo brings back keeps the present path and name. */
function restore(snapshot: Project, { path, name }: Project): Project {
  return snapshot.path === path && snapshot.name === name ? snapshot : { ...snapshot, path, name };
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
    return this.text.lengthOf([...this.past, ...this.future].map((entry) => entry.snapshot));
  }

  /** Measures an opened project, so that its first edit needn't. */
  prepare(project: Project): void {
    this.text.lengthOf([project]);
  }

  /**
   * Keeps the project as it is before an edit. False: merged into the step before. With `deferTrim`, `commitPush` or
   * `drop` must follow.
   */
  push(project: Project, label: string, at = Date.now(), deferTrim = false): boolean {
    this.futureBeforePush = this.future;
    this.future = [];
    const merged = label === this.lastPushLabel && at - this.lastPushAt < MERGE_WINDOW && this.past.length > 0;
    this.lastPushAt = at;
    if (merged) return false;
    this.past.push(entryOf(label, project, at));
    this.lastPushLabel = label;
    if (!deferTrim) this.trim();
    return true;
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

  undo(current: Project): Project | undefined {
    return this.jumpTo(this.past.length - 1, current);
  }

  redo(current: Project): Project | undefined {
    const entry = this.future.pop();
    if (!entry) return undefined;
    this.past.push(entryOf(entry.label, current));
    this.endMerging();
    this.trim();
    return restore(entry.snapshot, current);
  }

  /** Back to the project before the step at `index` of `entries`, as if by that many single undos. */
  jumpTo(index: number, current: Project): Project | undefined {
    const target = this.past[index];
    if (!target) return undefined;
    let after = current;
    for (const step of this.past.splice(index).reverse()) {
      this.future.push(entryOf(step.label, after));
      after = step.snapshot;
    }
    this.endMerging();
    return restore(target.snapshot, current);
  }

  clear(): void {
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

  private endMerging(): void {
    this.lastPushLabel = '';
  }
}
