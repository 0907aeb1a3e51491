/*
 * Drives the graphics panel in a real browser page: a test builds a project with `open`, works the
 * controls as a user would, and reads the outcome from the store, the page or both. `open` has to
 * come first, because the small helpers read whatever the store holds at the moment they are
 * called. Layers are listed front to back, so an expected list of names is also a stacking order.
 * Where the page has to catch up with the store, the assertion is awaited with `expect.poll` or
 * `expect.element`.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Graphic, GraphicLayer } from '../../../../src/core/model/graphics';
import type { Answers } from '../../../bridge/testing';
import { findClip } from '../../../model/timeline/lookup';
import { testClip, testTimeline } from '../../../model/timeline/testTimeline';
import { createGraphic, createLayer } from '../../../model/titles/graphic';
import { findLayer } from '../../../model/titles/layerTree';
import { layoutGraphic } from '../../../model/titles/layout';
import { placeTitle } from '../../../model/titles/placeTitle';
import { graphicTemplates } from '../../../model/titles/templates';
import { loadFonts } from '../../../render/overlay/fonts';
import { itemBox } from '../../../render/overlay/itemBox';
import { clearPage } from '../../../ui/testing';
import { hasWhatItNeeds } from '../../core/commands/rules';
import { dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { activeSequence, mutate, setPlayhead } from '../../core/store/edits';
import { clearSelection, selectClips, setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { openForTest } from '../../core/testing';
import { expectUsable, showPanel } from '../../showPanel';

// Eager, so that the panel's view and the graphics commands are registered before the first test
// runs. Each module hands over only its default export.
register(import.meta.glob(['./*.panel.tsx', '../../commands/graphics.commands.ts'], { eager: true, import: 'default' }));

beforeEach(loadFonts);
afterEach(clearPage);

/** Opens the panel on a film with a title of these layers, the first in front, whose clip is selected. */
async function open(layers: GraphicLayer[] = [], answers: Answers = {}): Promise<void> {
  // V2 stays empty so that a title finds room above the film. Tests that need the title's track
  // therefore look at `videoTracks[1]`.
  const context = testTimeline({ V1: [testClip(0, 500, { id: 'film' })], V2: [] });
  const graphic = { ...createGraphic('Opening'), layers };
  // The title is written into `context.project`, so this must come before that project is opened
  // below. Without layers nothing is placed, and the panel starts with no title and no selected
  // clip.
  const clip = layers.length > 0 ? placeTitle(context, graphic) : undefined;
  openForTest(context.project, { 'sx:media.fonts': () => ['Cantarell'], ...answers });
  set({ graphicsTarget: null });
  selectClips(clip ? [clip.id] : []);
  await showPanel('essential-graphics', 400, 900);
}

/**
 * Read anew from the store at each call, so an assertion after an edit sees the title as it is
 * then and not an older object.
 */
const graphic = (at = 0): Graphic => Object.values(getState().project.graphics)[at]!;
const layer = (id: string): GraphicLayer => findLayer(graphic(), id)!;
const label = () => getState().history.undoLabel;
/**
 * A string has to match the whole accessible name. A regular expression is for cards, whose name
 * goes on after the title.
 */
const button = (name: string | RegExp) => page.getByRole('button', typeof name === 'string' ? { name, exact: true } : { name });
const names = () => graphic().layers.map(({ name }) => name);
/**
 * Enter ends the entry, so the store can be read as soon as this resolves.
 */
async function type(field: string, value: string): Promise<void> {
  await userEvent.fill(page.getByRole('spinbutton', { name: field, exact: true }), value);
  await userEvent.keyboard('{Enter}');
}

