import { expect, test } from 'vitest';
import { pretendMain } from '../../bridge/testing';
import { newProject } from '../../model/simple/project';
import type { AdvancedEditor } from './editors';
import { openInEditor, setAdvancedEditor } from './editors';
import { openFiles } from './openFiles';

test('media come in the order in which they were handed over, and after a project that is still being asked about', async () => {
  const done: string[] = [];
  const after = (ms: number, what: string) => new Promise<void>((resolve) => { setTimeout(() => { done.push(what); resolve(); }, ms); });
  pretendMain({});
  setAdvancedEditor(async () => ({
    open: () => undefined,
    mayLeave: () => (done.push('asks'), after(30, 'asked')).then(() => false),
    takeMedia: ([file]) => after(file === '/long.mp4' ? 30 : 0, file!),
  } as Partial<AdvancedEditor> as AdvancedEditor));
  await openInEditor({ project: { ...newProject('Film', '16:9'), movri: { shape: '16:9', mode: 'advanced' } }, path: null, key: 'film', dirty: true });
  await Promise.all([['/long.mp4'], ['/short.mp4']].map(openFiles));
  await Promise.all([['/other.movrivid'], ['/late.mp4']].map(openFiles));
  expect(done).toEqual(['/long.mp4', '/short.mp4', 'asks', 'asked', '/late.mp4']);
  // A double click on one that is still being asked about.
  await Promise.all([['/other.movrivid'], ['/other.movrivid']].map(openFiles));
  expect(done.slice(5)).toEqual(['asks', 'asked', 'asks', 'asked']);
});
