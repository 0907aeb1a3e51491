import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { HDR_TRANSFERS, sdrTable } from './hdr';
import { ownTemporaryFolder } from './temporaryFolder';

let folder: Promise<string> | undefined;

async function writeTables(): Promise<string> {
  const made = await ownTemporaryFolder('movri-colors');
  await Promise.all(HDR_TRANSFERS.map((transfer) => writeFile(path.join(made, `${transfer}.cube`), sdrTable(transfer))));
  return made;
}

/**
 * A folder with the colour tables of HDR films, each named after their way to store light. An FFmpeg that runs there finds
 * them without a path in its filters. It lasts as long as this process.
 */
export function sdrTableFolder(): Promise<string> {
  folder ??= writeTables();
  folder.catch(() => { folder = undefined; });
  return folder;
}
