/*
 * Runs collectProject against a pretended main process that answers for the folder dialog, the
 * copying and the saving. The first test reads back the project text that was sent to be saved and
 * compares its paths with the copies. The second gets one copy too few and looks at the message
 * and at the work under way. Both open their film in the one shared store, which is closed after
 * each test.
 */
import { afterEach, expect, test } from 'vitest';
import { pretendMain } from '../../bridge/testing';
import { addressOf } from '../../media/testing/files';
import { fromText } from '../../model/saving/projectText';
import { mainTrack, seqOf } from '../../model/simple/lanes';
import { testFilm, testItem } from '../../model/simple/testFilm';
import { unfinishedWork } from '../shell/editors';
import { simpleStore } from '../store/simpleStore';
import { collectProject } from './collectProject';

afterEach(() => simpleStore.close());

test('a collected project finds all that it shows among its copies, and says what has to be prepared again', async () => {
  // Collecting is answered with a map from each path to the same file name under /usb/Media, so
  // numbered.mp4 becomes /usb/Media/numbered.mp4.
  const main = pretendMain({
    'media:url': addressOf, 'dialog:folder': () => '/usb', 'shell:show': () => null, 'project:save': () => ({ path: '/usb/Film.movrivid' }),
    'project:collect': ({ files }: { files: string[] }) => Object.fromEntries(files.map((file) => [file, `/usb/Media/${file.split('/').at(-1)}`])),
  });
  const project = testFilm(100);
  // Each item starts out decodable and with an editing copy, so that what is read back shows what
  // collecting changed.
  for (const name of ['numbered.mp4', 'old.mpg', 'phone.heic']) {
    const item = testItem(project, name);
    Object.assign(item, { proxyPath: `/copies/${name}.webm` });
    Object.assign(item.media!, { path: name, decodable: true });
  }
  // A matte is a file that no item names; it has to be collected by way of the clip's mask.
  const matte = { file: '/mattes/a.matte', rate: 25, start: 0, count: 1, width: 1, height: 1 };
  const mask = { id: 'm', name: '', kind: 'matte', points: [], feather: 0, opacity: 100, expansion: 0, inverted: false, matte } as const;
  mainTrack(seqOf(project)).clips[0]!.effects.push({ id: 'e', effectId: 'opacity', name: '', enabled: true, params: {}, masks: [{ ...mask, points: [] }] });
  simpleStore.open(project, '/film.movrivid');
  await collectProject(() => undefined);

  const [{ text }] = main.payloads('project:save') as [{ text: string }];
  const copy = fromText(text);
  // The .mpg loses its editing copy and is then found unplayable, so it has to be prepared again.
  // The .heic keeps its copy, under its new path.
  const shown = ['numbered.mp4', 'old.mpg', 'phone.heic'].map((id) => copy.items[id]!).map(({ media, proxyPath }) => [media!.path, media!.decodable, proxyPath]);
  expect(shown).toEqual([
    ['/usb/Media/numbered.mp4', true, undefined], ['/usb/Media/old.mpg', false, undefined], ['/usb/Media/phone.heic', true, '/usb/Media/phone.heic.webm'],
  ]);
  expect(mainTrack(seqOf(copy)).clips[0]!.effects.flatMap(({ masks = [] }) => masks.map(({ matte }) => matte?.file))).toEqual(['/usb/Media/a.matte']);
  // Collecting works on a deep copy, so the open project still has its editing copy.
  expect(simpleStore.get().project!.items['old.mpg']!.proxyPath).toBe('/copies/old.mpg.webm');
});

test('files that are gone are named, since the collected folder lacks them', async () => {
  pretendMain({
    'media:url': addressOf, 'dialog:folder': () => '/usb', 'shell:show': () => null, 'project:save': () => ({ path: '/usb/Film.movrivid' }),
    'project:collect': () => {
      // Who closes the window now would carry half a film away.
      expect(unfinishedWork()).toEqual({ unsaved: false, exports: 0, copies: true });
      // One copy for two files: b.mp4 counts as lost.
      return { '/media/a.mp4': '/usb/Media/a.mp4' };
    },
  });
  simpleStore.open(testFilm(100, 100), '/film.movrivid');
  await collectProject(() => undefined);
  expect(unfinishedWork()).toBeNull();
  expect(simpleStore.get().toast).toMatchObject({
    kind: 'error', text: 'Collected 1 file and the project into /usb. 1 file could not be read: b.mp4',
  });
});