test('layers are added, ordered, hidden, grouped and removed', async () => {
  await open([createLayer('text', { id: 'name', name: 'Name' }), createLayer('rectangle', { id: 'rule', name: 'Rule' })]);
  await expectUsable('essential-graphics');
  await button('+ Polygon').click();
  // A new layer goes in front of the others and becomes the only selected one.
  expect([names(), getState().selection.layerIds, label()]).toEqual([['Polygon', 'Name', 'Rule'], [graphic().layers[0]!.id], 'New Layer']);
  // Rows follow the order of the layers. The first "Send Backward" is the Polygon's and moves it
  // behind Name; the last "Hide" is the Rule's.
  await button('Send Backward').first().click();
  await button('Hide').last().click();
  expect([names(), layer('rule').visible]).toEqual([['Name', 'Polygon', 'Rule'], false]);
  // The plain click selects Rule alone and the Control click adds Name. Their group takes the
  // place of the one in front, so Name, Polygon, Rule becomes Group, Polygon.
  await button('Rule').click();
  await button('Name').click({ modifiers: ['Control'] });
  await button('Group').click();
  expect([names(), label()]).toEqual([['Group', 'Polygon'], 'Group Layers']);
  // A group lends its layers its opacity; it has no place and no look of its own.
  await expect.poll(() => button('Expand Styles').query()).toBeNull();
  expect(page.getByRole('spinbutton', { name: 'Position X' }).query()).toBeNull();
  // The members come back where the group stood, in their own order. Rule thus ends up in front of
  // Polygon, although it was behind it before grouping.
  await button('Ungroup').click();
  expect(names()).toEqual(['Name', 'Rule', 'Polygon']);
  const [first] = page.getByRole('listitem').all();
  await first!.hover();
  await first!.getByRole('button', { name: 'Delete' }).click();
  expect(names()).toEqual(['Rule', 'Polygon']);
  // Of three selected layers two are left, then one.
  await button('+ Ellipse').click();
  // The new Ellipse is already selected, so two Control clicks make three selected layers.
  for (const name of ['Rule', 'Polygon']) await button(name).click({ modifiers: ['Control'] });
  // The buttons and the command's own rule are asked separately, since a menu goes by the rule:
  // the two must agree on when distributing is possible.
  const isOffered = () => ['Distribute horizontally', 'Group'].map((name) => (button(name).element() as HTMLButtonElement).disabled === false);
  const isInMenu = () => hasWhatItNeeds('graphics.distribute.horizontal', getState());
  await expect.poll(() => [isOffered(), isInMenu()]).toEqual([[true, true], true]);
  // Distributing needs three layers and grouping two. After the first deletion two are selected,
  // hence [false, true]; after the second one is, hence [false, false]. A deleted layer's id left
  // in the selection would keep the buttons enabled.
  for (const left of [[false, true], [false, false]]) {
    await page.getByRole('listitem').first().getByRole('button', { name: 'Delete' }).click();
    await expect.poll(() => [isOffered(), isInMenu()]).toEqual([left, false]);
  }
});

test('a double-click on a text lets its words be typed', async () => {
  await open([createLayer('rectangle', { id: 'rule', name: 'Rule' }), createLayer('text', { id: 'name', name: 'Name' })]);
  await userEvent.dblClick(button('Name'));
  // No field is clicked first: the double-click itself must put the focus where words are typed,
  // and what is typed must replace the text that was there.
  await userEvent.keyboard('Quentin');
  expect(layer('name').text).toBe('Quentin');
});

test('nothing covers a name in the narrow panel of a small window', async () => {
  await open([createLayer('text', { id: 'name', name: 'Name' })]);
  await showPanel('essential-graphics', 243, 900);
  // A control that begins left of its own container lies over the name beside it. One pixel is
  // allowed for rounding: with the container at 100, a control at 99.5 passes and one at 98 does
  // not.
  const spills = (control: Element) => control.getBoundingClientRect().left < control.parentElement!.getBoundingClientRect().left - 1;
  // Compared as a list of labels, so that a failure tells which controls spill.
  expect([...document.querySelectorAll('.gfx-row__control > *')].filter(spills).map((control) => control.ariaLabel ?? control.textContent)).toEqual([]);
});

