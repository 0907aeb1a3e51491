/*
 * Drives the captions panel in a browser page by mouse and keyboard, then checks the store, the
 * history, the messages and the page. A test starts with open, which builds a film of one
 * 500-frame clip, answers for the main process and shows the panel at a set size. The helpers
 * cues, label and told read the store at each call, while button and words are locators that look
 * for their element when they are used. The film runs at 25 frames a second, so 00:00:06:00 is
 * frame 150.
 */
import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { CaptionCue } from '../../../../src/core/model/captions';
import type { Answers, PretendedMain } from '../../../bridge/testing';
import { buildFrameGraph } from '../../../model/frameGraph/buildFrameGraph';
import { testClip, testTimeline } from '../../../model/timeline/testTimeline';
import { clearPage } from '../../../ui/testing';
import { dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { activeSequence, mutate, setPlayhead, undo } from '../../core/store/edits';
import { selectClips, setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { openForTest } from '../../core/testing';
import { createCaptionTrack } from '../../interchange/captions/captionTrack';
import { expectUsable, showPanel } from '../../showPanel';

// Loads the panels and commands at once, since dispatch and the shortcuts below need them
// registered before a test runs.
register(import.meta.glob(['./*.panel.tsx', '../../commands/{edit,sequence}.commands.ts', '../../commands/actions/titles.actions.ts'], { eager: true, import: 'default' }));

afterEach(clearPage);

/**
 * The id comes from the start, so two captions that begin together need ids of their own.
 */
const cue = (start: number, text: string): CaptionCue => ({ id: `cue ${start}`, start, duration: 50, text });

/** Opens the panel on a film with these captions; without any, on one without a track for them. */
async function open(cues?: CaptionCue[], answers: Answers = {}): Promise<PretendedMain> {
  const { project, sequence } = testTimeline({ V1: [testClip(0, 500)] });
  if (cues) sequence.captionTracks.push(createCaptionTrack({ name: 'English', cues }));
  const main = openForTest(project, { 'sx:media.fonts': () => ['Cantarell'], ...answers });
  // No chosen track means that the first is shown, and the view is the table rather than the
  // transcript.
  set({ captionTrackId: null, transcriptView: 'captions' });
  await showPanel('captions', 360, 620);
  return main;
}

const cues = () => activeSequence()!.captionTracks[0]?.cues ?? [];
const label = () => getState().history.undoLabel;
const button = (name: string) => page.getByRole('button', { name, exact: true });
const words = (at: number) => page.getByRole('textbox', { name: 'Caption text' }).nth(at);
/**
 * Leaves out a message's detail, which one test reads by itself.
 */
const told = () => getState().toasts.map(({ kind, text }) => `${kind}: ${text}`);

test('captions are timed, typed, split, joined, found and removed in one table', async () => {
  await open([cue(0, 'From now on we walk.'), cue(100, 'Two hours up'), cue(200, 'they said.')]);
  await expectUsable('captions');
  await userEvent.fill(words(0), 'From here we walk.');
  // Typed key by key at the start: if the value from the store threw the caret to the end after a
  // key, this would read "AFrom here we walk.nd".
  await userEvent.keyboard('{Home}And');
  expect([cues()[0]!.text, label()]).toEqual(['AndFrom here we walk.', 'Edit Caption']);
  await userEvent.fill(words(0), 'From here we walk.');
  await userEvent.fill(page.getByRole('spinbutton', { name: 'In' }).first(), '00:00:00:10');
  await userEvent.keyboard('{Enter}');
  // An end before the start of 10 is no error: the caption keeps its start and the shortest
  // duration, one frame.
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Out' }).first(), '00:00:00:00');
  await userEvent.keyboard('{Enter}');
  expect(cues()[0]).toMatchObject({ start: 10, duration: 1 });
  // One step, or two when the typing took long.
  while (label() === 'Caption Timing') undo();
  // Undoing the times stops at the step "Edit Caption", so the typed words stay.
  expect(cues()[0]).toMatchObject({ start: 0, duration: 50 });

  // The middle of the caption from 0 to 50: two of its four words go to each half.
  setPlayhead(25);
  await words(0).click();
  await button('Split').first().click();
  expect(cues().slice(0, 2).map(({ start, duration, text }) => [start, duration, text])).toEqual([[0, 25, 'From here'], [25, 25, 'we walk.']]);
  // The first half now ends at 25, where the playhead stands, so there is nothing to split: four
  // captions stay and the status line says why.
  await button('Split').first().click();
  expect([cues().length, getState().statusText]).toEqual([4, 'A caption is split at the playhead: move it there first.']);
  await words(2).click();
  await words(3).click({ modifiers: ['Control'] });
  await button('Merge').click();
  // The joined caption runs from the start of one to the end of the other, 100 to 250, and covers
  // the gap between 150 and 200.
  expect([cues().at(-1), label()]).toMatchObject([{ start: 100, duration: 150, text: 'Two hours up they said.' }, 'Merge Captions']);

  await userEvent.fill(page.getByRole('searchbox', { name: 'Search captions' }), 'WALK');
  await expect.poll(() => document.querySelectorAll('.captions-cue').length).toBe(1);
  // The panel counts the whole track, though one row is left by the search.
  expect(document.body.textContent).toContain('3 captions');
  // A word that was searched for is corrected where it was found.
  await userEvent.fill(words(0), 'we run.');
  await expect.element(words(0)).toHaveValue('we run.');
  await words(0).click();
  await button('Delete').click();
  expect(cues().map(({ text }) => text)).toEqual(['From here', 'Two hours up they said.']);
  // A caption and a clip are selected at once: Delete in this panel takes the caption and leaves
  // the clip.
  setSelection({ cueIds: [cues()[0]!.id], clipIds: [activeSequence()!.videoTracks[0]!.clips[0]!.id] });
  // On a button, because in a text field the key would delete a letter.
  button('Merge').element().focus();
  await userEvent.keyboard('{Delete}');
  expect([cues().length, activeSequence()!.videoTracks[0]!.clips.length]).toEqual([1, 1]);
});

test('a new caption takes what is typed, also while others are searched for and beside the transcript', async () => {
  await open([cue(0, 'Two hours up')]);
  await userEvent.fill(page.getByRole('searchbox', { name: 'Search captions' }), 'hours');
  setPlayhead(100);
  await button('Add caption at playhead').click();
  // "New caption" doesn't hold "hours", so a table still narrowed by that search would have no
  // second row to focus.
  await expect.element(words(1)).toHaveFocus();
  await page.getByRole('radio', { name: 'Transcript' }).click();
  setPlayhead(200);
  // From the menu.
  await dispatch('sequence.captions.addCaption');
  // The transcript has no rows, so the panel must have gone back to the table for this.
  await expect.element(words(2)).toHaveFocus();
  // Replaces the whole text without selecting it first, as a new caption takes the focus with its
  // text selected.
  await userEvent.keyboard('Down again');
  expect(cues().map(({ text }) => text)).toEqual(['Two hours up', 'New caption', 'Down again']);
});

// Once from far down to the top and once the other way, as a row can leave the drawn part at
// either end.
test.each([[90, 5], [5, 90]])('who reads another caption while they type number %i types on in theirs', async (typed, read) => {
  await open(Array.from({ length: 100 }, (_, at) => cue(at * 50, `${at}`)));
  const list = document.querySelector<HTMLElement>('.captions-cues')!;
  // All captions here have one line, so the mean is the height of each row.
  const height = () => list.scrollHeight / 100;
  // Looked for by its value, since its place among the drawn fields changes with scrolling; by the
  // beginning, since the text grows.
  const field = () => page.getByRole('textbox', { name: 'Caption text' }).elements().find((element) => (element as HTMLTextAreaElement).value.startsWith(`${typed}`)) as HTMLElement;
  list.scrollTop = typed * height();
  await expect.poll(field).toBeDefined();
  field().focus();
  await userEvent.keyboard('{End} up');
  list.scrollTop = read * height();
  await expect.poll(() => list.textContent).toContain(`${read}`);
  // Typed while the row is out of sight: the words arrive only if its field is still in the page
  // and has the focus.
  await userEvent.keyboard(' hill');
  expect([cues()[typed]!.text, cues().length]).toEqual([`${typed} up hill`, 100]);
  // The list has gone back to it.
  const below = () => field().getBoundingClientRect().top - list.getBoundingClientRect().top;
  await expect.poll(() => below() >= 0 && below() < list.clientHeight).toBe(true);
});

test('each caption takes as many lines as it has, also far down in a long list', async () => {
  // One short text, one too wide for the panel, and one with a line break of its own.
  const texts = ['Nobody had slept.', 'The lake was still, and so were we for a long while, until the first birds came.', 'Then\nthe ridge.'];
  await open(Array.from({ length: 300 }, (_, at) => cue(at * 50, texts[at % 3]!)));
  const list = document.querySelector<HTMLElement>('.captions-cues')!;
  const shown = () => [...list.querySelectorAll('textarea')].map((field) => {
    const { top, height } = field.closest('.captions-cue')!.getBoundingClientRect();
    return { text: field.value, top, height, isWhole: field.scrollHeight <= field.clientHeight };
  });
  const [one, two, lines] = [44, 61, 61];
  // Polled, because the rows depend on the list's width, which is measured after it is first
  // drawn.
  await expect.poll(() => shown().slice(0, 3).map(({ height }) => height)).toEqual([one, two, lines]);
  // A field that has to scroll would hide part of its words.
  expect(shown().every(({ isWhole }) => isWhole)).toBe(true);
  // Number 299 of 300 begins at 299 * 50 = 14950, and 299 % 3 = 2 gives it the third text.
  // Selecting it is what scrolls there.
  setSelection({ cueIds: ['cue 14950'] });
  // The last one ends where the list does.
  await expect.poll(() => {
    // With no row drawn yet the defaults give a wrong answer instead of an error, and the poll
    // goes on.
    const { top = 0, height = 0, text } = shown().at(-1) ?? {};
    return [text, Math.round(top + height - list.getBoundingClientRect().bottom)];
  }).toEqual([texts[2], 0]);
});

test('captions that are made anew from their own words keep each its speaker', async () => {
  // The voice tags are left open, which WebVTT allows for one that spans its whole cue. Once the
  // texts are joined each must be closed, or Ann's would run on into Bob's words, so the captions
  // come back with an end tag.
  const said = ['<v Ann>Why did we walk all the way up here?', '<v Bob>Because of the sea and the clouds.', '<v Cem>Wonderful!'];
  await open(said.map((text, i) => cue(100 * i, text)));
  await page.getByRole('radio', { name: 'Transcript' }).click();
  await button('Load from captions').click();
  await button('Create captions').click();
  expect(cues().map(({ text }) => text)).toEqual(said.map((text) => `${text}</v>`));
});

test('words are found also where one of them is marked as slanted', async () => {
  await open([cue(0, 'On the <i>roof</i>!'), cue(60, 'On the road')]);
  // The first runs across the tag and is found in the text as it is read; the second stands only
  // in the text as written. Neither is in the other caption.
  for (const search of ['the roof!', '<i>']) {
    await userEvent.fill(page.getByRole('searchbox', { name: 'Search captions' }), search);
    await expect.poll(() => document.querySelectorAll('.captions-cue').length, { message: search }).toBe(1);
  }
});

test('Select All means the captions that are seen here, and no clip', async () => {
  await open([cue(0, 'Two hours up'), cue(60, 'Two hours down'), cue(120, 'Home')]);
  await userEvent.fill(page.getByRole('searchbox', { name: 'Search captions' }), 'hours');
  // In a text field Ctrl+A would select the letters there and not the captions.
  button('Add caption at playhead').element().focus();
  await userEvent.keyboard('{Control>}a{/Control}{Delete}');
  // "Home" was hidden by the search and so wasn't selected.
  expect([cues().map(({ text }) => text), activeSequence()!.videoTracks[0]!.clips.length]).toEqual([['Home'], 1]);
});

test('captions that are selected together move together, no further than the first can go', async () => {
  await open([cue(100, 'One'), cue(200, 'Two'), cue(300, 'Three')]);
  const starts = async (at: number, time: string) => {
    const field = page.getByRole('spinbutton', { name: 'In' }).nth(at);
    // The press selects the row, unless it is among those selected: then they stay so and move
    // with it.
    await field.click();
    await userEvent.fill(field, time);
    await userEvent.keyboard('{Enter}');
    return cues().map(({ start }) => start);
  };
  await words(0).click();
  await words(1).click({ modifiers: ['Control'] });
  // The second goes from 200 to 150, and the first follows by the same -50; the third isn't
  // selected.
  expect(await starts(1, '00:00:06:00')).toEqual([50, 150, 300]);
  // Asks for -150, but the first stands at 50 and can go back no more than that, so both move by
  // -50 and keep their distance.
  expect(await starts(1, '00:00:00:00')).toEqual([0, 100, 300]);
  // One that isn't among them goes alone.
  expect(await starts(2, '00:00:10:00')).toEqual([0, 100, 250]);
  // The third was selected alone by its last edit, so Shift selects from it back to the first, and
  // all three then move by 10.
  await words(0).click({ modifiers: ['Shift'] });
  expect(await starts(0, '00:00:00:10')).toEqual([10, 110, 260]);
});

test('who clicks a caption and then plays it deletes the caption, and not a clip that was selected before', async () => {
  await open([cue(0, 'Two hours up'), cue(60, 'Home')]);
  selectClips([activeSequence()!.videoTracks[0]!.clips[0]!.id]);
  await words(0).click();
  // The panel in focus is another one by now, so the command has to go by what is selected. The
  // click on the caption must have let go of the clip.
  set({ focusedPanel: 'program-monitor' });
  await dispatch('edit.clear');
  expect([cues().map(({ text }) => text), activeSequence()!.videoTracks[0]!.clips.length]).toEqual([['Home'], 1]);
});

test('Delete takes no caption of a track that isn’t shown any more', async () => {
  await open([cue(0, 'Two hours up')]);
  // Gets an id of its own: with "cue 0" in both tracks the selection couldn't tell them apart.
  mutate('Track', (_, sequence) => { sequence!.captionTracks.push(createCaptionTrack({ name: 'French', cues: [{ ...cue(0, 'Deux heures'), id: 'french' }] })); });
  await words(0).click();
  await page.getByRole('combobox', { name: 'Caption track' }).selectOptions('French');
  // The English caption was selected before the track was changed, and the key is pressed in the
  // panel that now shows the French one.
  button('Add caption at playhead').element().focus();
  await userEvent.keyboard('{Delete}');
  expect(activeSequence()!.captionTracks.map((track) => track.cues.length)).toEqual([1, 1]);
});

test('a caption shows its words one by one, also those that are typed later', async () => {
  // Two words share 40 frames, so the first is shown from 0 to 19 and the second from 20 to 39.
  await open([{ ...cue(0, 'We walk'), duration: 40 }]);
  await words(0).click();
  await button('Words').click();
  // Asks what the film shows at both ends of each word, not what the panel says.
  const said = () => [0, 19, 20, 39].map((frame) => buildFrameGraph(getState().project, activeSequence()!, frame).captions[0]?.text);
  expect(said()).toEqual(['We', 'We', 'walk', 'walk']);
  // Typing while the words are timed must time the new ones too, or the film would go on showing
  // the old.
  await userEvent.fill(words(0), 'They run');
  expect(said()).toEqual(['They', 'They', 'run', 'run']);
  // Pressed again it turns the timing off, and the whole caption stands at all four frames.
  await button('Words').click();
  expect(said()).toEqual(Array(4).fill('They run'));
});

test('files become tracks and replace them, tracks become files, and what can’t be read says why', async () => {
  const file = (text: string) => new TextEncoder().encode(text);
  // The answers below are functions that read these two when they are called, so another value is
  // another file for the next import.
  let [name, chosen] = ['said.srt', file('1\n00:00:01,000 --> 00:00:02,000\nHello\n')];
  const main = await open(undefined, {
    'sx:dialog.open': () => [`/films/${name}`], 'sx:media.readFile': () => chosen, 'sx:dialog.save': () => '/films/said.vtt', 'sx:media.writeFile': () => null,
  });
  await expectUsable('captions', 'captions-none');
  await button('Import…').click();
  await expect.poll(told).toEqual(['success: Imported 1 captions (SRT).']);
  // One second is 25 frames, for the start as for the duration.
  expect(activeSequence()!.captionTracks).toMatchObject([{ name: 'said.srt', cues: [{ start: 25, duration: 25, text: 'Hello' }] }]);
  chosen = file('nothing here');
  await button('Import…').click();
  await expect.poll(() => told().at(-1)).toMatch(/^error: /);
  // The file without captions left the track as it was and added no step to the history.
  expect([cues().length, getState().history.depth]).toEqual([1, 1]);
  [name, chosen] = ['again.srt', file('1\n00:00:03,000 --> 00:00:04,000\nAgain\n')];
  await button('Import…').click();
  await expect.poll(() => cues().map(({ text }) => text)).toEqual(['Again']);
  // A warning this time, since the track had a caption that was replaced.
  expect(told().at(-1)).toBe('warning: Imported 1 captions (SRT).');

  await page.getByRole('combobox', { name: 'Export captions' }).selectOptions('vtt');
  await expect.poll(() => told().at(-1)).toBe('success: Exported 1 captions.');
  // The file is named after the track, which took the name of the last import, with the ending
  // changed.
  expect(main.payloads('sx:dialog.save')).toMatchObject([[{ defaultPath: 'again.vtt', filters: [{ name: 'VTT', extensions: ['vtt'] }] }]]);
  expect(JSON.stringify(main.payloads('sx:media.writeFile'))).toContain('WEBVTT');
  // What stations call by that name is another kind of file.
  await page.getByRole('combobox', { name: 'Export captions' }).selectOptions('stl');
  await expect.poll(() => getState().toasts.at(-1)?.detail).toContain('not the binary EBU file');

  await button('+ Track').click();
  await button('Import…').click();
  // The new track is the one shown, so the import fills it and leaves the first alone.
  await expect.poll(() => activeSequence()!.captionTracks.map(({ name }) => name)).toEqual(['again.srt', 'again.srt']);
});

test('a pasted text is spread over the film, and every track of a style changes with it', async () => {
  // A track without captions, unlike a film without a track.
  await open([]);
  await button('Add caption at playhead').click();
  expect(cues()).toMatchObject([{ start: 0, duration: 50, text: 'New caption' }]);
  await expect.poll(() => document.activeElement).toBe(words(0).element());
  await userEvent.keyboard('Hello');
  expect(cues()).toMatchObject([{ text: 'Hello' }]);
  await page.getByRole('radio', { name: 'Transcript' }).click();
  // Five characters twenty times; the last space counts for the length too.
  await userEvent.fill(page.getByRole('textbox', { name: 'Transcript' }), 'word '.repeat(20));
  await expectUsable('captions', 'captions-transcript');
  await button('Create captions').click();
  // A hundred characters: three frames each.
  expect(cues().length).toBe(3);
  expect(cues().at(-1)!.start + cues().at(-1)!.duration).toBeLessThanOrEqual(300);
  expect(told()).toEqual(['success: Created 3 captions.']);
  // Between marks, the captions around them stay.
  const [first, , last] = cues();
  // The marks lie where the first caption ends and the last begins. Captions that touch a mark
  // from outside stay, so just the middle one gives way.
  mutate('Marks', (_, sequence) => { Object.assign(sequence!, { inPoint: first!.start + first!.duration, outPoint: last!.start }); });
  await userEvent.fill(page.getByRole('textbox', { name: 'Transcript' }), 'between');
  await button('Create captions').click();
  // The same ids show that the neighbours were kept and not made again.
  expect(cues().map(({ id, text }) => (text === 'between' ? text : id))).toEqual([first!.id, 'between', last!.id]);

  await page.getByRole('heading', { name: 'Track style' }).click();
  await button('Expand Caption settings').click();
  await expectUsable('captions', 'captions-style');
  await page.getByRole('combobox', { name: 'Vertical alignment' }).selectOptions('top');
  // The alignment is changed in the project's style and not in the track.
  const [style] = Object.values(getState().project.captionStyles);
  expect([style!.verticalAlign, label()]).toEqual(['top', 'Caption Position']);
  await button('Create Track Style…').click();
  expect(Object.values(getState().project.captionStyles).map(({ name }) => name)).toEqual(['Default', 'Default copy']);
  // Creating a style doesn't assign it: the track has none of its own until one is chosen below.
  expect(activeSequence()!.captionTracks[0]!.styleId).toBeUndefined();
  await page.getByRole('combobox', { name: 'Track style' }).selectOptions('Default copy');
  await page.getByRole('combobox', { name: 'Vertical alignment' }).selectOptions('bottom');
  const styles = getState().project.captionStyles;
  const [track] = activeSequence()!.captionTracks;
  // A caption's own style goes before the track's; these have none, so all three follow the track
  // to the copy.
  expect(track!.cues.map(({ styleId = track!.styleId! }) => styles[styleId]!.verticalAlign)).toEqual(['bottom', 'bottom', 'bottom']);
  expect(style!.verticalAlign).toBe('top');
});
