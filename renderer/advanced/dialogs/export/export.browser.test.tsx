/*
 * Drives the export dialog in a real browser page against a sample film, with a pretended host in
 * place of the render queue. Before each test the host's answers, the store and the dialog are set
 * up afresh. A test then fills in fields by their labels, presses buttons, and reads back what the
 * queue was sent, which toasts appeared and what the summary says. Job states and requests for
 * captions go the other way, through the listeners that were caught when the page subscribed. Many
 * steps end in a poll, because the queue, the store and the page answer later than the press that
 * caused it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Locator } from 'vitest/browser';
import { page, userEvent } from 'vitest/browser';
import type { ExportJob, ExportJobRequest } from '../../../../src/core/export/exportJob';
import { createClip } from '../../../../src/core/model/clip';
import { deepCopy } from '../../../../src/core/model/copy';
import type { HostRequest } from '../../../../src/core/host/renderRequest';
import type { Bridge } from '../../../bridge/bridge';
import { setHost } from '../../../bridge/host';
import { newEffect } from '../../../model/effects/effects';
import { Questions } from '../../../ui';
import { clearPage, show } from '../../../ui/testing';
import { createHostAdapter } from '../../core/host/hostAdapter';
import { dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { activeSequence, addSequence, adjustProject, mutate } from '../../core/store/edits';
import { getState, set } from '../../core/store/store';
import { followExports } from '../../media/export/frameServer';
import { openSampleFilm } from '../../sampleFilm';
import { DialogHost } from '../../shell/DialogHost';

// Eager loading puts the dialog and its command into the registry before the first test, so that
// `file.export.media` can be dispatched in the setup.
register(import.meta.glob(['./*.dialog.tsx', '../../commands/export.commands.ts'], { eager: true, import: 'default' }));

/**
 * Read once, while the module loads and before a test has exported anything. The setup puts it
 * back, as an export changes what the next dialog begins with.
 */
const usual = getState().lastExportSettings;
/** What the render queue was asked for, and what it tells. */
let started: ExportJobRequest[];
let tell: (jobs: Partial<ExportJob>[]) => void;
/** Asks the window for a piece of an export. */
let request: (asked: HostRequest) => void;
/** Texts of the files that were written for exports. */
let written: string[];
/** Why it refuses. */
let refusal = '';
/** Files that are there already. */
let present: string[] = [];

// Leaves each test with the dialog already open on the sample film, nothing started and no file
// present. A test that needs the project changed before the dialog reads it presses Cancel first,
// or opens the dialog a second time.
beforeEach(async () => {
  await page.viewport(1024, 680);
  [started, written, refusal, present] = [[], [], '', []];
  openSampleFilm({
    'sx:exports.start': ([request]: [ExportJobRequest]) => {
      // Throws before the request is noted, so a refused export never counts in `started`. The
      // message is what the toast shows as its reason.
      if (refusal) throw new Error(refusal);
      started.push(request);
    },
    'sx:media.writeFile': ([, text]: [string, string]) => { written.push(text); },
    'sx:respond': () => null,
    'media:missing': (files: string[]) => files.filter((file) => !present.includes(file)),
  });
  // Catches the listeners as the page subscribes, so that a test can play the host by calling
  // `tell` or `request`. The returned function stands for the unsubscribing that callers of `on`
  // expect.
  Object.assign((globalThis as unknown as { movri: Bridge }).movri, {
    on: (event: string, listener: typeof tell & typeof request) => {
      if (event === 'progress:sx-exports') tell = listener;
      if (event === 'progress:sx-request') request = listener;
      return () => undefined;
    },
  });
  setHost(createHostAdapter());
  // Has to come after `on` was replaced: a subscription made before that would go past `tell` and
  // `request` and leave them unassigned.
  followExports();
  // The store outlives a single test. Settings, toasts or an open dialog of the test before would
  // otherwise change names, counts of toasts and polls for an empty list of dialogs.
  set({ lastExportSettings: usual, lastExported: null, toasts: [], dialogs: [] });
  show(<main data-density="compact"><DialogHost /><Questions /></main>);
  await dispatch('file.export.media');
});
afterEach(clearPage);

/**
 * Exact, because several labels contain others: “Format” would also find “Pixel format” or
 * “Caption file format”.
 */
const field = (name: string) => page.getByLabelText(name, { exact: true });
/** Without a mouse: its second press in half a second would be that of a double-click, which no dialog hears that has opened since. */
const press = async (name: string, within: Pick<Locator, 'getByRole'> = page) => {
  // Looked up within `within`, as a question may lie over the dialog and have a button of the same
  // name, such as Cancel.
  const button = within.getByRole('button', { name, exact: true });
  await expect.element(button).toBeEnabled();
  // The event has to bubble, since React listens at the root and not at the button itself. Waiting
  // for the button to be enabled matters too: the dialog disables Export and Queue while an export
  // is being sent.
  button.element().dispatchEvent(new MouseEvent('click', { bubbles: true }));
};
const choose = (list: string, option: string) => userEvent.selectOptions(field(list), option);
const output = () => (field('Output path').element() as HTMLInputElement).value;
/**
 * Tab takes the focus out of the field, so that a field which takes its text on leaving has it
 * before the next step reads the settings.
 */
