import { access, appendFile, mkdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../../../packages/app-core/files/atomicWrite';
import { writeNewFile } from '../../../packages/app-core/files/freeName';
import { t } from '../../../packages/app-core/i18n/translator';
import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';
import { exists, fieldsOf, isAbsolutePath, liesInside, safeFileName, textOf } from './checks';
import { readyProjectFolder } from './projectFolder';

/** Voice-overs, temporary files and mattes, and the system's programs for files. */
export function fileServices(context: MainContext): RequestHandlers {
  const { folders, desktop } = context;
  /** Paths of the voice-overs that were begun in this run. */
  const voices = new Set<string>();
  /** Names the one that isn't in its film yet. A crash leaves that. */
  const unkeptVoice = path.join(folders.userData, 'voice-over.txt');
  return {
    // `path`: of the voice-over that goes on with this.
    'voice:save': async (payload) => {
      const { data, name, path: begun } = fieldsOf(payload);
      if (!(data instanceof Uint8Array) || data.length === 0) throw new Error(t('no recording'));
      if (typeof begun === 'string' && voices.has(begun)) {
        await access(begun);
        await appendFile(begun, data);
        return begun;
      }
      const folder = path.join(await readyProjectFolder(context), 'Voice-overs');
      await mkdir(folder, { recursive: true });
      const project = safeFileName(textOf(name) || 'Project');
      const file = await writeNewFile((number) => path.join(folder, `${project} voice-over ${number}.webm`), data);
      voices.add(file);
      // Without it, as on a full disk, the recording is there all the same.
      await atomicWrite(unkeptVoice, file).catch(() => undefined);
      return file;
    },
    'voice:kept': async () => {
      await rm(unkeptVoice, { force: true });
      return true;
    },
    // The voice-over that a crash broke off, told once; null without any.
    'voice:brokenOff': async () => {
      const file = await readFile(unkeptVoice, 'utf8').catch(() => '');
      await rm(unkeptVoice, { force: true });
      return file && await exists(file) ? file : null;
    },
    'temp:remove': async (file) => {
      if (!isAbsolutePath(file) || !liesInside(file, path.join(folders.userData, 'proxies'))) throw new Error('not a temporary file');
      await rm(file, { force: true });
      return true;
    },
    'matte:dir': async () => {
      const folder = path.join(folders.userData, 'mattes');
      await mkdir(folder, { recursive: true });
      return folder;
    },
    'shell:show': async (file) => {
      if (!isAbsolutePath(file)) return;
      await access(file);
      await desktop.showInFolder(file);
    },
    'shell:open': async (file) => {
      if (!isAbsolutePath(file)) return;
      await access(file);
      await desktop.openPath(file);
    },
    'shell:notices': async () => {
      // A development copy keeps them beside the built program.
      const places = [folders.resources, path.join(import.meta.dirname, '..')].map((folder) => path.join(folder, 'notices.txt'));
      for (const notices of places) if (await exists(notices)) return desktop.openPath(notices);
    },
  };
}