test('a layer is animated by hand at three keys: fields show the playhead’s value, and set it there', async () => {
  await open([createLayer('text', { id: 'name', position: [0.1, 0.5] })]);
  // Makes the first key, at time 0, from the position as it stands. The loop then sets only x; y
  // must be carried into each key as 0.5.
  await button('Animate position from this frame').click();
  for (const [frame, x] of [[50, '0.4'], [100, '0.2']] as const) {
    setPlayhead(frame);
    await type('Position X', x);
  }
  // Behind the title's end its last frame is meant: a keyframe out there would let it drift.
  setPlayhead(400);
  // The playhead is at 400, yet the key is expected at 124, the last frame of the title.
  await type('Position X', '0.3');
  expect(layer('name').keyframes!.position).toMatchObject([
    { time: 0, value: [0.1, 0.5] }, { time: 50, value: [0.4, 0.5] }, { time: 100, value: [0.2, 0.5] }, { time: 124, value: [0.3, 0.5] },
  ]);
  // Halfway between the keys at 0 and 50, the field shows 0.1 + (0.4 - 0.1) × 25 / 50 = 0.25.
  setPlayhead(25);
  await expect.element(page.getByRole('spinbutton', { name: 'Position X' })).toHaveValue('0.25');
  // Without keyframes the field returns to 0.1, the position from before the animation, and does
  // not keep the 0.25 shown at the playhead.
  await button('position is animated — click to remove its keyframes').click();
  await expect.element(page.getByRole('spinbutton', { name: 'Position X' })).toHaveValue('0.1');
});

test('words and their look change as they are set, each as a step', async () => {
  await open([createLayer('text', { id: 'name' })]);
  const field = page.getByRole('textbox', { name: 'Text' });
  await userEvent.fill(field, 'Above the');
  // `type` adds to what `fill` left, which makes "Above the fjord".
  await userEvent.type(field, ' fjord');
  // The cursor stays where somebody types.
  await userEvent.keyboard('{Home}Far a');
  // "Far a" was typed at the very start, so it runs straight into "Above". Had the cursor jumped
  // to the end after the first letter, the rest would stand behind "fjord".
  expect([layer('name').text, label()]).toEqual(['Far aAbove the fjord', 'Edit Text']);
  await page.getByRole('combobox', { name: 'Font style' }).selectOptions('SemiBold');
  await type('Font size', '88');
  // The next key is a command: V takes the selection tool.
  expect(document.activeElement).not.toBe(page.getByRole('spinbutton', { name: 'Font size' }).element());
  await button('Underline').click();
  // The name "Right" may fit more than one button; the first one sets the alignment of the text,
  // as `align` below confirms.
  await button('Right').first().click();
  expect(layer('name').textStyle).toMatchObject({ fontStyle: 'SemiBold', fontSize: 88, underline: true, align: 'right' });
  await button('Align left').click();
  // The laid out box is measured and not the stored position, because aligning is about where the
  // words appear: their left edge has to touch x = 0 of a frame 1920 wide.
  expect(itemBox(layoutGraphic(graphic(), 0, 100)[0]!, 1920, 1080).x).toBeCloseTo(0);

  await page.getByRole('combobox', { name: 'Fill kind' }).selectOptions('linear-gradient');
  await button('Add Stroke').click();
  for (const name of ['Background', 'Shadow', 'Mask with Text']) await page.getByRole('checkbox', { name }).click();
  expect(layer('name').appearance).toMatchObject({ fillKind: 'linear-gradient', strokes: [{ width: 4, alignment: 'outer' }], backgroundEnabled: true, shadowEnabled: true });
  // Opened so that the controls inside these sections are on the page too when its usability is
  // checked.
  for (const name of ['Styles', 'Responsive Design — Position', 'Responsive Design — Time', 'Roll / Crawl']) await button(`Expand ${name}`).click();
  await expectUsable('essential-graphics', 'essential-graphics-all');
  await button('Create Master Text Style…').click();
  const [style] = Object.values(getState().project.textStyles);
  expect([style!.name, layer('name').styleId]).toEqual(['New Text Layer Style', style!.id]);
  // Choosing "None" removes only the link to the style. The layer keeps the look it had, which the
  // font size of 88 shows.
  await page.getByRole('combobox', { name: 'Master text style' }).selectOptions('None');
  expect([layer('name').styleId, layer('name').textStyle!.fontSize]).toEqual([undefined, 88]);
  await page.getByRole('combobox', { name: 'Roll mode' }).selectOptions('roll');
  expect([graphic().roll.mode, label()]).toEqual(['roll', 'Roll Mode']);
  await type('Intro duration', '12');
  expect([graphic().responsiveTime.introDuration, label()]).toEqual([12, 'Intro Duration']);
});

