import { stat } from 'node:fs/promises';
import path from 'node:path';

/** What the window sends is checked once, by the request that takes it. */

export const isAbsolutePath = (value: unknown): value is string => typeof value === 'string' && path.isAbsolute(value);

/** The fields of a payload, none when it is no record. */
export const fieldsOf = (payload: unknown): Readonly<Record<string, unknown>> =>
  (typeof payload === 'object' && payload !== null && !Array.isArray(payload) ? payload as Record<string, unknown> : {});

export const listOf = (payload: unknown): readonly unknown[] => (Array.isArray(payload) ? payload : []);

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

export const exists = (file: string): Promise<boolean> => stat(file).then(() => true, () => false);

/**
 * Names a file whatever path leads to it: by links, or by capitals that the disk doesn't tell apart. Nothing where none is. Some
 * disks count files with more digits than a plain number holds.
 */
export async function identityOf(file: string): Promise<string | undefined> {
  const facts = await stat(file, { bigint: true }).catch(() => null);
  return facts ? `${facts.dev}:${facts.ino}` : undefined;
}

export async function isSameFile(one: string, other: string): Promise<boolean> {
  const [a, b] = await Promise.all([one, other].map(identityOf));
  return a !== undefined && a === b;
}

/** The last component of a path of any system. */
export const baseNameOf = (file: string): string => file.split(/[/\\]/).at(-1)!;

/** A name as every file system takes it. */
export const safeFileName = (name: string): string => name.replace(/[<>:"/\\|?*]/g, '_');

/** Whether a path lies inside a folder, once "." and ".." are followed. */
export function liesInside(file: string, folder: string): boolean {
  return path.resolve(file).startsWith(path.resolve(folder) + path.sep);
}
