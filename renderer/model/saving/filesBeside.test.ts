import { expect, test } from 'vitest';
import type { Project } from '../../../src/core/model/project';
import { pretendMain } from '../../bridge/testing';
import { newEffect } from '../effects/effects';
import { withOtherFiles } from '../housekeeping/namedFiles';
import { createGraphic, createLayer } from '../titles/graphic';
import { addTestItem, testClip, testTimeline } from '../timeline/testTimeline';
import { filesBeside, withMovedFiles } from './filesBeside';

/** In their folders. */
const SHOTS = ['old/sea', 'old/sky', 'card/sun'];

/** A film of three shots, one of them graded by a colour table. */
function film(): Project {
  const context = testTimeline({ V1: [testClip(0, 50, { effects: [newEffect('ruzudod', undefined, { inputLUTFile: '/old/Effects/Warm.cube' })] })] });
  for (const name of SHOTS) {
    const media = { path: `/${name}.mov`, fileName: `${name}.mov`, container: 'mov', sizeBytes: 1, durationSeconds: 2, audio: [], fingerprint: name };
    addTestItem(context, { id: name, media });
  }
  return context.project;
}

const mediaOf = ({ items }: Project) => SHOTS.map((id) => items[id]!.media!.path);

test('what was moved together with a project is found beside it, but no other film of the same name', async () => {
  // The sky was rendered anew since it was imported.
  const there = new Map([['/disk/sea.mov', 'old/sea'], ['/disk/sky.mov', 'new'], ['/disk/sun.mov', 'another'], ['/disk/Effects/Warm.cube', '']]);
  pretendMain({
    'media:missing': (paths: string[]) => paths.filter((path) => !there.has(path)),
    'media:fingerprint': (paths: string[]) => paths.map((path) => there.get(path)),
  });
  const project = film();
  const moved = withOtherFiles(project, await filesBeside(project, '/disk/Film.corvel'));
  expect(mediaOf(moved)).toEqual(['/disk/sea.mov', '/disk/sky.mov', '/card/sun.mov']);
  expect(JSON.stringify(moved.sequences)).toContain('"/disk/Effects/Warm.cube"');

  for (const name of SHOTS) there.set(`/${name}.mov`, name);
  expect(await filesBeside(project, '/disk/Film.corvel')).toEqual(new Map());
});

test('where cameras gave their files the same names, the right one is taken, though another lies in the likelier place', async () => {
  const there = new Map([['/disk/old/sea.mov', 'another'], ['/disk/sea.mov', 'old/sea'], ['/disk/sky.mov', 'old/sky']]);
  pretendMain({
    'media:missing': (paths: string[]) => paths.filter((path) => !there.has(path)),
    'media:fingerprint': (paths: string[]) => paths.map((path) => there.get(path)),
  });
  const project = film();
  expect(mediaOf(withOtherFiles(project, await filesBeside(project, '/disk/Film.corvel')))).toEqual(['/disk/sea.mov', '/disk/sky.mov', '/card/sun.mov']);
});

test('a logo that was moved with a project is found also where all footage is at its place', async () => {
  const project = film();
  project.graphics.end = { ...createGraphic('End'), id: 'end', layers: [createLayer('file', { filePath: '/old/Logo.svg' })] };
  project.items.end = { id: 'end', kind: 'graphic', name: 'End', parentId: null, graphicId: 'end', createdAt: 0 };
  pretendMain({ 'media:missing': (paths: string[]) => paths.filter((path) => path.startsWith('/old/Logo')), 'media:fingerprint': () => [] });
  expect(await filesBeside(project, '/disk/Film.corvel')).toEqual(new Map([['/old/Logo.svg', '/disk/old/Logo.svg']]));
});

