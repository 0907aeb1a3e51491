import { useSyncExternalStore } from 'react';
import { hostErrorMessage } from '../../bridge/host';
import { underWay } from '../../model/saving/underWay';
import { clipById } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
import { createStore } from '../../model/store/store';
import { simpleStore } from '../store/simpleStore';

/** A tool at work. */
export interface ToolRun {
  /** Whole percent that are done. */
  pct: number;
  /** What is being worked on, where that changes. */
  name?: string;
  /** Somebody asked it to end. */
  isStopping: boolean;
}

/** What a tool tells while it works, and asks with every step. */
export interface ToolWatch {
  report: (share: number, name?: string) => void;
  isStopped: () => boolean;
}

/** Tools at work, by a name of the tool and what it works on. They go on while nobody looks. */
const runs = createStore<{ [key: string]: ToolRun | undefined }>({});

export const useToolRun = (key: string): ToolRun | undefined =>
  useSyncExternalStore(runs.subscribe, () => runs.get()[key]);

const isToolAtWork = (): boolean => Object.values(runs.get()).some((run) => run !== undefined);

export const useIsToolAtWork = (): boolean => useSyncExternalStore(runs.subscribe, isToolAtWork);

export function stopTool(key: string): void {
  const run = runs.get()[key];
  if (run) runs.set({ [key]: { ...run, isStopping: true } });
}

/**
 * Lets a tool work, unless it is at it already. It ends when it is asked to or its project is closed. `failure` words
 * what is said when it fails.
 */
export async function runTool(
  key: string, work: (watch: ToolWatch) => Promise<unknown>, failure: (reason: string) => string = (reason) => reason,
): Promise<void> {
  if (runs.get()[key]) return;
  const { opening } = simpleStore;
  const isOpen = () => simpleStore.opening === opening;
  runs.set({ [key]: { pct: 0, isStopping: false } });
  const report = (share: number, name?: string) => {
    const run = runs.get()[key];
    const pct = Math.round(100 * Math.min(1, Math.max(0, share)));
    if (run && (run.pct !== pct || run.name !== name)) runs.set({ [key]: { ...run, pct, name } });
  };
  try {
    await underWay('tool', (isWanted) => work({ report, isStopped: () => !isWanted() || runs.get()[key]?.isStopping === true }), isOpen);
  } catch (error) {
    if (isOpen()) simpleStore.toast('error', failure(hostErrorMessage(error)));
  } finally {
    runs.set({ [key]: undefined });
  }
}

/** Whether the open film still has a clip that a tool works on. Once it is deleted, nobody waits for that. */
export function isClipThere(clipId: string): boolean {
  const { project } = simpleStore.get();
  return project !== null && clipById(seqOf(project), clipId) !== undefined;
}

/** Lets a tool work on one clip, unless it is at it already. It ends when it is asked to, or its clip or project is gone. */
export const runOnClip = (clipId: string, ...[key, work, failure]: Parameters<typeof runTool>): Promise<void> =>
  runTool(key, ({ report, isStopped }) => work({ report, isStopped: () => isStopped() || !isClipThere(clipId) }), failure);
