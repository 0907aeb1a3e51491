import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import type { MainContext } from '../context';

/**
 * The folder for projects, voice-overs and recordings, made where it is missing. While the chosen one can't be had, as on a disk that
 * isn't connected, it is the usual one.
 */
export async function readyProjectFolder({ projectFolder, folders, name }: MainContext): Promise<string> {
  const chosen = projectFolder();
  const make = (folder: string) => mkdir(folder, { recursive: true }).then(() => folder);
  return make(chosen).catch(() => make(path.join(folders.videos, name))).catch(() => chosen);
}