const type = async (name: string, text: string) => {
  await userEvent.fill(field(name), text);
  await userEvent.keyboard('{Tab}');
};
/**
 * A toast without a detail gives `undefined` in second place, which the expectations spell out.
 */
const told = () => getState().toasts.map(({ text, detail }) => [text, detail]);

// The path keeps everything before its last ending: “Day 1.final.mp4” becomes “Day 1.final.mov”,
// then “.wav”, then “.mp4” again with the 720p preset. Reopening shows which choices are carried
// over: the path is, but the typed width is not, as the size comes from the sequence again.
test('the name follows the format, a preset brings its choices, and the next export begins with them', async () => {
  expect(output()).toMatch(/^[\w.-]+\.mp4$/);
  await type('Output path', '/films/Day 1.final.mp4');
  await choose('Format', 'QuickTime (Apple ProRes)');
  expect(output()).toBe('/films/Day 1.final.mov');
  await choose('Preset', 'WAV 48 kHz 24-bit');
  expect([output(), (field('Export Video').element() as HTMLInputElement).disabled]).toEqual(['/films/Day 1.final.wav', true]);
  await choose('Preset', '720p');
  // An odd width goes out as the next even one: 1081 is sent as 1082, while the height of the
  // preset stays 720.
  await type('Frame width', '1081');
  await press('Queue');
  await expect.poll(() => started.length).toBe(1);
  expect(started[0]).toMatchObject({ startFrame: 0, endFrame: 300, settings: { format: 'h264', presetId: 'h264-720p', width: 1082, height: 720, outputPath: '/films/Day 1.final.mp4' } });
  expect(told()).toEqual([['Added to the render queue.', '/films/Day 1.final.mp4']]);
  // Queue has left the dialog open, so a second export can be sent from it with another range. The
  // marks of the sample film lie at frames 20 and 80, and the second job must have an id of its
  // own.
  await choose('Source range', 'Sequence In/Out');
  await press('Export');
  await expect.poll(() => getState().dialogs).toEqual([]);
  expect([started[1]!.startFrame, started[1]!.endFrame, started[1]!.id === started[0]!.id]).toEqual([20, 80, false]);
  await dispatch('file.export.media');
  await expect.poll(output).toBe('/films/Day 1.final.mp4');
  expect(field('Frame width').element()).toHaveProperty('value', '1920');
});

// The marks pass through three states. Queue leaves them at 20 and 80, closing the dialog clears
// them, and the report that the job was cancelled brings them back. The choice of range goes with
// them: “Entire Sequence” while there are no marks, “Sequence In/Out” once they are back.
test('a range that was marked for an export is marked as long as the window is open, and again if no film came of it', async () => {
  const marks = () => [activeSequence()!.inPoint, activeSequence()!.outPoint];
  const range = () => (field('Source range').element() as HTMLSelectElement).selectedOptions[0]!.label;
  await choose('Source range', 'Sequence In/Out');
  await type('Output path', '/films/part.mp4');
  await press('Queue');
  await expect.poll(() => started.length).toBe(1);
  expect(marks()).toEqual([20, 80]);
  await press('Cancel');
  await expect.poll(marks).toEqual([null, null]);
  await dispatch('file.export.media');
  await expect.poll(range).toBe('Entire Sequence');
  // This closing comes from a dialog that exported nothing, so it has no marks to clear. The
  // report follows it to show that the marks return without a dialog being open.
  await press('Cancel');
  tell([{ ...started[0], status: 'cancelled' }]);
  await expect.poll(marks).toEqual([20, 80]);
  await dispatch('file.export.media');
  await expect.poll(range).toBe('Sequence In/Out');
});

// Crop, proxies, overlay and loudness are set in one export and looked for in the summary of the
// next one, for the same film. They outlast a change of preset, too.
test('what the last export did to its picture and how loud it was are named beside the next one', async () => {
  const summary = () => document.querySelector('.export-summary')!.textContent;
  expect(summary()).not.toMatch(/Overlay|LUFS|Crop|Proxies/);
  await type('Crop top', '140');
  await page.getByRole('checkbox', { name: /^Use Proxies/ }).click();
  await page.getByRole('radio', { name: 'Audio' }).click();
  await page.getByRole('checkbox', { name: /^Normalise loudness/ }).click();
  await page.getByRole('radio', { name: 'Effects' }).click();
  await page.getByRole('checkbox', { name: 'Timecode Overlay' }).click();
  await press('Export');
  await expect.poll(() => getState().dialogs).toEqual([]);
  await dispatch('file.export.media');
  await choose('Preset', 'ProRes 422 HQ');
  await expect.poll(summary).toMatch(/Timecode Overlay.*Crop.*Proxies/);
  // Sound alone has no picture to draw over, so the overlay leaves the summary, while the loudness
  // stays. −23 is the level that the dialog fills in when the switch is turned on without earlier
  // values.
  await choose('Preset', 'WAV 48 kHz 24-bit');
  await expect.poll(summary).not.toContain('Overlay');
  expect(summary()).toContain('−23 LUFS');
});

