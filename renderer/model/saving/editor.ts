import { t } from '../../../packages/app-core/i18n/translator';
import type { Project } from '../../../src/core/model/project';

/** The choice between the editors. */
export const EDITING_MODES = [{ value: 'simple', label: t('Simple') }, { value: 'advanced', label: t('Advanced') }] as const;
export type EditingMode = (typeof EDITING_MODES)[number]['value'];

/** A project on its way into an editor: out of a file or a recovery copy, or from the other editor. */
export interface HandedProject {
  project: Project;
  /** Its file; null while it has none. */
  path: string | null;
  /** Names its recovery copy. */
  key: string;
  /** Whether it has changes that are not in its file. */
  dirty: boolean;
}

/** What closing the window would lose or end. */
export interface UnfinishedWork {
  unsaved: boolean;
  /** How many exports are waiting or running. */
  exports: number;
}

/** An editor, as the window around it sees it. One of them is in front. */
export interface Editor {
  /** Shows a project in place of the one before. */
  open(handed: HandedProject): void;
  /** What is open now, with everything that controls still hold, such as half-typed words. */
  takeProject(): HandedProject | null;
  unfinishedWork(): UnfinishedWork;
  /** Whether the open project may make room: nothing is unsaved, or the person saved it or let it go. */
  mayLeave(): Promise<boolean>;
  /**
   * Writes unsaved changes into the project's file, or into its recovery copy. Answers what the person should know of
   * that once the editor is left.
   */
  autosave(): Promise<{ kind: 'info' | 'error'; text: string } | null>;
  /** Writes the recovery copy at once, without waiting for the answer: the page may be about to end. */
  journalNow(): void;
  /**
   * Takes files that are no projects: from the command line, another start of the program, a drop, or a recording.
   * `step`: what the simple editor calls that in its history.
   */
  takeMedia(paths: readonly string[], step?: string): Promise<void>;
  /** Opens the dialog that exports the film. */
  askForExport(): void;
}
