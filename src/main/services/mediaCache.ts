import { readdir, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import type { Preferences } from '../../core/project/preferences';
import { scratchIn } from '../host/info';
import { storedPreferences } from '../host/preferences';

/** Folders of the program's own in the media cache, and the ends of the names of its files. Other files there are somebody's. */
const FOLDERS = ['Cameras', 'Peaks', 'Thumbnails'];
const OWN = /[0-9a-f]{8}-\d+\.(mp4|peaks|jpg)$/;
/** Rendered previews of sequences, by the names that the window gives them. */
const PREVIEWS = 'Previews';
const PREVIEW = /^\w+-\d+-\d+-[0-9a-f]{8}(-\w+)?\.(mp4|mov|mxf|webm)$/;

const DAY_MS = 86_400_000;
const GB = 2 ** 30;

interface CachedFile {
  file: string;
  bytes: number;
  /** Milliseconds since the epoch. */
  usedAt: number;
}

async function filesIn(folder: string, own = OWN): Promise<CachedFile[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => own.test(name));
  return Promise.all(names.map(async (name) => {
    const file = path.join(folder, name);
    const { size, atimeMs, mtimeMs } = await stat(file);
    return { file, bytes: size, usedAt: Math.max(atimeMs, mtimeMs) };
  }));
}

/** What the person doesn't want to keep any more: what wasn't used for so long, or the oldest of what is too much. */
function superfluous(files: readonly CachedFile[], { automaticCacheManagement, removeOlderThanDays, maximumCacheSizeGb }: Preferences['mediaCache']): CachedFile[] {
  if (automaticCacheManagement === 'off') return [];
  if (automaticCacheManagement === 'remove-older-than-days') return files.filter(({ usedAt }) => Date.now() - usedAt > removeOlderThanDays * DAY_MS);
  let kept = 0;
  return files.toSorted((a, b) => b.usedAt - a.usedAt).filter(({ bytes }) => (kept += bytes) > maximumCacheSizeGb * GB);
}

/** Makes room in the media cache, as the preferences say. Called once, before the window uses it. */
export async function tidyMediaCache(userData: string): Promise<void> {
  const { mediaCache: preferences } = await storedPreferences(userData);
  const folders = [scratchIn(userData), preferences.cacheLocation].flatMap((place) => FOLDERS.map((name) => path.join(place, name)));
  const files = (await Promise.all(folders.map((folder) => filesIn(folder)))).flat();
  // Previews of one long film may be larger than the whole cache: they go only when they are old.
  const { automaticCacheManagement: wish } = preferences;
  const previews = superfluous(
    await filesIn(path.join(scratchIn(userData), PREVIEWS), PREVIEW),
    { ...preferences, automaticCacheManagement: wish === 'off' ? wish : 'remove-older-than-days' },
  );
  await Promise.all([...superfluous(files, preferences), ...previews].map(({ file }) => rm(file, { force: true })));
}
