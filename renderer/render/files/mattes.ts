import type { Mask } from '../../../src/core/model/effects';
import { reportMistake } from '../../bridge/faults';

export type MatteRecord = NonNullable<Mask['matte']>;

export interface MatteHeader {
  width: number;
  height: number;
  /** Pictures a second. */
  rate: number;
  count: number;
  /** Seconds of the source media at the first picture. */
  start: number;
}

export interface MatteFile extends MatteHeader {
  /** 8-bit coverage, picture after picture, rows from the top. */
  data: Uint8Array;
}

const HEADER_BYTES = 20;
const MAGIC = 'MVMT';

/** Bytes that are read from a file at a time, and that all files together may hold. */
const PIECE_BYTES = 4 << 20;
const BUDGET = 160 << 20;

/** Reads a background-matte file, or the beginning of one. */
export function parseMatteFile(bytes: Uint8Array | ArrayBuffer): MatteFile {
  const data = bytes instanceof Uint8Array ? bytes : new Uint8Array(bytes);
  if (data.length < HEADER_BYTES || String.fromCharCode(...data.subarray(0, 4)) !== MAGIC) {
    throw new Error('not a matte file');
  }
  const view = new DataView(data.buffer, data.byteOffset);
  return {
    width: view.getUint16(4, true),
    height: view.getUint16(6, true),
    rate: view.getFloat32(8, true),
    count: view.getUint32(12, true),
    start: view.getFloat32(16, true),
    data: data.subarray(HEADER_BYTES),
  };
}

/** Answers the bytes `from` to `to` (exclusive) of a file. */
export type ByteReader = (from: number, to: number) => Promise<Uint8Array>;

/** Pictures of one matte file. A matte of an hour's film is far larger than memory, so they come in pieces. */
interface MatteSource {
  read?: ByteReader;
  /** The whole file's pictures, when they were handed over. */
  whole?: Uint8Array;
}

const sources = new Map<string, MatteSource>();
/** Pieces by file and number, least recently used first. */
const pieces = new Map<string, Uint8Array>();
const loading = new Map<string, Promise<void>>();
const versions = new Map<string, number>();
const listeners = new Set<() => void>();

/** Holds the pictures of a whole file, as `parseMatteFile` gives them. */
export function registerMatte(path: string, data: Uint8Array): void {
  sources.set(path, { whole: data });
}

/** Lets a file's pictures be read when they are drawn. */
export function openMatte(path: string, read: ByteReader): void {
  if (!sources.has(path)) sources.set(path, { read });
}

export const hasMatte = (path: string): boolean => sources.has(path);

/** Called whenever pictures have arrived that were missing in a drawing. Returns the way to end it. */
export function onMatteArrival(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Counts how often a file was written anew since it was opened. */
export const matteVersion = (path: string): number => versions.get(path) ?? 0;

/** Lets the pictures of a file be read again that was written anew. Those of others stay: an export may be about to draw them. */
export function forgetMattePictures(path: string): void {
  versions.set(path, matteVersion(path) + 1);
  for (const held of [pieces, loading]) {
    for (const key of held.keys()) if (key.endsWith(` ${path}`)) held.delete(key);
  }
}

export function releaseMattes(): void {
  sources.clear();
  pieces.clear();
  loading.clear();
}

const picturesAPiece = ({ width, height }: MatteRecord) =>
  Math.max(1, Math.floor(PIECE_BYTES / Math.max(1, width * height)));

/** The two pictures around a time, and how far it lies from the first to the second. */
function neighbours(matte: MatteRecord, seconds: number): { first: number; second: number; share: number } {
  const last = Math.max(0, matte.count - 1);
  const at = Math.min(last, Math.max(0, (seconds - matte.start) * matte.rate || 0));
  const first = Math.floor(at);
  return { first, second: Math.min(last, first + 1), share: at - first };
}

function loadPiece(matte: MatteRecord, piece: number, read: ByteReader): Promise<void> {
  const key = `${piece} ${matte.file}`;
  let pending = loading.get(key);
  if (!pending) {
    const length = picturesAPiece(matte) * matte.width * matte.height;
    const from = HEADER_BYTES + piece * length;
    pending = read(from, from + length).then((bytes) => {
      // Released meanwhile: the project is closed.
      if (loading.get(key) !== pending) return;
      pieces.set(key, bytes);
      let held = 0;
      for (const { length: size } of pieces.values()) held += size;
      for (const [oldest, { length: size }] of pieces) {
        if (held <= BUDGET || oldest === key) break;
        pieces.delete(oldest);
        held -= size;
      }
    }).catch((error: unknown) => {
      reportMistake('Reading a background matte', error);
      // A file that is gone or broken leaves its mask without coverage; the next drawing tries again.
    }).finally(() => {
      if (loading.get(key) === pending) loading.delete(key);
    });
    loading.set(key, pending);
  }
  return pending;
}

/** One stored picture, or nothing while it isn't there. What the file lacks is background. */
function pictureAt(matte: MatteRecord, index: number): Uint8Array | undefined {
  const source = sources.get(matte.file);
  if (!source) return undefined;
  const size = matte.width * matte.height;
  if (source.whole) return source.whole.subarray(index * size, index * size + size);
  const perPiece = picturesAPiece(matte);
  const key = `${Math.floor(index / perPiece)} ${matte.file}`;
  const piece = pieces.get(key);
  if (!piece) return undefined;
  pieces.delete(key);
  pieces.set(key, piece);
  return piece.subarray(index % perPiece * size, (index % perPiece + 1) * size);
}

/** Waits until the pictures around a time can be drawn. Immediate when they can already. */
export async function matteReady(matte: MatteRecord, seconds: number): Promise<void> {
  const read = sources.get(matte.file)?.read;
  if (!read || matte.count < 1) return;
  const { first, second } = neighbours(matte, seconds);
  const missing = [first, second].filter((index) => !pictureAt(matte, index));
  await Promise.all(missing.map((index) => loadPiece(matte, Math.floor(index / picturesAPiece(matte)), read)));
}

/**
 * Whether the coverage at a time can be drawn. Pictures that a known file has yet to deliver are sent for, and
 * listeners hear when they arrive.
 */
export function wantMatte(matte: MatteRecord, seconds: number): boolean {
  const { first, second } = neighbours(matte, seconds);
  const isThere = () =>
    matte.count < 1 || (pictureAt(matte, first) !== undefined && pictureAt(matte, second) !== undefined);
  if (!sources.has(matte.file)) return false;
  if (isThere()) return true;
  void matteReady(matte, seconds).then(() => {
    if (isThere()) for (const listener of listeners) listener();
  });
  return false;
}

/** The coverage at a time of the source media, one byte a pixel, or nothing while it can't be drawn. */
export function matteFrameAt(matte: MatteRecord, seconds: number): Uint8Array | undefined {
  if (!wantMatte(matte, seconds)) return undefined;
  const { first, second, share } = neighbours(matte, seconds);
  const from = pictureAt(matte, first) ?? [];
  const to = pictureAt(matte, second) ?? [];
  const result = new Uint8Array(matte.width * matte.height);
  const complete = matte.count < 1 ? 0 : Math.min(from.length, to.length);
  for (let pixel = 0; pixel < complete; pixel++) {
    const value = from[pixel] ?? 0;
    result[pixel] = Math.round(value + ((to[pixel] ?? 0) - value) * share);
  }
  return result;
}
