import { mkdirSync, readdirSync, rmSync, watch, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { gzipSync } from 'node:zlib';

export interface CrashReporterOptions {
  productName: string;
  companyName: string;
  /** Null while there is no server that takes reports: they then stay here. */
  submitURL: string | null;
  uploadToServer: boolean;
  /** Further fields of every report. */
  extra: Readonly<Record<string, string>>;
}

/** The browser writes a dump here when one of its processes crashes; see {@link dumpEnvironment}. */
const PENDING = 'pending';
const NOTE = /^main-\d+\.txt$/;
const KEPT_NOTES = 5;

/** Keeps the dump of every crash in a folder, and sends new ones away while the user allows it. */
export class CrashReporter {
  private options?: CrashReporterOptions;
  private readonly sent = new Set<string>();

  constructor(private readonly folder: string) {}

  /** What the browser has to find in its environment. */
  get dumpEnvironment(): Readonly<Record<string, string>> {
    return { BREAKPAD_DUMP_LOCATION: this.folder };
  }

  start(options: CrashReporterOptions): void {
    this.options = { ...options };
    const pending = path.join(this.folder, PENDING);
    mkdirSync(pending, { recursive: true, mode: 0o700 });
    watch(pending, { persistent: false }, (_, name) => {
      if (name?.endsWith('.dmp')) void this.upload(path.join(pending, name)).catch(() => undefined);
    }).on('error', () => undefined);
    // Before whoever decides that the program ends by it.
    process.prependListener('uncaughtException', (error) => {
      console.error(error);
      const note = this.writeNote(error);
      if (note) void this.upload(note).catch(() => undefined);
    });
  }

  /** Notes an error of the main process in place of the oldest note. Null when that fails: nothing may end by it. */
  private writeNote(error: Error): string | null {
    try {
      const notes = readdirSync(this.folder).filter((name) => NOTE.test(name)).sort();
      for (const name of notes.slice(0, Math.max(0, notes.length - KEPT_NOTES + 1))) rmSync(path.join(this.folder, name), { force: true });
      const file = path.join(this.folder, `main-${Date.now()}.txt`);
      writeFileSync(file, `${error.stack ?? error}\n`, { mode: 0o600 });
      return file;
    } catch {
      return null;
    }
  }

  setUploadToServer(upload: boolean): void {
    if (this.options) this.options.uploadToServer = upload;
  }

  private async upload(dump: string): Promise<void> {
    const { submitURL, uploadToServer, productName, companyName, extra } = this.options ?? {};
    if (!submitURL || !uploadToServer || this.sent.has(dump)) return;
    this.sent.add(dump);
    const form = new FormData();
    for (const [name, value] of Object.entries({ prod: productName, company: companyName, ...extra })) form.set(name, value ?? '');
    form.set('upload_file_minidump', new Blob([new Uint8Array(gzipSync(await readFile(dump)))]), `${path.basename(dump)}.gz`);
    await fetch(submitURL, { method: 'POST', body: form });
  }
}
