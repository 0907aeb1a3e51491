import path from 'node:path';
import { noteUnfinishedIn, removeUnfinished, removeUnfinishedIn } from '../../../packages/app-core/files/unfinished';
import { removeIntermediates } from './exportFiles';

/** Where files that are being written have their notes. */
export const notesFolder = (userData: string): string => path.join(userData, 'unfinished');

/** Removes what earlier runs began and never finished, and has this one take notes. Called once, before anything is written. */
export async function removeLeftovers(userData: string): Promise<void> {
  const started = Date.now();
  noteUnfinishedIn(notesFolder(userData));
  await Promise.all([
    removeUnfinished(),
    // The browser keeps its own folder in order.
    removeUnfinishedIn(userData, started, ['window']),
    removeIntermediates(userData),
  ]);
}
