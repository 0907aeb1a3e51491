import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { atomicWrite } from '../../../packages/app-core/files/atomicWrite';
import { inTurn } from '../../../packages/app-core/files/turns';

/** The advanced editor's preferences. */
export const preferencesFile = (userData: string) => new StoredJson(path.join(userData, 'preferences.json'));

/** A file of the program's own that holds one record. A missing or unreadable one is undefined. */
export class StoredJson {
  constructor(private readonly file: string) {}

  read(): Promise<unknown> {
    return inTurn(this.file, async () => {
      try {
        return JSON.parse(await readFile(this.file, 'utf8')) as unknown;
      } catch {
        return undefined;
      }
    });
  }

  write(value: unknown): Promise<void> {
    return inTurn(this.file, () => atomicWrite(this.file, JSON.stringify(value, null, 2)));
  }
}