// Index 1 is the second audio track, hence “A2” in the note. The dialog stays open while the
// project changes, so the summary has to follow the store and not a copy from when it was opened.
test('a track that was left soloed is named before the film goes out without the others', async () => {
  const summary = () => document.querySelector('.export-summary')!.textContent;
  const solo = (index: number, solo: boolean) => adjustProject((_, sequence) => { sequence!.audioTracks[index]!.solo = solo; });
  expect(summary()).not.toContain('Solo');
  solo(1, true);
  await expect.poll(summary).toContain('Only A2 will be heard: “Solo” is on.');
  // Nothing is missing where all that sounds is soloed.
  solo(0, true);
  await expect.poll(summary).not.toContain('Solo');
});

// The note is about an empty choice and not about the disk: no file counts as present here, and
// yet the note goes as soon as a path is typed. The first effect stays switched on during the
// second round, so both have to be content at its end.
test('a look or a picture that goes over the film is told to lack its file until one is chosen', async () => {
  const summary = () => document.querySelector('.export-summary')!.textContent;
  await page.getByRole('radio', { name: 'Effects' }).click();
  for (const [effect, file] of [['Ruzudod Look / LUT', 'Look file'], ['Image Overlay', 'Overlay image']] as const) {
    await page.getByRole('checkbox', { name: effect }).click();
    await expect.poll(summary).toContain(`${effect}: no file is chosen`);
    await type(file, '/client/file');
    await expect.poll(summary).not.toContain('no file is chosen');
    expect(summary()).toContain(effect);
  }
});

// Going from one format to another must not carry over a profile that the new one doesn't have.
// After DNxHR, the 720p preset shows the profile “High”, the first pixel format of its list and a
// width of 1280.
test('each format begins with the quality that people expect of it, and a film has the ending of what it is', async () => {
  const profile = () => (field('Profile').element() as HTMLSelectElement).selectedOptions[0]!.label;
  await choose('Format', 'QuickTime (Apple ProRes)');
  expect(profile()).toBe('ProRes 422');
  await choose('Format', 'Avid DNxHR / DNxHD');
  await choose('Preset', '720p');
  expect([profile(), (field('Pixel format').element() as HTMLSelectElement).value, (field('Frame width').element() as HTMLInputElement).value])
    .toEqual(['High', (field('Pixel format').element() as HTMLSelectElement).options[0]!.value, '1280']);
  // Takes its size from the sequence, so the 1280 of the preset before has to give way to 1920.
  await choose('Preset', 'Match Source – High bitrate');
  expect(field('Frame width').element()).toHaveProperty('value', '1920');
  await type('Output path', '/films/Day 1.mp4');
  await choose('Multiplexer', 'QuickTime');
  expect(output()).toBe('/films/Day 1.mov');
  await choose('Format', 'Avid DNxHR / DNxHD');
  // The ending is put right when the film is sent. A known one of another format is replaced, a
  // missing one is added, and “.MOV” stays as typed because case doesn't matter. The “.2” in “d
  // 1.2” is no ending of a film, so it is kept and “.mov” follows it.
  const typed: [name: string, written: string][] = [['a.mp4', 'a.mov'], ['b', 'b.mov'], ['c.MOV', 'c.MOV'], ['d 1.2', 'd 1.2.mov']];
  for (const [i, [name, written]] of typed.entries()) {
    await type('Output path', `/films/${name}`);
    await press('Queue');
    await expect.poll(() => started[i]?.settings.outputPath).toBe(`/films/${written}`);
  }
});