test('a picture joins the title in its own proportions; what holds none makes no layer and says so', async () => {
  // An opaque black picture, twice as wide as high. Both facts are checked below.
  const canvas = new OffscreenCanvas(40, 20);
  canvas.getContext('2d')!.fillRect(0, 0, 40, 20);
  // The second file has a picture's name but holds plain text, so its name alone cannot tell that
  // it is unusable.
  const files: Record<string, string> = { '/a/logo.png': URL.createObjectURL(await canvas.convertToBlob()), '/a/notes.png': URL.createObjectURL(new Blob(['notes'])) };
  const chosen = Object.keys(files);
  // Each opening of the dialog takes the next path off `chosen`: first the logo, then the notes.
  await open([createLayer('text', { id: 'name', name: 'Name' })], { 'sx:dialog.open': () => [chosen.shift()], 'media:url': (path: string) => files[path] });
  await button('+ From File…').click();
  await expect.poll(names).toEqual(['logo.png', 'Name']);
  // A size is a share of the frame. Multiplied by 1920 and 1080 it gives 576 by 288 pixels, the
  // same 2 to 1 as the picture's 40 by 20.
  expect(graphic().layers[0]!.size.map((side, axis) => side * [1920, 1080][axis]!)).toEqual([576, expect.closeTo(288)]);
  await button('+ From File…').click();
  await expect.poll(() => getState().toasts.at(-1)?.text).toContain('notes.png holds no picture');
  expect(names().length).toBe(2);
  // Hides the text, the last row, so that only the picture can colour the middle of the card.
  await button('Hide').last().click();
  await page.getByRole('radio', { name: 'Browse' }).click();
  // Gives nothing while the card or its canvas is missing, so polling goes on until the thumbnail
  // has been drawn.
  const middle = () => {
    const card = button(/^Opening/).query()?.querySelector('canvas');
    return card && [...card.getContext('2d')!.getImageData(card.width / 2, card.height / 2, 1, 1).data];
  };
  await expect.poll(middle).toEqual([0, 0, 0, 255]);
});

test('titles begin with a template or a line of text, above the film, and those of the project are found again', async () => {
  await open();
  await expectUsable('essential-graphics', 'essential-graphics-none');
  await page.getByRole('radio', { name: 'Browse' }).click();
  await expectUsable('essential-graphics', 'essential-graphics-browse');
  await userEvent.fill(page.getByRole('searchbox', { name: 'Search templates' }), 'titles');
  // Neither name contains "titles", so the search has to look at more than the names.
  expect([...document.querySelectorAll('.gfx-card strong')].map(({ textContent }) => textContent)).toEqual(['Title — Centered', 'Title — Kicker']);
  setPlayhead(100);
  await button(/^Title — Kicker/).click();
  // The template starts at the playhead, on the track above the film.
  const [clip] = activeSequence()!.videoTracks[1]!.clips;
  expect([clip, label()]).toMatchObject([{ start: 100, duration: 100, name: 'Title — Kicker' }, 'Add Title — Kicker']);
  await expect.element(button('Headline')).toBeVisible();

  // One that no clip shows is edited over the clip that is selected, until another is.
  const loose = createGraphic('Loose');
  loose.layers = [createLayer('ellipse', { name: 'Moon' })];
  // Put into the project directly, so that no clip shows this title.
  set(({ project }) => ({ project: { ...project, graphics: { ...project.graphics, [loose.id]: loose } } }));
  await page.getByRole('radio', { name: 'Browse' }).click();
  await page.getByRole('combobox', { name: 'Filter' }).selectOptions('mine');
  await button(/^Loose/).click();
  // The target moves to the loose title while the clip stays selected, so target and selection may
  // point at different titles.
  expect(getState()).toMatchObject({ graphicsTarget: { clipId: '', documentId: loose.id }, selection: { clipIds: [clip!.id] } });
  await expect.element(button('Moon')).toBeVisible();
  await page.getByRole('radio', { name: 'Browse' }).click();
  // The filter outlives the change of tabs because the panel holds it, not the tab.
  await expect.element(page.getByRole('combobox', { name: 'Filter' })).toHaveValue('mine');
  await page.getByRole('radio', { name: 'Edit' }).click();
  // Losing the selected layers must not end the editing of the loose title. Only the selection of
  // a clip, below, does so.
  setSelection({ layerIds: [] });
  await expect.element(button('Moon')).toBeVisible();
  selectClips([clip!.id]);
  await expect.element(button('Headline')).toBeVisible();
  clearSelection();
  expect(findClip(activeSequence()!, clip!.id)).toBeDefined();
});