test.each([
  ['/', '/rushes/Day 1/A/C0001.mxf', ['/rushes/Day 1/A/C0001.mxf', '/rushes/Day 2/A/C0001.mxf', '/gone/Day 3/A/C0001.mxf']],
  ['\\', 'D:\\Day 1\\A\\C0001.mxf', ['D:\\Day 1\\A\\C0001.mxf', 'D:\\Day 2\\A\\C0001.mxf', '/gone/Day 3/A/C0001.mxf']],
])('whoever finds a file of a timeline from elsewhere finds those that moved along, each in its own folder: %s', async (slash, path, places) => {
  const { project } = testTimeline({});
  for (const day of [1, 2, 3]) {
    const media = { path: `/gone/Day ${day}/A/C0001.mxf`, fileName: 'C0001.mxf', container: 'mxf', sizeBytes: 0, durationSeconds: 2, audio: [] };
    project.items[day] = { id: `${day}`, kind: 'media', name: 'C0001', parentId: null, createdAt: 0, media, offline: true };
  }
  pretendMain({
    'media:missing': (paths: string[]) => paths.filter((other) => !places.slice(0, 2).includes(other) || !other.includes(slash)),
    'media:fingerprint': (paths: string[]) => paths.map(() => null),
  });
  const moved = withOtherFiles(project, await filesBeside(project, path, '/gone/Day 1/A/C0001.mxf'));
  expect([1, 2, 3].map((day) => moved.items[day]!.media!.path)).toEqual(places);
});

test('music that comes with the program is found on another computer, where that lies elsewhere, and no other song of its name', async () => {
  const { project } = testTimeline({});
  const songs = ['C:\\Users\\Anna\\Movri\\resources\\library\\music\\sunny.wav', 'C:\\Users\\Anna\\Music\\sunny.wav'];
  for (const path of songs) {
    const media = { path, fileName: 'sunny.wav', container: 'wav', sizeBytes: 1, durationSeconds: 2, audio: [], fingerprint: '1:a' };
    project.items[path] = { id: path, kind: 'media', name: 'Sunny', parentId: null, createdAt: 0, media };
  }
  const own = '/opt/movri/resources/library/music/sunny.wav';
  pretendMain({
    'media:missing': (paths: string[]) => paths.filter((path) => path !== own), 'media:fingerprint': () => [],
    'library:audio': () => ({ music: [{ path: own }], sounds: [] }), 'library:sample': () => [],
  });
  const { items } = await withMovedFiles(project, '/disk/Film.movrivid');
  expect(songs.map((id) => items[id]!.media!.path)).toEqual([own, songs[1]]);
});

test.each([
  ['/disk', '/'], ['E:', '\\'], ['\\\\nas\\films', '\\'],
])('a job that was moved as a whole to %s has all its files, however deep they lie beside the project', async (disk, slash) => {
  const { project } = testTimeline({});
  const files = ['Footage/Day 1/sea.mov', 'Footage/Day 2/sky.mov', 'Graphics/Logo/Frames/logo.png', 'Elsewhere/song.wav'];
  for (const name of files) {
    const media = { path: `/home/anna/Spot/${name}`, fileName: name, container: 'mov', sizeBytes: 1, durationSeconds: 2, audio: [], fingerprint: name };
    project.items[name] = { id: name, kind: 'media', name, parentId: null, createdAt: 0, media };
  }
  const job = [disk, 'Work', 'Spot', ''].join(slash);
  // Another song has the place of the old one.
  const there = new Map(files.map((name) => [job + name.replaceAll('/', slash), name === 'Elsewhere/song.wav' ? 'another' : name]));
  const computers = new Set<string | undefined>();
  pretendMain({
    'media:missing': (paths: string[]) => {
      for (const path of paths) computers.add(/^\\\\([^\\]*\\[^\\]*)/.exec(path)?.[1]);
      return paths.filter((path) => !there.has(path));
    },
    'media:fingerprint': (paths: string[]) => paths.map((path) => there.get(path)),
  });
  const moved = await withMovedFiles(project, [job, 'Project', slash, 'Spot.corvel'].join(''));
  expect(files.map((name) => moved.items[name]!.media!.path)).toEqual([...[...there.keys()].slice(0, 3), '/home/anna/Spot/Elsewhere/song.wav']);
  // A folder's name in the place of a computer's would be looked for in the whole network.
  expect([...computers].filter((computer) => computer !== undefined)).toEqual(disk.startsWith('\\\\') ? ['nas\\films'] : []);
});

test('each file is asked for once where a project opens that lacks none', async () => {
  const asked: string[] = [];
  pretendMain({
    'media:missing': (paths: string[]) => {
      asked.push(...paths);
      return [];
    },
  });
  const project = film();
  expect(await withMovedFiles(project, '/disk/Film.corvel')).toBe(project);
  expect(asked).toEqual(mediaOf(project));
});