// Goes through presets that differ in size and bitrate and notes the numbers after each. A typed
// bitrate of 30 must be gone when the vertical preset is chosen again, which brings back 14 and
// 24.
test('a preset leaves nothing behind for the next one, and isn’t shown for a film of another size', async () => {
  // Fields that a format doesn't offer simply add no number, which is why ProRes yields two values
  // instead of four. `parseFloat` drops the unit, so “50 Mb/s” is read as 50.
  const numbers = () => ['Frame width', 'Frame height', 'Target bitrate', 'Maximum bitrate'].flatMap((name) => field(name).elements().map((number) => parseFloat((number as HTMLInputElement).value)));
  const preset = () => (field('Preset').element() as HTMLSelectElement).selectedOptions[0]!.label;
  const found: unknown[] = [];
  for (const name of ['Match Source – Medium bitrate', '2160p 4K', 'Vertical 1080 x 1920']) {
    await choose('Preset', name);
    found.push(numbers());
  }
  await type('Target bitrate', '30');
  await choose('Preset', 'ProRes 422 HQ');
  found.push(numbers());
  await choose('Preset', 'Vertical 1080 x 1920');
  await press('Export');
  await expect.poll(() => started[0]?.settings).toMatchObject({ width: 1080, height: 1920 });
  await dispatch('file.export.media');
  // The reopened dialog has the size of the sequence, 1920 by 1080, but still the bitrates of the
  // vertical preset. That mixture is no preset any more, so the list must say “Custom”.
  await expect.poll(() => [preset(), ...numbers()]).toEqual(['Custom', 1920, 1080, 14, 24]);
  expect(found).toEqual([[1920, 1080, 8, 12], [3840, 2160, 50, 68], [1080, 1920, 14, 24], [1920, 1080]]);
});

// A list reports no change when the option it already shows is picked again. So the preset has to
// turn to “Custom” as soon as a format or a number departs from it. Otherwise “2160p 4K” couldn't
// be chosen anew to bring its 50 Mb/s back after 30 was typed.
test('a preset can be chosen again after something else was, and leaves nothing behind then either', async () => {
  const found: unknown[] = [];
  const look = () => found.push([(field('Preset').element() as HTMLSelectElement).selectedOptions[0]!.label, output().slice(-4)]);
  for (const [list, option] of [['Preset', 'WAV 48 kHz 24-bit'], ['Format', 'H.264'], ['Preset', 'WAV 48 kHz 24-bit'], ['Preset', '2160p 4K']] as const) {
    await choose(list, option);
    look();
  }
  await type('Target bitrate', '30');
  look();
  await choose('Preset', '2160p 4K');
  expect(field('Target bitrate').element()).toHaveProperty('value', '50 Mb/s');
  // HEVC is chosen while the size is still that of the 4K preset. The ProRes preset must then
  // bring the sequence's width of 1920, not keep 3840.
  await choose('Format', 'HEVC (H.265)');
  await choose('Preset', 'ProRes 422 HQ');
  expect(field('Frame width').element()).toHaveProperty('value', '1920');
  expect(found).toEqual([['WAV 48 kHz 24-bit', '.wav'], ['Custom', '.mp4'], ['WAV 48 kHz 24-bit', '.wav'], ['2160p 4K', '.mp4'], ['Custom', '.mp4']]);
});

// The choice is kept while a format can't use it and merely shown as “Progressive” in a disabled
// list. That is why “Lower First” is there again with ProRes, after two formats without it.
test('the order of fields is offered where a film can have one, and comes back with such a format', async () => {
  const order = () => {
    const list = field('Field order').element() as HTMLSelectElement;
    return [list.selectedOptions[0]!.label, list.disabled];
  };
  await choose('Field order', 'Lower First');
  const found: unknown[] = [];
  for (const format of ['Avid DNxHR / DNxHD', 'WebM (VP9)', 'QuickTime (Apple ProRes)']) {
    await choose('Format', format);
    found.push(order());
  }
  expect(found).toEqual([['Progressive', true], ['Progressive', true], ['Lower First', false]]);
});

// 3840 by 2160 has four times the pixels of 1920 by 1080, so the unchanged bitrate becomes too low
// for it. At 50 Mb/s, the value that the 4K preset uses, the note goes.
test('a bitrate that is too low for the size of the pictures is told of', async () => {
  const isTold = () => /may fall into blocks/.test(document.querySelector('.export-summary')!.textContent);
  const seen = [isTold()];
  await type('Frame width', '3840');
  await type('Frame height', '2160');
  await expect.poll(isTold).toBe(true);
  await type('Target bitrate', '50');
  await expect.poll(isTold).toBe(false);
  expect(seen).toEqual([false]);
});

// Clips of 25 frames start at every fiftieth frame, which leaves black at 25–50, 75–100, 125–150,
// 175–200 and 225–250. At 25 frames a second the fourth stretch runs from second 7 to 8 and the
// fifth from 9 to 10, and those begin the tooltip. The pattern is open at its end, so a later
// stretch may follow.
test('where the film is black is told of each stretch, of the fourth and later ones as a tooltip', async () => {
  // Clears all video tracks, since a clip on a higher one would cover a gap. The id of the first
  // clip's item is read before that, as the new clips need an item of the project.
  mutate('Gaps', ({ activeSequenceId, sequences }) => {
    const { videoTracks } = sequences[activeSequenceId!]!;
    const { itemId } = videoTracks[0]!.clips[0]!;
    for (const track of videoTracks) track.clips = [];
    videoTracks[0]!.clips = [0, 50, 100, 150, 200, 250].map((start) => createClip({ itemId, start, duration: 25 }));
  });
  const rest = () => document.querySelector<HTMLElement>('.export-summary [data-tip]')?.dataset.tip;
  await expect.poll(rest).toMatch(/^00:00:07:00 → 00:00:08:00, 00:00:09:00 → 00:00:10:00/);
});

