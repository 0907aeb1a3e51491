/*
 * Tests the handlers for voice-overs, temporary files, the library and the dialogs together,
 * through one helper that calls them by name. Files are real and lie in a folder made for each
 * test. Dialogs and the system's programs are stood in for by the context, which takes its answers
 * from `chosen` and notes in `heard` what it was asked.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { fileDialogServices } from './fileDialogs';
import { fileServices } from './files';
import { Library } from './library';
import { TestContext } from './testContext';

let context: TestContext;
let ask: (name: string, payload?: unknown) => Promise<unknown>;
beforeEach(() => {
  // A copy that has its library needs none made.
  process.env.MOVRI_HELPER_EXE = '/bin/true';
  context = new TestContext();
  const handlers = { ...fileServices(context), ...fileDialogServices(context), ...new Library(context).handlers };
  ask = async (name, payload) => handlers[name]!(payload);
});
afterEach(() => {
  // The environment belongs to the whole process, so the variable would otherwise reach whatever
  // runs after this test.
  delete process.env.MOVRI_HELPER_EXE;
  context.dispose();
});

function write(name: string, text = ''): string {
  const file = context.at(name);
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, text);
  return file;
}

test('voice-overs of one project are numbered', async () => {
  const data = new TextEncoder().encode('voice');
  const folder = context.at('Videos/Movri Video Editor/Voice-overs');
  // The slash in "A/B" would lead into a subfolder and becomes "_". Numbers count per project
  // name, so the recording without a name starts at 1 again, as "Project".
  expect([await ask('voice:save', { data, name: 'A/B' }), await ask('voice:save', { data, name: 'A/B' }), await ask('voice:save', { data })])
    .toEqual(['A_B voice-over 1.webm', 'A_B voice-over 2.webm', 'Project voice-over 1.webm'].map((name) => path.join(folder, name)));
  expect(readFileSync(path.join(folder, 'A_B voice-over 2.webm'), 'utf8')).toBe('voice');
  await expect(ask('voice:save', { name: 'A' })).rejects.toThrow('no recording');
});

test('a voice-over that was begun goes on in its file; no other file is written on, nor one that has gone', async () => {
  const data = new TextEncoder().encode('voice');
  const begun = await ask('voice:save', { data, name: 'C' }) as string;
  // The known path is written on at its end, so the same five letters sent twice give
  // "voicevoice".
  expect([await ask('voice:save', { data, name: 'C', path: begun }), readFileSync(begun, 'utf8')]).toEqual([begun, 'voicevoice']);
  const foreign = write('data/mattes/other.webm');
  // The path exists, but no recording of this run began there. The data goes into a new file with
  // the next number, and the foreign one stays as it is.
  expect(await ask('voice:save', { data, name: 'C', path: foreign })).toBe(begun.replace('1.webm', '2.webm'));
  rmSync(begun);
  // Appending alone would make the file anew, holding only the later part of the recording. The
  // check before it makes the request fail instead.
  await expect(ask('voice:save', { data, name: 'C', path: begun })).rejects.toThrow('ENOENT');
});

test('a voice-over that a crash kept out of its film is told of at the next start, once, unless it has gone', async () => {
  const record = () => ask('voice:save', { data: new TextEncoder().encode('voice'), name: 'A' });
  const begun = await record();
  // Asking removes the note along with reading it, so the second answer is null.
  expect([await ask('voice:brokenOff'), await ask('voice:brokenOff')]).toEqual([begun, null]);
  await record();
  await ask('voice:kept');
  expect(await ask('voice:brokenOff')).toBeNull();
  // The note still names this recording, but its file is gone, so there is nothing to tell.
  rmSync(await record() as string);
  expect(await ask('voice:brokenOff')).toBeNull();
});

test('only temporary files are removed', async () => {
  const temporary = write('data/proxies/x1.wav');
  const matte = write('data/mattes/x.mvmt');
  // Removing a file that has already gone succeeds as well, so a repeated request does no harm.
  expect([await ask('temp:remove', temporary), await ask('temp:remove', temporary), existsSync(temporary)]).toEqual([true, true, false]);
  // Each fails for its own reason: a file in another folder, a path that leaves through "..", the
  // folder itself, which doesn't lie inside itself, and a relative path.
  for (const file of [matte, context.at('data/proxies/../mattes/x.mvmt'), context.at('data/proxies'), 'x1.wav']) {
    await expect(ask('temp:remove', file)).rejects.toThrow('not a temporary file');
  }
  expect(await ask('matte:dir')).toBe(path.dirname(matte));
});

test('the library shows names and lengths from its list, else the file names', async () => {
  // Only "calm.wav" is in the list. The other song is named after its file without the extension,
  // and its length is given as 0.
  write('resources/library/music/index.json', '{"calm.wav":{"name":"Calm piano","seconds":12.5}}');
  const [calm, other] = [write('resources/library/music/calm.wav'), write('resources/library/music/My song.MP3')];
  const sample = ['b.mp4', 'a.jpg'].map((name) => write(`resources/library/sample/${name}`));
  write('resources/library/sample/version.txt');
  const { music, sounds } = await ask('library:audio') as { music: unknown[]; sounds: unknown[] };
  expect([music.length, sounds]).toEqual([2, []]);
  expect(music).toEqual(expect.arrayContaining([{ path: calm, name: 'Calm piano', seconds: 12.5 }, { path: other, name: 'My song', seconds: 0 }]));
  // The samples were written as b, a and come back as a, b, hence the reversal. The text file
  // beside them isn't among them.
  expect(await ask('library:sample')).toEqual(sample.reverse());
});

test('dialogs start where they should and answer what was chosen', async () => {
  // Nothing was put into `chosen`, so each dialog ends without a choice: null for one path, an
  // empty list for several.
  expect([await ask('dialog:locate', 'C:\\clips\\beach'), await ask('dialog:import'), await ask('dialog:exportTarget', { name: 'Trip', ext: 'webm' })])
    .toEqual([null, [], null]);
  expect(context.heard).toMatchObject([
    { title: 'Find beach', start: context.at('Videos'), filters: [{ name: 'beach', extensions: ['*'] }, { name: 'All files' }] },
    // Scans among them
    { title: 'Import media', multiple: true, filters: [{ extensions: expect.arrayContaining(['mov', 'mpeg', 'tif', 'heic', 'wav', 'aiff']) }, { name: 'All files' }] },
    { title: 'Export video', start: context.at('Videos/Trip.webm') },
  ]);
  const clip = write('clips/a.mp4');
  write('clips/notes.txt');
  // The next dialog answers with this folder, which is then searched for media; the text file in
  // it is left out.
  context.chosen.push(context.at('clips'));
  expect(await ask('dialog:importFolder')).toEqual([clip]);
  // A relative path is ignored without an error, while an absolute one that leads nowhere is
  // rejected, as the last line shows.
  await ask('shell:open', 'relative');
  await ask('shell:open', clip);
  expect(context.heard.at(-1)).toEqual(['opens', clip]);
  for (const request of ['shell:open', 'shell:show']) await expect(ask(request, context.at('gone.mp4'))).rejects.toThrow('ENOENT');
});
