import { stat } from 'node:fs/promises';
import { grouped } from '../../core/model/grouped';
import { baseNameOf, fieldsOf, isAbsolutePath, listOf } from './checks';
import { fingerprintOf } from './fingerprint';
import { entriesOf, isMedia } from './mediaWalk';

const DEPTH = 6;
const FILES = 50_000;
/** Few at a time, so that others get their turn at the disk. */
const AT_ONCE = 3;

interface MediaFile {
  path: string;
  /** Bytes. */
  size: number;
}

const nameOf = (file: string) => baseNameOf(file).toLowerCase();

/** Every media file of a folder tree in the order of the walk. */
async function mediaIn(root: string): Promise<MediaFile[]> {
  const media: MediaFile[] = [];
  let seen = 0;
  const walk = async (folder: string, depth: number) => {
    if (depth > DEPTH || seen > FILES) return;
    const entries = await entriesOf(folder);
    const files = entries.filter(({ kind, path }) => kind === 'file' && isMedia(path));
    seen += files.length;
    for (let i = 0; i < files.length; i += AT_ONCE) {
      const sizes = files.slice(i, i + AT_ONCE).map(({ path }) => stat(path).then(({ size }) => ({ path, size }), () => null));
      for (const found of await Promise.all(sizes)) if (found) media.push(found);
    }
    for (const { kind, path } of entries) if (kind === 'folder') await walk(path, depth + 1);
  };
  await walk(root, 0);
  return media;
}

/**
 * Finds files that moved: by their fingerprint under any name, the old name first, or by name alone when there is no
 * fingerprint. Answers wanted path → found path, without those that were not found.
 */
export async function searchMedia(payload: unknown): Promise<Record<string, string>> {
  const { folder, wanted } = fieldsOf(payload);
  const missing = listOf(wanted).map(fieldsOf).filter((entry): entry is { path: string; fingerprint?: unknown } => typeof entry.path === 'string');
  if (!isAbsolutePath(folder) || missing.length === 0) return {};
  const media = await mediaIn(folder);
  const byName = grouped(media, (file) => nameOf(file.path));
  const bySize = grouped(media, (file) => file.size);
  const found = new Map<string, string>();
  for (const { path, fingerprint } of missing) {
    const sameName = byName.get(nameOf(path)) ?? [];
    const hit = typeof fingerprint === 'string'
      ? await sameContent(fingerprint, sameName, bySize)
      : sameName[0];
    if (hit) found.set(path, hit.path);
  }
  return Object.fromEntries(found);
}

async function sameContent(
  fingerprint: string, sameName: readonly MediaFile[], bySize: ReadonlyMap<number, readonly MediaFile[]>,
): Promise<MediaFile | undefined> {
  const size = Number(fingerprint.split(':')[0]);
  const candidates = Number.isNaN(size) ? sameName : bySize.get(size) ?? [];
  const named = new Set(sameName);
  for (const file of [...candidates.filter((one) => named.has(one)), ...candidates.filter((one) => !named.has(one))]) {
    if (await fingerprintOf(file.path) === fingerprint) return file;
  }
  return undefined;
}