// 5.1 has six channels, of which the film fills two, so the note speaks of the other four. Mono
// must take the note away again.
test('who chooses 5.1 reads that the film has sound on two of its channels', async () => {
  const isTold = () => /other four channels/.test(document.querySelector('.export-summary')!.textContent);
  await page.getByRole('radio', { name: 'Audio' }).click();
  const found = [isTold()];
  for (const channels of ['5.1', 'Mono']) {
    await choose('Channels', channels);
    found.push(isTold());
  }
  expect(found).toEqual([false, true, false]);
});

// Each case picks a format, makes choices that clash with it or with each other, and reads what
// the summary puts in their place. The AVI case expects nothing: there the same FLAC that WAV
// turns down is accepted.
test('what a format can’t hold, or what doesn’t go together, is told with what the film gets in its place', async () => {
  // Cuts out the part between its heading and the next one. Without the heading there is no match
  // and the result is `undefined`, which stands for “nothing to tell”. `textContent` joins the
  // entries without a space, hence “HzChannels” in the MP3 case.
  const told = () => /Not possible as chosen(.*?)(Without|Range)/.exec(document.querySelector('.export-summary')!.textContent)?.[1];
  const cases: [format: string, tab: string, choices: [list: string, option: string][], told?: string][] = [
    ['Waveform Audio (WAV)', 'Audio', [['Bit depth', '16-bit'], ['Audio codec', 'FLAC']], 'Codec: Uncompressed 16-bit'],
    ['MP3 Audio', 'Audio', [['Channels', '5.1'], ['Sample rate', '96000 Hz']], 'Sample rate: 48000 HzChannels: Stereo'],
    ['AVI', 'Audio', [['Channels', 'Stereo'], ['Sample rate', '48000 Hz'], ['Audio codec', 'FLAC']]],
    ['H.264', 'Audio', [['Audio codec', 'Uncompressed 24-bit']], 'Codec: AAC'],
    ['Avid DNxHR / DNxHD', 'Video', [['Profile', 'DNxHR SQ'], ['Pixel format', '10-bit 4:2:2']], 'Pixel format: 8-bit 4:2:2'],
    ['H.264', 'Video', [['Pixel format', '8-bit 4:2:2']], 'Profile: High 4:2:2'],
    ['HEVC (H.265)', 'Video', [['Profile', 'Main 10']], 'Profile: Main'],
  ];
  for (const [format, tab, choices, expected] of cases) {
    await choose('Format', format);
    // Checked before the new choices are made: picking a format has to clear the clash that the
    // case before left behind, or the next result would mix both. The order of the cases therefore
    // matters.
    expect(told(), format).toBe(undefined);
    await page.getByRole('radio', { name: tab, exact: true }).click();
    for (const [list, option] of choices) await choose(list, option);
    await expect.poll(told, { message: format }).toBe(expected);
  }
});

// The text is taken once before and once after the change, so the notes are shown to come from the
// project and not to stand there always. The clip is renamed so that the note can be matched with
// a known name.
test('a film tells before it leaves what its sequence asks for in vain: wider colours, and a steady camera that nobody had analysed', async () => {
  const summary = () => document.querySelector('.export-summary')!.textContent;
  const found = [summary()];
  await press('Cancel');
  mutate('Test', (_, sequence) => {
    sequence!.settings.workingColorSpace = 'rec2020';
    const [track] = sequence!.videoTracks;
    // The effect is newly made and was never analysed, which is the state that the second note is
    // about.
    Object.assign(track!.clips[0]!, { name: 'Walk', effects: [newEffect('warp-stabilizer')] });
  });
  await dispatch('file.export.media');
  await expect.poll(summary).toContain('Working colour space: Rec. 709');
  found.push(summary());
  const words = 'Without an analysis, Warp Stabilizer does nothing in Walk.';
  expect(found.map((text) => [text.includes('Working colour space'), text.includes(words)])).toEqual([[false, false], [true, true]]);
});

// The name of the codec and the separate field for the depth have to agree. The dialog fills both
// from `shownSound`, not from the raw settings, so a depth that a format sets by itself is seen
// too: 16-bit for ProRes, 24-bit for MXF and WAV.
test('uncompressed sound is shown with the depth that it gets', async () => {
  await page.getByRole('radio', { name: 'Audio' }).click();
  const shown = () => ['Audio codec', 'Bit depth'].map((name) => (field(name).element() as HTMLSelectElement).selectedOptions[0]!.label);
  const found: unknown[] = [];
  for (const format of ['QuickTime (Apple ProRes)', 'MXF OP1a', 'Waveform Audio (WAV)']) {
    await choose('Format', format);
    found.push(shown());
  }
  expect(found).toEqual([['Uncompressed 16-bit', '16-bit'], ['Uncompressed 24-bit', '24-bit'], ['Uncompressed 24-bit', '24-bit']]);
});

