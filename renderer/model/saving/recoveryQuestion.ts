import { t } from '../../../packages/app-core/i18n/translator';
import type { Project } from '../../../src/core/model/project';
import { projectNameOf } from '../../../src/core/project/endings';
import { journalKey } from '../../../src/core/project/journalKey';
import { safeFileName } from '../../../src/core/project/safeFileName';
import { underName } from '../../../src/core/project/underName';
import { momentLabel } from '../../bridge/dates';
import { faultIn } from '../../bridge/faults';
import { invokeMain } from '../../bridge/invoke';
import type { AskPerson } from './askPerson';
import type { HandedProject } from './editor';
import { withMovedFiles } from './filesBeside';
import { projectMeta } from './projectMeta';
import { fromText } from './projectText';
import type { RecoveryCopy } from './recoveryCopies';
import { discardRecoveryCopy, readJournalEntry, recoveryCopies } from './recoveryCopies';
import { soon } from './writes';

type Decision = 'recover' | 'discard';

/** Milliseconds for a long film on a slow disk, which may have to wake up. */
const READING_MS = 60_000;

/** Keys of the copies that the person was asked about since the start. */
const asked = new Set<string>();

export const wasAskedAbout = ({ key }: RecoveryCopy): boolean => asked.has(key);

/** The name of a recovery copy's project, or the copy's own where that can't be read. */
export function nameOfCopy({ key, text }: RecoveryCopy): string {
  try {
    return readJournalEntry(text).name || key;
  } catch {
    return key;
  }
}

/** The unsaved work in a recovery copy, under its own key and with the file that it belongs to. That may have another name since. */
export function projectInCopy({ key, text }: RecoveryCopy): HandedProject {
  try {
    const { name, path, project: saved } = readJournalEntry(text);
    const project = fromText(saved);
    return { project: { ...project, name: name || project.name }, path, key, dirty: true };
  } catch (error) {
    throw new Error(t('The recovery copy could not be read.'), { cause: error });
  }
}

/** Asks what becomes of recovery copies, of which the first would be opened. Null without an answer: they stay. */
export function askAboutCopies(copies: readonly RecoveryCopy[], ask: AskPerson): Promise<Decision | null> {
  for (const { key } of copies) asked.add(key);
  const [first] = copies as [RecoveryCopy];
  const ready = [
    t('Movri Video Editor closed before your last changes were saved. A recovery copy from {time} is ready.', { time: momentLabel(first.at) }),
    t('It holds your work on {name}.', { name: nameOfCopy(first) }),
  ].join(' ');
  return ask<Decision>({
    title: t('Recover your unsaved work?'),
    text: copies.length === 1 ? ready : `${ready} ${t('“Discard” removes the copies of all {n} projects: {names}.', {
      n: copies.length, names: copies.map(nameOfCopy).join(', '),
    })}`,
    answers: [
      { answer: 'discard', label: t('Discard'), variant: 'ghost' },
      { answer: 'recover', label: t('Recover'), variant: 'primary', safe: true },
    ],
  });
}

/** Whoever renames or copies a project's file elsewhere finds it under that name. */
function calledByFile(project: Project, path: string): Project {
  const name = projectNameOf(path);
  return name === safeFileName(project.name) ? project : underName(project, name || project.name);
}

/**
 * The project in a file. While unsaved work of it is kept, the person decides about that first; without an answer there
 * is nothing to open, since the next recovery copy would take its place.
 */
export async function projectInFile(path: string, ask: AskPerson): Promise<HandedProject | null> {
  for (const copy of await recoveryCopies(path)) {
    const answer = await askAboutCopies([copy], ask);
    if (answer === null) return null;
    if (answer === 'recover') return projectInCopy(copy);
    await discardRecoveryCopy(copy.key);
  }
  const text = await soon(invokeMain<string>('project:read', path), READING_MS);
  if (text === undefined) throw new Error(t('The disk does not answer. Is it still connected?'));
  const project = calledByFile(fromText(text), path);
  void invokeMain('project:opened', { path, meta: projectMeta(project, null) }).catch(faultIn('project:opened'));
  // Moved to another disk or computer together with its files, it names them where they were.
  return { project: await withMovedFiles(project, path), path, key: journalKey(path), dirty: false };
}
