import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { factsOf } from '../../../packages/app-core/media/mediaDisks';
import type { MainContext } from '../context';

/**
 * The folder for projects, voice-overs and recordings, made where it is missing. While the chosen one can't be had, as on a disk that
 * isn't connected or doesn't answer, it is the usual one.
 */
export async function readyProjectFolder({ projectFolder, folders, name }: MainContext): Promise<string> {
  const chosen = projectFolder();
  const make = (folder: string) => mkdir(folder, { recursive: true }).then(() => folder);
  const usual = () => make(path.join(folders.videos, name));
  if (await factsOf(chosen) === undefined) return usual();
  return make(chosen).catch(usual).catch(() => chosen);
}