// WAV switches the picture off and GIF the sound. The format that follows must switch it on again,
// or a film would go out silent or without pictures. The names differ in each round, so no
// question about replacing gets in the way.
test('a film that is exported after its sound alone, or after a silent format, has picture and sound again', async () => {
  for (const [i, format] of ['Waveform Audio (WAV)', 'H.264', 'Animated GIF', 'QuickTime (Apple ProRes)'].entries()) {
    await choose('Format', format);
    await type('Output path', `/films/${i}`);
    await press('Queue');
    await expect.poll(() => started.length).toBe(i + 1);
  }
  expect(started.map(({ settings }) => [settings.exportVideo, settings.exportAudio])).toEqual([[false, true], [true, true], [true, false], [true, true]]);
});

// Covers the ways an export can end badly: no name, a question that is answered with Cancel, a
// refusal by the queue, and a job that fails later. The dialog stays open until an export was
// accepted, so the presses can follow one another.
test('an older film is replaced only after a question, and what fails is told with its reason', async () => {
  present = ['/films/film.mp4'];
  // None of the three paths names a file: nothing at all, a bare ending, and a bare folder. Each
  // attempt adds one more toast, hence `i + 1` of them.
  for (const [i, path] of ['', '.mp4', '/films/'].entries()) {
    await type('Output path', path);
    await press('Export');
    await expect.poll(told).toEqual(Array(i + 1).fill(['Choose an output file first.', undefined]));
  }
  // The bare name must be looked up in its folder, as the host knows the older film as
  // “/films/film.mp4”. Asked for “film.mp4” it would say that the file is missing, and no question
  // would appear.
  await type('Output path', 'film.mp4');
  await press('Export');
  await press('Cancel', page.getByRole('dialog', { name: 'Replace “film.mp4”?' }));
  expect(started).toEqual([]);
  refusal = 'That range holds no frames.';
  await press('Export');
  await press('Replace');
  await expect.poll(() => told().at(-1)).toEqual(['Could not start the export.', 'That range holds no frames.']);
  refusal = '';
  // The question comes again after the refusal: a yes given to it holds for that one attempt and
  // isn't kept by the dialog.
  await press('Export');
  await press('Replace');
  await expect.poll(() => getState().dialogs).toEqual([]);
  tell([{ ...started[0], status: 'failed', error: 'take.mov gives no picture.' }]);
  await expect.poll(() => told().at(-1)).toEqual(['film.mp4 could not be exported.', 'take.mov gives no picture.']);
});

// The list holds two failed jobs, but one toast is expected: the job whose id begins with
// “preview” is passed over. Hearing of the same jobs again through the event must not add a second
// toast.
test('an export that ended with the page before this one is told of once', async () => {
  const lost = { label: 'film.mp4', status: 'failed', error: 'The window was interrupted.' } as const;
  const jobs = [{ id: 'exp_before', ...lost }, { id: 'preview_before', ...lost }];
  openSampleFilm({ 'sx:exports.list': () => jobs });
  followExports();
  await expect.poll(told).toEqual([['film.mp4 could not be exported.', 'The window was interrupted.']]);
  tell(jobs);
  expect(told()).toHaveLength(1);
});

// The first question comes although no such file exists yet: the waiting job alone is reason
// enough. Once the job is done and the file is there, the name is asked about as before.
test('no film takes the place of one that waits in the queue, or was just made, without a question', async () => {
  const answer = (name: string) => press(name, page.getByRole('dialog', { name: 'Replace “Master.mov”?' }));
  await choose('Format', 'QuickTime (Apple ProRes)');
  await type('Output path', '/films/Master');
  await press('Queue');
  await expect.poll(() => started.map(({ settings }) => settings.outputPath)).toEqual(['/films/Master.mov']);
  // The page learns of the job's state through this report, so it has to arrive before Queue is
  // pressed again.
  tell([{ ...started[0], status: 'queued' }]);
  await press('Queue');
  await answer('Cancel');
  expect(started.length).toBe(1);
  tell([{ ...started[0], status: 'done' }]);
  present = ['/films/Master.mov'];
  await press('Queue');
  await answer('Replace');
  await expect.poll(() => started.length).toBe(2);
});

// The range begins at frame 20, which is 0.8 seconds in. Times in the written file count from
// there: the first caption starts at zero and ends after 1.2 seconds, that is 30 frames later, at
// frame 50 of the sequence. Both ways of export ask for the same text.
test('captions go into the film or beside it, counted from its first frame', async () => {
  await page.getByRole('radio', { name: 'Captions' }).click();
  // The track that is taken, whether or not somebody chose it.
  expect((field('Caption track').element() as HTMLSelectElement).selectedOptions[0]!.label).toBe(activeSequence()!.captionTracks[0]!.name);
  await choose('Source range', 'Sequence In/Out');
  for (const [i, where] of ['Embed in Output File', 'Create Sidecar File'].entries()) {
    await choose('Caption export', where);
    expect((field('Caption file format').element() as HTMLSelectElement).selectedOptions[0]!.label).toBe('SubRip (.srt)');
    await press('Queue');
    await expect.poll(() => started.length).toBe(i + 1);
    request({ kind: 'captions', requestId: 'r1', jobId: started[i]!.id, path: '/scratch/captions' });
    await expect.poll(() => written[i]).toContain('00:00:00,000 --> 00:00:01,200\nWe left before sunrise.');
  }
});

