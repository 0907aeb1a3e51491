import { expect, test } from 'vitest';
import type { MediaInfo } from '../../../src/core/model/media';
import { rational } from '../../../src/core/time/rational';
import { addressOf } from '../../media/testing/files';
import { addTestItem, testClip, testTimeline } from '../../model/timeline/testTimeline';
import { lutFile, registerLutFile } from '../../render/files/lutFiles';
import { mutate, replaceProject } from '../core/store/edits';
import { getState } from '../core/store/store';
import { openForTest } from '../core/testing';
import { followChangedFiles } from './changedFiles';
import { clearMediaCaches, projectMixer } from './files';

/** A colour table that makes all one grey. */
const cube = (grey: number) => `LUT_3D_SIZE 2\n${`${grey} ${grey} ${grey}\n`.repeat(8)}`;

test('files that were written anew in another program are read anew when the window comes forward, and no others', async () => {
  const context = testTimeline({});
  addTestItem(context, { id: 'shot', media: { path: '/shot.mov', fileName: 'shot.mov', container: 'mov', sizeBytes: 1, durationSeconds: 4, audio: [] } });
  let changed: string[] = [];
  let looks = 0;
  let readAnew = 0;
  openForTest(context.project, {
    'media:changed': () => { looks++; return changed; },
    'sx:media.readFile': () => new TextEncoder().encode(cube(1)),
    'sx:media.releaseDecoders': () => { readAnew++; },
  });
  await registerLutFile('/grade.cube', new Blob([cube(0)]));
  const before = lutFile('/grade.cube');
  const end = followChangedFiles();
  const comeForward = async (files: string[]) => {
    const past = looks;
    changed = files;
    window.dispatchEvent(new Event('focus'));
    await expect.poll(() => looks).toBeGreaterThan(past);
  };
  await comeForward([]);
  expect(readAnew).toBe(0);
  await comeForward(['/shot.mov']);
  await expect.poll(() => readAnew).toBe(1);
  expect(lutFile('/grade.cube')).toBe(before);
  await comeForward(['/grade.cube']);
  await expect.poll(() => readAnew).toBe(2);
  expect(lutFile('/grade.cube')).not.toEqual(before);
  end();
});

test('footage of the simple editor, which reads no timecodes, gets its own as soon as its film is opened here, which changes nothing of it', async () => {
  const context = testTimeline({});
  const found: Record<string, Partial<MediaInfo>> = { camera: { startTimecode: '10:00:40:00' }, phone: {}, gone: {}, known: { startTimecode: '01:00:00:00' } };
  for (const id of Object.keys(found)) {
    const media = { path: `/${id}.mp4`, fileName: id, container: 'mp4', sizeBytes: 1, durationSeconds: 4, startTimecode: '00:00:00:00', fingerprint: `1:${id}`, audio: [] };
    addTestItem(context, { id, media: { ...media, ...id === 'known' && { createdAt: 'then' } } });
  }
  openForTest(context.project, {
    'media:changed': () => [], 'media:replaced': () => [],
    'sx:media.probe': ([path]: [string]) => {
      if (path === '/gone.mp4') throw new Error('File not found');
      return { ...found[path.slice(1, -4)], createdAt: 'now' };
    },
  });
  const end = followChangedFiles();
  const timecodes = () => Object.keys(found).map((id) => getState().project.items[id]!.media!.startTimecode);
  await expect.poll(timecodes).toEqual(['10:00:40:00', undefined, '00:00:00:00', '00:00:00:00']);
  expect([getState().dirty, getState().history.undoLabel]).toEqual([false, undefined]);
  end();
});

test('a logo from the simple editor stays transparent in copies that are made here, and its frames are counted exactly', async () => {
  const context = testTimeline({});
  const noted = { index: 0, codec: '', width: 8, height: 8, frameRate: rational(2997, 100), pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false, durationSeconds: 4 } as const;
  const media = { path: '/logo.mov', fileName: 'logo.mov', container: 'mov', sizeBytes: 1, durationSeconds: 4, fingerprint: '1:x', audio: [], video: noted };
  addTestItem(context, { id: 'logo', media });
  const video = { ...noted, width: 16, frameRate: rational(30_000, 1001), fieldOrder: 'upper-first', hasAlpha: true };
  openForTest(context.project, { 'media:changed': () => [], 'media:replaced': () => [], 'sx:media.probe': () => ({ ...media, video, createdAt: 'now' }) });
  const end = followChangedFiles();
  await expect.poll(() => getState().project.items.logo!.media!.video).toEqual({ ...video, width: 8 });
  end();
});

