/*
 * Compares the stylesheets under renderer with the plain imports in its sources, both as paths
 * from this folder: './a.css' in '../renderer/x/b.ts' becomes '../renderer/x/a.css' before they
 * are matched.
 */
import path from 'node:path';
import { expect, test } from 'vitest';

const sheets = Object.keys(import.meta.glob('../renderer/**/*.css'));
const sources = import.meta.glob<string>('../renderer/**/*.{ts,tsx}', { query: '?raw', import: 'default', eager: true });

/** A screen without its stylesheet still works, so nothing else notices. */
test('every stylesheet is loaded by a file', () => {
  const loaded = new Set(Object.entries(sources).flatMap(([file, text]) => (
    [...text.matchAll(/^import '(\.{1,2}\/[\w./]+\.css)';$/gm)].map(([, sheet]) => path.posix.join(path.posix.dirname(file), sheet!))
  )));
  expect(sheets.filter((sheet) => !loaded.has(sheet))).toEqual([]);
});