// The inner sequence has to be copied before the outer one is emptied, as it is the one that keeps
// the captions. The outer one is left with a single nested clip and no caption track, so a look at
// its own tracks alone would find nothing to tell.
test('captions of a nested sequence are told of too, as long as the film goes without them', async () => {
  mutate('Nest', ({ sequences }, sequence) => {
    sequences.inner = { ...deepCopy(sequence!), id: 'inner' };
    sequence!.captionTracks = [];
    for (const track of sequence!.videoTracks) track.clips = [];
    sequence!.videoTracks[0]!.clips = [createClip({ kind: 'video', nestedSequenceId: 'inner', start: 0, duration: 100 })];
  });
  await page.getByRole('radio', { name: 'Captions' }).click();
  const lack = page.getByText('Without the captions that the monitor shows.');
  await expect.element(lack).toBeVisible();
  await choose('Caption export', 'Burn Captions Into Video');
  await expect.element(lack).not.toBeInTheDocument();
});

// Without a choice, burning in takes all visible tracks and sends no `trackId`, while the first
// track is shown for the other ways. Once a track was picked, it stays picked when the way of
// export changes.
test('captions that are burnt in are those that are seen, however many, until one is chosen', async () => {
  const [first] = activeSequence()!.captionTracks;
  mutate('Track', (_, sequence) => { sequence!.captionTracks.push({ ...deepCopy(first!), id: 'second', name: 'Second language' }); });
  const track = () => (field('Caption track').element() as HTMLSelectElement).selectedOptions[0]!.label;
  await page.getByRole('radio', { name: 'Captions' }).click();
  expect(track()).toBe(first!.name);
  const lack = page.getByText('Without the captions that the monitor shows.');
  await expect.element(lack).toBeVisible();
  await choose('Caption export', 'Burn Captions Into Video');
  await expect.element(lack).not.toBeInTheDocument();
  expect(track()).toBe('All that are visible');
  await press('Queue');
  await choose('Caption track', 'Second language');
  await press('Queue');
  await expect.poll(() => started.map(({ settings }) => settings.captions.trackId)).toEqual([undefined, 'second']);
  await choose('Caption export', 'Create Sidecar File');
  expect(track()).toBe('Second language');
});

test('a custom range and a name are those of their own film: another one begins with all of it, and replaces nothing', async () => {
  await type('Output path', '/films/First.mp4');
  await type('Crop top', '140');
  await choose('Source range', 'Custom');
  // At 25 frames a second, 2 seconds are frame 50 and 50 seconds frame 1250. The end lies beyond
  // the 300 frames of the film and is sent as typed.
  await type('Custom start', '00:00:02:00');
  await type('Custom end', '00:00:50:00');
  await page.getByRole('radio', { name: 'Metadata' }).click();
  await type('Title', 'Day 1');
  await type('Copyright', 'Coast Films');
  const { activeSequenceId: id } = getState().project;
  const ranges = () => started.map(({ startFrame, endFrame }) => [startFrame, endFrame]);
  await press('Export');
  await expect.poll(() => getState().dialogs).toEqual([]);
  await dispatch('file.export.media');
  await press('Export');
  await expect.poll(() => getState().dialogs).toEqual([]);
  expect(ranges()).toEqual([[50, 1250], [50, 1250]]);

  addSequence('Second cut');
  // A new sequence needs clips to have a length. These are copied, so that both sequences don't
  // share the same clip objects.
  mutate('Clip', ({ sequences }, sequence) => { sequence!.videoTracks[0]!.clips = deepCopy(sequences[id!]!.videoTracks[0]!.clips); });
  await dispatch('file.export.media');
  expect(output()).toBe('/films/Second_cut.mp4');
  await press('Export');
  await expect.poll(ranges).toEqual([[50, 1250], [50, 1250], [0, 300]]);
  expect(started.map(({ settings }) => settings.crop?.top)).toEqual([140, 140, undefined]);
  expect(started.map(({ settings }) => settings.metadata)).toEqual([...Array(2).fill({ title: 'Day 1', copyright: 'Coast Films' }), { copyright: 'Coast Films' }]);
});

