/*
 * Tries extracting sound, rendering and replacing, and gathering a project in a browser, with a
 * table of answers in place of the host. A test opens a dialog, confirms it with OK and then polls
 * the toasts, because the work runs on after the click. The list `written` plays the part of the
 * disk: transcoding adds a path and deleting takes it out. It is shared, so tests that look at it
 * empty it first.
 */
import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { MediaInfo } from '../../../../src/core/model/media';
import { createProject } from '../../../../src/core/model/project';
import { parseProjectFile } from '../../../../src/core/project/file';
import type { Answers } from '../../../bridge/testing';
import { addressOf } from '../../../media/testing/files';
import { isUnderWay } from '../../../model/saving/underWay';
import { clearPage } from '../../../ui/testing';
import { dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { mutate, replaceProject } from '../../core/store/edits';
import { setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { showDialog } from '../../showDialog';

// Loaded eagerly, so that the dialogs of this folder and the clip and file commands are known
// before the first test asks for them by name.
register(import.meta.glob(['./*.dialog.tsx', '../../commands/{clip,file}.commands.ts'], { eager: true, import: 'default' }));

afterEach(clearPage);

const told = () => getState().toasts.map(({ text }) => text);
const confirm = () => userEvent.click(page.getByRole('button', { name: 'OK', exact: true }));

let written: string[] = [];
const answers: Answers = {
  'sx:media.transcode': ([input, output]: [string, string]) => {
    // Thrown before the path is noted, so a source that fails leaves nothing in `written`.
    if (input.includes('silent')) throw new Error('There is no sound in it.');
    written.push(output);
    return output;
  },
  'sx:media.probe': ([path]: [string]): MediaInfo => {
    // The same answer for whatever path is asked about: 20 seconds of stereo sound and no picture.
    const sound = { index: 0, codec: 'pcm_s24le', channels: 2, sampleRate: 48_000, layout: 'stereo', durationSeconds: 20 };
    return { path, fileName: path.split('/').at(-1)!, container: 'wav', sizeBytes: 1, durationSeconds: 20, audio: [sound] };
  },
  'sx:media.deleteFile': ([path]: [string]) => written.splice(written.indexOf(path), 1).length > 0,
  'sx:dialog.open': () => ['/sounds'], 'media:fingerprint': () => [null], 'media:url': () => addressOf('numbered.mp4'),
};

/** Of items that are pressed in the Project panel. */
const extract = (...itemIds: string[]) => () => {
  setSelection({ itemIds });
  set({ focusedPanel: 'project' });
  void dispatch('clip.audio.extractAudio');
};

test('the sound of each item is taken out once; what fails is named and not imported', async () => {
  written = [];
  // The first item is named twice on purpose. Three ids make two different items, of which one
  // fails, so a single file is written and imported.
  await showDialog(extract('take', 'second take', 'take'), ({ items }) => {
    items.take!.name = 'Walk.mov';
    items['second take']!.media!.path = '/films/silent.mov';
  }, answers);
  await confirm();
  await expect.poll(told).toEqual(['Extract failed for silent.mov', 'Imported 1 item(s).']);
  // The file is named after the item, not after its media path: 'Walk.mov' becomes 'Walk.wav' in
  // the folder that was chosen.
  expect([written, Object.values(getState().project.items).at(-1)!.name]).toEqual([['/sounds/Walk.wav'], 'Walk.wav']);
});

test('photos and silent films that are selected too aren\'t failures; where nothing has sound, no folder is asked for', async () => {
  written = [];
  // An empty list of sound streams makes this item a silent film, which should be passed over
  // without a toast.
  await showDialog(extract('take', 'second take'), ({ items }) => { items['second take']!.media!.audio = []; }, answers);
  await confirm();
  await expect.poll(told).toEqual(['Imported 1 item(s).']);
  // Now the silent film is selected alone. The message comes instead of a dialog, and the count of
  // written files stays at the one from before.
  extract('second take')();
  await expect.element(page.getByText('This clip has no sound.')).toBeVisible();
  expect(written).toHaveLength(1);
});

test.each<[string, () => void]>([
  ['is gone', () => replaceProject(createProject('Other'))],
  ['shows other footage', () => mutate('Replace Footage', ({ items }) => { items.take!.media!.path = '/films/graded.mov'; })],
])('a clip that %s once its file is rendered is named, and the file goes too', async (_, change) => {
  written = [];
  // Does nothing until a transcode begins and puts its own resolve here; from then on the test
  // decides when the rendering ends.
  let finish = (): void => undefined;
  const slow: Answers = { ...answers, 'sx:media.transcode': async ([, output]: [string, string]) => {
    // Noted before the wait, so the file counts as being on the disk while it is still rendered.
    written.push(output);
    await new Promise<void>((resolve) => { finish = resolve; });
    return output;
  } };
  await showDialog('clip.audio.renderAndReplace', undefined, slow);
  await confirm();
  // Waits until the rendering is under way. Were `finish` called before that, it would still be
  // the empty function and the render would never end.
  await expect.poll(() => getState().statusText).toBe('Rendering 1 of 1');
  expect(written).toEqual(['/films/take_rendered.mov']);
  expect(isUnderWay('tool'), 'whoever leaves is asked').toBe(true);
  // The project changes while the file is being rendered. In one case the clip is gone, in the
  // other its item has a different path; both must end with nothing replaced and the file deleted.
  change();
  finish();
  await expect.poll(told).toEqual(['Ridge walk.mov was rendered for a clip that was changed or removed meanwhile. Its file was deleted.']);
  await expect.poll(() => written).toEqual([]);
  expect(getState().statusText).toBe('Ready');
});

test('whoever comes back when a project was gathered learns how much of it is missing', async () => {
  // Copying fails for each file while writing the project file works, so the run reaches its
  // closing message with 0 done.
  await showDialog('file.projectManager', undefined, {
    ...answers, 'sx:media.copyFile': () => { throw new Error('The disk is full.'); }, 'sx:media.makeDirectory': () => null,
    'export:open': () => 'project', 'export:write': () => null, 'export:close': () => ({ path: '/copy/Film.corvel', bytes: 1 }),
  });
  // OK stays disabled while the destination is blank.
  await page.getByRole('textbox', { name: 'Destination' }).fill('/copy');
  await confirm();
  // Errors wait for the person.
  await expect.poll(() => getState().toasts.at(-1)).toMatchObject({ kind: 'error', text: expect.stringMatching(/^Project Manager finished: 0\/\d/) as string });
});

test('a gathered project knows which of its films play without the proxies that stay behind', async () => {
  // Gathers the pieces of the project file as they are written, to be parsed once the run has
  // finished.
  let text = '';
  await showDialog('file.projectManager', ({ items }) => {
    // Marked as playable although the test expects false in the end. This shows that the copy's
    // flag comes from a fresh try and isn't carried over.
    Object.assign(items.take!.media!, { path: '/films/old.mpg', fileName: 'old.mpg', decodable: true });
    for (const id of ['take', 'second take']) items[id]!.proxyPath = `/proxies/${id}.mp4`;
  }, {
    ...answers, 'sx:media.copyFile': ([, to]: [string, string]) => to, 'sx:media.makeDirectory': () => null,
    'media:url': (path: string) => addressOf(path.includes('old') ? 'old.mpg' : 'numbered.mp4'),
    'export:open': () => 'project', 'export:close': () => ({ path: '/copy/Film.corvel', bytes: 1 }),
    'export:write': ({ data }: { data: Uint8Array }) => { text += new TextDecoder().decode(data); },
  });
  await page.getByRole('textbox', { name: 'Destination' }).fill('/copy');
  await page.getByRole('checkbox', { name: 'Exclude unused clips' }).click();
  await confirm();
  await expect.poll(() => told().at(-1)).toMatch(/^Project Manager finished: 2\/2/);
  const { items } = parseProjectFile(text);
  // Both items lose their proxy. The film served from 'old.mpg' is found not to play here, the one
  // served from 'numbered.mp4' is.
  expect(['take', 'second take'].map((id) => [items[id]!.proxyPath, items[id]!.media!.decodable])).toEqual([[undefined, false], [undefined, true]]);
});
