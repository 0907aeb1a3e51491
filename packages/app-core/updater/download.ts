import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, open, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { t } from '../i18n/translator';
import { isSha256 } from './payload';
import type { UpdateRelease } from './release';
import type { RequestOptions } from './request';
import { bodyOf, cancelled, request } from './request';
import { fail, UpdateError } from './updateError';

/** Bytes of an installer that are here, of all. */
export interface Progress {
  received: number;
  total: number;
}

export interface DownloadOptions extends Pick<RequestOptions, 'signal' | 'timeoutMs' | 'allowLoopbackHttp'> {
  /** Told of every piece that was written. */
  onProgress?: (progress: Progress) => void;
}

/** What identifies an installer. Its address may change meanwhile. */
type Identity = Pick<UpdateRelease, 'sha256' | 'size'>;

/** An installer on its way: what is there of it, and from which answer. */
interface PartialDownloadRecord extends Identity {
  url: string;
  /** Of the answer whose body is being written. */
  etag: string | null;
}

export async function sha256File(file: string): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(file), hash);
  return hash.digest('hex');
}

/** Refuses an installer that isn't the signed one any more. Deletes nothing. */
export async function verifyInstaller(file: string, { size, sha256 }: Identity): Promise<true> {
  const facts = await stat(file).catch(() => fail('missing', t('The downloaded installer is no longer there.')));
  if (!facts.isFile() || facts.size !== size) fail('size-mismatch', t('The downloaded installer has the wrong size.'));
  if (await sha256File(file) !== sha256) fail('sha256-mismatch', t('The downloaded installer does not match the signed SHA-256.'));
  return true;
}

const interrupted = () => new UpdateError('interrupted', t('The download was interrupted; it continues where it stopped.'));
const tooLarge = () => fail('size-mismatch', t('The installer is larger than the signed manifest says; it was refused.'));

/** Brings one installer into a folder, in pieces and over several starts of the program if need be. */
class Download {
  private readonly installer: string;
  /** The bytes so far, from the first one on. */
  private readonly partial: string;
  private readonly record: string;

  constructor(private readonly release: UpdateRelease, private readonly folder: string, private readonly options: DownloadOptions) {
    const place = path.join(folder, release.sha256);
    [this.installer, this.partial, this.record] = [`${place}.exe`, `${place}.partial`, `${place}.partial.json`];
  }

  async run(): Promise<string> {
    const { size, sha256 } = this.release;
    await mkdir(this.folder, { recursive: true });
    if (await this.isThere()) {
      this.tell(size);
      return this.installer;
    }
    const { offset, etag } = await this.resumePoint();
    if (offset === 0) await rm(this.partial, { force: true });
    if (offset < size) await this.fetchRest(offset, etag);
    if ((await stat(this.partial)).size !== size) {
      await this.startOver();
      fail('size-mismatch', t('The downloaded installer has the wrong size; it was deleted.'));
    }
    if (await sha256File(this.partial) !== sha256) {
      await this.startOver();
      fail('sha256-mismatch', t('The downloaded installer does not match the signed SHA-256; it was deleted.'));
    }
    await rename(this.partial, this.installer);
    await rm(this.record, { force: true });
    return this.installer;
  }

  private tell(received: number): void {
    this.options.onProgress?.({ received, total: this.release.size });
  }

  private async startOver(): Promise<void> {
    await rm(this.partial, { force: true });
    await rm(this.record, { force: true });
  }

  /** Whether the whole installer came earlier. A damaged one is deleted. */
  private async isThere(): Promise<boolean> {
    try {
      return await verifyInstaller(this.installer, this.release);
    } catch (error) {
      if (!(error instanceof UpdateError)) throw error;
      await rm(this.installer, { force: true });
      return false;
    }
  }

  private async resumePoint(): Promise<{ offset: number; etag?: string }> {
    try {
      const { sha256, size, etag } = JSON.parse(await readFile(this.record, 'utf8')) as Partial<PartialDownloadRecord>;
      const { size: offset } = await stat(this.partial);
      const isOurs = sha256 === this.release.sha256 && size === this.release.size && offset <= size;
      return isOurs ? { offset, etag: typeof etag === 'string' ? etag : undefined } : { offset: 0 };
    } catch {
      return { offset: 0 };
    }
  }

  private async fetchRest(from: number, etag?: string): Promise<void> {
    const { url, sha256, size } = this.release;
    const { onProgress: _, ...options } = this.options;
    const headers = from > 0 ? { Range: `bytes=${from}-`, ...etag && { 'If-Range': etag } } : undefined;
    const response = await request(url, { ...options, headers });
    try {
      const offset = await this.offsetOf(response, from);
      if (offset + Number(response.headers['content-length'] ?? 0) > size) tooLarge();
      const record: PartialDownloadRecord = { url, sha256, size, etag: response.headers.etag ?? null };
      await writeFile(this.record, JSON.stringify(record));
      await this.write(response, offset);
    } finally {
      response.destroy();
    }
  }

  /** Where the body of an answer begins: it may bring the rest, or all again. */
  private async offsetOf({ statusCode, headers }: IncomingMessage, asked: number): Promise<number> {
    if (statusCode === 200) return 0;
    if (statusCode !== 206 || asked === 0) {
      fail(statusCode === 404 ? 'not-found' : 'network', t('The installer download failed (server answered {status}).', { status: String(statusCode) }));
    }
    const [, first, total] = /^bytes (\d+)-\d+\/(\d+|\*)$/.exec(headers['content-range'] ?? '') ?? [];
    if (Number(first) === asked && (total === '*' || Number(total) === this.release.size)) return asked;
    await this.startOver();
    return fail('network', t('The update server resumed at the wrong place; the download starts again next time.'));
  }

  private async write(response: IncomingMessage, offset: number): Promise<void> {
    const { size } = this.release;
    const file = await open(this.partial, offset > 0 ? 'a' : 'w');
    let received = offset;
    try {
      for await (const piece of bodyOf(response, () => (this.options.signal?.aborted ? cancelled() : interrupted()))) {
        if (received + piece.length > size) tooLarge();
        await file.writeFile(piece);
        received += piece.length;
        this.tell(received);
      }
    } finally {
      await file.close();
    }
    if (received < size) throw interrupted();
  }
}

/**
 * Downloads the installer of a release into a folder and answers its path, once its size and its SHA-256 are the signed
 * ones. What was interrupted goes on where it stopped.
 */
export async function downloadRelease(release: UpdateRelease, folder: string, options: DownloadOptions = {}): Promise<string> {
  const { sha256, size } = release;
  if (!isSha256(sha256) || !Number.isSafeInteger(size) || size < 1) fail('bad-manifest', t('The release has no valid size or SHA-256.'));
  return new Download(release, folder, options).run();
}