// The sequence is the same one with the same id, so the path of the project is what tells the two
// films apart. After it changes, the title is gone and the metadata are empty.
test('a project that was made from the last one exports its film without the title of that', async () => {
  mutate('Save', (project) => { project.path = '/films/Episode 1.corvel'; });
  await page.getByRole('radio', { name: 'Metadata' }).click();
  await type('Title', 'Episode 1');
  await press('Export');
  await expect.poll(() => getState().dialogs).toEqual([]);
  mutate('Save As', (project) => { project.path = '/films/Episode 2.corvel'; });
  await dispatch('file.export.media');
  await press('Export');
  await expect.poll(() => started.map(({ settings }) => settings.metadata)).toEqual([{ title: 'Episode 1' }, {}]);
});

// Switching the sound off is a decision about one film. A new sequence begins with its sound on,
// though the last settings had it off.
test('a film that is exported after a silent one has its sound', async () => {
  await page.getByRole('radio', { name: 'Audio' }).click();
  await page.getByLabelText('Export Audio').click();
  await press('Export');
  await expect.poll(() => getState().dialogs).toEqual([]);
  const { clips } = activeSequence()!.videoTracks[0]!;
  addSequence('Interview');
  mutate('Clip', (_project, sequence) => { sequence!.videoTracks[0]!.clips = deepCopy(clips); });
  await dispatch('file.export.media');
  await press('Export');
  await expect.poll(() => started.map(({ settings }) => settings.exportAudio)).toEqual([false, true]);
});

// Here the film is the same and the format changes: one that holds nothing but sound has to switch
// the sound on by itself.
test('the sound alone is exported after the silent picture, without a switch', async () => {
  await page.getByRole('radio', { name: 'Audio' }).click();
  await page.getByLabelText('Export Audio').click();
  await choose('Format', 'Waveform Audio (WAV)');
  await expect.element(page.getByLabelText('Export Audio')).toBeChecked();
});

// The text that the overlay begins with is the name of the sequence, and it is renewed for the
// next one as long as nobody changed it. Text that a person typed is carried over word for word,
// as the last two exports show.
test('the name drawn over a film is its own; other words stay', async () => {
  const drawn = () => started.map(({ settings }) => settings.effects.nameOverlay?.text);
  // Taken before any sequence is added, because the active one changes with each call of `next`
  // while the clips and the first name are needed to the end.
  const cut = getState().project.sequences[getState().project.activeSequenceId!]!;
  const next = async (name: string) => {
    await expect.poll(() => getState().dialogs).toEqual([]);
    addSequence(name);
    mutate('Clip', (_project, sequence) => { sequence!.videoTracks[0]!.clips = deepCopy(cut.videoTracks[0]!.clips); });
    await dispatch('file.export.media');
  };
  await page.getByRole('radio', { name: 'Effects' }).click();
  await page.getByLabelText('Name Overlay').click();
  await press('Export');
  await next('Version 2');
  await press('Export');
  await next('Version 3');
  await page.getByRole('radio', { name: 'Effects' }).click();
  await type('Overlay text', 'For the mix only');
  await press('Export');
  await next('Version 4');
  await press('Export');
  await expect.poll(drawn).toEqual([cut.name, 'Version 2', 'For the mix only', 'For the mix only']);
});

// The film begins at frame 50. The tone at 0–75 is therefore heard from second 0 to 1, and the one
// at 100–175 from 2 to 5. The third clip is disabled and the fourth lies on a muted track, so
// neither is named. Entries of no length are left out of the comparison.
test('line-up tones that are heard are named by their seconds of the film, as its loudness leaves them out', async () => {
  mutate('Bars', (project, sequence) => {
    project.items.bars = { id: 'bars', kind: 'bars-tone', name: 'Bars and Tone', parentId: null, createdAt: 0 };
    const [heard, other] = sequence!.audioTracks;
    heard!.clips = [[0, {}], [100, {}], [200, { enabled: false }]].map(([start, fields]) => createClip({ kind: 'audio', itemId: 'bars', start: start as number, duration: 75, ...fields as object }));
    other!.clips = [createClip({ kind: 'audio', itemId: 'bars', start: 400, duration: 75 })];
    other!.muted = true;
  });
  await choose('Source range', 'Custom');
  await type('Custom start', '00:00:02:00');
  await press('Export');
  await expect.poll(() => started[0]?.tones?.filter(({ from, to }) => from < to)).toEqual([{ from: 0, to: 1 }, { from: 2, to: 5 }]);
});

// Second 11 is frame 275, after the last caption of the sample film. The missing captions are a
// warning and no refusal: the toast about them comes first, and the film is queued all the same.
test('a film that gets none of the captions that it should is told of', async () => {
  await page.getByRole('radio', { name: 'Captions' }).click();
  await choose('Caption export', 'Create Sidecar File');
  await choose('Source range', 'Custom');
  await type('Custom start', '00:00:11:00');
  await press('Queue');
  await expect.poll(told).toEqual([['The film gets no captions: its range has none.', undefined], ['Added to the render queue.', expect.any(String)]]);
});
