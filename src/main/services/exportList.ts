import { mkdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../../../packages/app-core/files/atomicWrite';
import { inTurn } from '../../../packages/app-core/files/turns';
import type { MainContext } from '../context';
import type { RequestHandlers } from '../requests';
import { momentIn } from '../settings';
import { fieldsOf, listOf } from './checks';
import { missingOf } from './mediaLookup';

/** One finished export. */
export interface ExportRecord {
  path: string;
  name: string;
  bytes: number;
  /** The settings as the window shows them. */
  preset: string;
  /** Milliseconds since the epoch. */
  at: number;
}

const LIMIT = 200;

const asText = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '');

/** The export in a stored or sent record, with empty values for whatever is missing or damaged. */
function exportIn(value: unknown): ExportRecord {
  const { path: exported, name, bytes, preset, at } = fieldsOf(value);
  return { path: asText(exported), name: asText(name), bytes: Number(bytes) || 0, preset: asText(preset), at: momentIn(at) };
}

type Folders = Pick<MainContext['folders'], 'userData'>;

const fileOf = ({ userData }: Folders) => path.join(userData, 'exports.json');

async function read(file: string): Promise<ExportRecord[]> {
  try {
    return listOf(JSON.parse(await readFile(file, 'utf8'))).map(exportIn).filter((record) => record.path !== '');
  } catch {
    return [];
  }
}

/** Puts a finished export in front of the list. */
export function addExport(folders: Folders, payload: unknown): Promise<void> {
  const file = fileOf(folders);
  return inTurn(file, async () => {
    const record = { ...exportIn(payload), at: Date.now() };
    const others = (await read(file)).filter((other) => other.path !== record.path);
    await atomicWrite(file, JSON.stringify([record, ...others].slice(0, LIMIT)));
  });
}

/** The list of finished exports, newest first. */
export function exportListServices({ folders }: MainContext): RequestHandlers {
  const file = fileOf(folders);
  return {
    'export:defaultDir': async () => {
      // Not every desktop has made it. Where that fails, the export says so.
      await mkdir(folders.videos, { recursive: true }).catch(() => undefined);
      return folders.videos;
    },
    'exports:list': async () => {
      const records = await inTurn(file, () => read(file));
      const missing = new Set(await missingOf(records.map((record) => record.path)));
      return records.filter((record) => !missing.has(record.path));
    },
    'exports:add': async (payload) => {
      await addExport(folders, payload);
      return true;
    },
  };
}