test('a title of the project is listed as it is called there, and goes to the timeline by a drag', async () => {
  await open([createLayer('text')]);
  const item = Object.values(getState().project.items).find(({ graphicId }) => graphicId === graphic().id)!;
  // Only the project item is renamed; the graphic itself is still called "Opening". The search for
  // "station" succeeds only if the list goes by the item's name.
  mutate('Rename', ({ items }) => { items[item.id]!.name = 'Station lower third'; });
  await page.getByRole('radio', { name: 'Browse' }).click();
  await userEvent.fill(page.getByRole('searchbox', { name: 'Search templates' }), 'station');
  const dataTransfer = new DataTransfer();
  // Sent by hand with a `DataTransfer` of the test's own, so that what the card writes into it can
  // be read back. It must bubble, since React listens at the root and not on the card.
  button(/^Station lower third/).element().dispatchEvent(new DragEvent('dragstart', { bubbles: true, dataTransfer }));
  expect(dataTransfer.getData('application/x-corvel-item')).toBe(item.id);
});

test('a double-click on a template adds it, and presses nothing that comes into its place', async () => {
  await open();
  const templates = graphicTemplates.filter(({ category }) => category !== 'Lower Thirds').map(({ name }) => name);
  const steps: string[] = [];
  for (const name of templates) {
    await page.getByRole('radio', { name: 'Browse' }).click();
    // The first click may already replace the tabs, so the second lands on whatever then lies
    // under the pointer. A button pressed that way would leave its own undo label in place of "Add
    // …".
    await button(new RegExp(`^${name}`)).dblClick();
    steps.push(label()!);
  }
  expect(steps).toEqual(templates.map((name) => `Add ${name}`));
});

test('whoever adds a template types its first words at once, in place of those that stand there', async () => {
  await open();
  await page.getByRole('radio', { name: 'Browse' }).click();
  await button(/^Lower Third — Bar/).click();
  // Typed without a click on a field. Only the first text changes; the second keeps its words, and
  // the third layer has no text at all.
  await userEvent.keyboard('Mara');
  expect(graphic().layers.map(({ text }) => text)).toEqual(['Mara', 'Role · Organisation', undefined]);
});

test('of a thousand titles only those in sight are drawn', async () => {
  await open();
  const titles = Array.from({ length: 1000 }, (_, at) => ({ ...createGraphic(`Line ${at}`), layers: [createLayer('text')] }));
  set(({ project }) => ({ project: { ...project, graphics: Object.fromEntries(titles.map((title) => [title.id, title])) } }));
  await page.getByRole('radio', { name: 'Browse' }).click();
  await expect.element(button(/^Line 0/)).toBeInTheDocument();
  // The list holds far fewer cards than there are titles, so a title's card exists only while it
  // is near the visible part.
  expect(document.querySelectorAll('.gfx-card').length).toBeLessThan(60);
  await userEvent.wheel(button(/^Line 0/), { delta: { y: 1e6 } });
  await expect.element(button(/^Line 999/)).toBeVisible();
});

test('Select All means the layers of the title, and no other clip', async () => {
  await open([createLayer('text', { id: 'name' }), createLayer('rectangle', { id: 'rule' })]);
  // The shortcut goes by the focused panel, so without this Select All could mean something other
  // than layers.
  set({ focusedPanel: 'essential-graphics' });
  const { clipIds } = getState().selection;
  await userEvent.keyboard('{Control>}a{/Control}');
  expect(getState().selection).toMatchObject({ clipIds, layerIds: ['name', 'rule'] });
});

test('a title on a locked track is shown, and stays as it is', async () => {
  await open([createLayer('text', { id: 'name', name: 'Name' }), createLayer('rectangle', { id: 'rule', name: 'Rule' })]);
  // The lock is an undo step of its own. If "Lock" is still the latest label at the end, neither
  // the key nor the command has added a step.
  mutate('Lock', (_, sequence) => { sequence!.videoTracks[1]!.locked = true; });
  await expect.element(page.getByText('This track is locked.')).toBeVisible();
  setSelection({ layerIds: ['rule'] });
  set({ focusedPanel: 'essential-graphics' });
  await userEvent.keyboard('{Delete}');
  dispatch('graphics.align.left');
  expect([names(), label()]).toEqual([['Name', 'Rule'], 'Lock']);
});