test('what has come in since is looked at before somebody works on it in another program', async () => {
  let seen: string[] = [];
  openForTest(testTimeline({}).project, { 'media:changed': (paths: string[]) => { seen = paths; return []; } });
  const end = followChangedFiles();
  mutate('Import', (project, sequence) => {
    addTestItem({ project, sequence: sequence! }, { id: 'shot', media: { path: '/shot.mov', fileName: 'shot.mov', container: 'mov', sizeBytes: 1, durationSeconds: 4, audio: [] } });
  });
  window.dispatchEvent(new Event('blur'));
  await expect.poll(() => seen).toEqual(['/shot.mov']);
  end();
});

test('a film that was written anew is seen itself: its proxy shows the older one', async () => {
  const context = testTimeline({});
  const media = { path: '/shot.wav', fileName: 'shot.wav', container: 'wav', sizeBytes: 1, durationSeconds: 4, audio: [{ index: 0, codec: 'pcm', channels: 2, sampleRate: 48_000, layout: 'stereo', durationSeconds: 4 }] };
  addTestItem(context, { id: 'shot', media: { ...media, fingerprint: '1:a' }, proxyPath: '/proxy.mp4' });
  let fingerprint = '1:a';
  let readAnew = 0;
  const proxy = () => getState().project.items.shot!.proxyPath;
  /** What there was each time somebody looked. */
  const proxies: (string | undefined)[] = [];
  openForTest(context.project, {
    'media:changed': () => ['/shot.wav'], 'sx:media.releaseDecoders': () => { readAnew++; }, 'sx:media.probe': () => media,
    'media:fingerprint': () => {
      proxies.push(proxy());
      return [fingerprint];
    },
    'media:url': () => addressOf('numbered.mp4'),
  });
  // Its time alone tells nothing.
  const end = followChangedFiles();
  await expect.poll(() => readAnew).toBe(1);
  fingerprint = '2:b';
  window.dispatchEvent(new Event('focus'));
  await expect.poll(proxy).toBeUndefined();
  expect(new Set(proxies)).toEqual(new Set(['/proxy.mp4']));
  end();
});

test('what was written anew while another project was opened is read anew for that', async () => {
  const context = testTimeline({});
  addTestItem(context, { id: 'shot', media: { path: '/shot.mov', fileName: 'shot.mov', container: 'mov', sizeBytes: 1, durationSeconds: 4, audio: [] } });
  let changed = ['/shot.mov'];
  let readAnew = 0;
  openForTest(context.project, {
    'media:changed': () => {
      const told = changed;
      changed = [];
      if (told.length > 0) replaceProject({ ...context.project, id: 'other' });
      return told;
    },
    'sx:media.releaseDecoders': () => { readAnew++; },
  });
  const end = followChangedFiles();
  await expect.poll(() => readAnew).toBe(1);
  end();
});

test('a film that plays while files are read anew is heard without a hole', async () => {
  const context = testTimeline({ A1: [testClip(0, 50, { kind: 'audio', itemId: 'shot' })] });
  const audio = [{ index: 0, codec: 'opus', channels: 1, sampleRate: 48_000, layout: 'mono', durationSeconds: 1 }];
  addTestItem(context, { id: 'shot', media: { path: 'voice.webm', fileName: 'voice.webm', container: 'webm', sizeBytes: 1, durationSeconds: 1, audio } });
  openForTest(context.project, { 'media:url': addressOf, 'sx:media.releaseDecoders': () => null });
  const mixing = projectMixer.render(context, 0, 20);
  await clearMediaCaches();
  expect((await mixing)?.channels[0]!.some((sample) => sample !== 0)).toBe(true);
});
