/*
 * Checks drawing, moving, scaling and masking on the program monitor with real pointer and key
 * input in a browser. A test builds a small timeline, opens it in the shared store, shows the
 * monitor, and then reads the outcome back from the store or the page. Places are given in pixels
 * of a 1920 × 1080 frame and mapped onto the page, while the model keeps fractions that are turned
 * back into pixels for comparing. The store outlives a test, so opening resets the tool and the
 * targets.
 */
import axe from 'axe-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Graphic } from '../../../../src/core/model/graphics';
import { findClip } from '../../../model/timeline/lookup';
import { newEffect } from '../../../model/effects/effects';
import { testClip, testTimeline } from '../../../model/timeline/testTimeline';
import { createGraphic, createLayer } from '../../../model/titles/graphic';
import { placeTitle } from '../../../model/titles/placeTitle';
import { loadFonts } from '../../../render/overlay/fonts';
import { createMask } from '../../../render/masks/mask';
import type { Point } from '../../../ui/testing';
import { clearPage, drag, HELD, mouse, show } from '../../../ui/testing';
import { editTitle, typing } from '../../core/commands/addTitle';
import { register } from '../../core/registry/register';
import { activeSequence, touchProject, undo } from '../../core/store/edits';
import { selectClips, setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { setTool } from '../../core/store/windows';
import { openForTest } from '../../core/testing';
import { WORKSPACE_LAYOUTS } from '../../core/workspace/builtIn';
import { findFrame } from '../../core/workspace/layout';
import { Monitor } from '../monitors/Monitor';

register(import.meta.glob('../../panels/monitors/monitors.panel.tsx', { eager: true, import: 'default' }));

/** Pixels of the monitor on the page. */
const WIDTH = 960;

beforeEach(async () => {
  await loadFonts();
  // Wider than the monitor and exactly as high, so that no place of the picture lies outside of
  // the page, where the pointer couldn't reach it.
  await page.viewport(1000, 640);
});
afterEach(clearPage);

type Opened = ReturnType<typeof testTimeline>;

/**
 * What `change` does happens before the project is opened, so it adds no undo step: the counts of
 * steps below start at nothing.
 */
async function open(change?: (opened: Opened) => void): Promise<void> {
  const opened = testTimeline({ V1: [testClip(0, 500, { id: 'film' })], V2: [] });
  change?.(opened);
  openForTest(opened.project);
  set({ tool: 'selection', graphicsTarget: null, trimMode: null });
  const place = show(<div data-density="compact" style={{ display: 'grid' }}><Monitor kind="program" /></div>);
  Object.assign(place.style, { display: 'grid', width: `${WIDTH}px`, height: '640px' });
  // The area that takes the pointer comes only after rendering. A press before that would hit
  // nothing.
  await expect.poll(() => document.querySelector('.drawing-area')).not.toBeNull();
}

/** A place of the frame, in its pixels, on the page. */
function at(x: number, y: number): Point {
  // Measured anew at each call, since the layout may have changed. The middle of the frame, (960,
  // 540), gives the middle of the picture.
  const picture = document.querySelector('.monitor-picture')!.getBoundingClientRect();
  return { x: picture.left + x * picture.width / 1920, y: picture.top + y * picture.height / 1080 };
}

const graphics = (): Graphic[] => Object.values(getState().project.graphics);
const layers = () => graphics()[0]!.layers;
const pixelsOf = (fractions: readonly number[]) => [Math.round(fractions[0]! * 1920), Math.round(fractions[1]! * 1080)];
const steps = () => getState().history.entries.length;

test('shapes and texts are drawn where the pointer is, all into the title at the playhead', async () => {
  await open();
  setTool('rectangle');
  // Drawn towards the top left, so the box has to be turned round: corners (800, 600) and (400,
  // 200) make a centre of (600, 400) and a size of 400 × 400. The tolerance allows for the coarser
  // pixels of the page.
  await drag(at(800, 600), at(500, 300), at(400, 200));
  const [clip] = activeSequence()!.videoTracks[1]!.clips;
  expect([pixelsOf(layers()[0]!.position), pixelsOf(layers()[0]!.size)].flat().every((value, i) => Math.abs(value - [600, 400, 400, 400][i]!) <= 4)).toBe(true);
  expect([clip, getState().graphicsTarget]).toMatchObject([{ start: 0, duration: 125 }, { clipId: clip!.id, documentId: graphics()[0]!.id }]);

  setTool('ellipse');
  // A press without a movement gives a shape of a fifth of the frame each way: 1920 / 5 = 384 and
  // 1080 / 5 = 216.
  await drag(at(100, 100));
  expect([pixelsOf(layers()[0]!.size), layers()[0]!.name]).toEqual([[384, 216], 'Ellipse']);
  setTool('type');
  // A text takes the pressed place itself as its position. The size of the drawn box plays no
  // part.
  await drag(at(960, 540));
  expect([pixelsOf(layers()[0]!.position), layers()[0]!.text]).toEqual([[960, 540], 'New Text']);
  // The first shape made the title, the other two joined it, each as one undo step. New layers go
  // to the front, which is why index 0 is the latest one.
  expect([graphics().length, layers().length, steps()]).toEqual([1, 3, 3]);
  expect(getState().selection).toMatchObject({ layerIds: [layers()[0]!.id], clipIds: [clip!.id] });
});

/** A film with a title of two boxes, the smaller one in front. */
function withBoxes({ project, sequence }: Opened): void {
  // Both boxes lie around the middle of the frame: the small one covers 864 to 1056 by 486 to 594,
  // the large one 480 to 1440 by 270 to 810. The title lands on the second track, above the film.
  const graphic = createGraphic('Boxes');
  graphic.layers = [createLayer('rectangle', { id: 'small', size: [0.1, 0.1] }), createLayer('rectangle', { id: 'large', size: [0.5, 0.5] })];
  placeTitle({ project, sequence }, graphic);
}

test('what is pressed on the picture is selected, moved and scaled, and Escape leaves it where it was', async () => {
  await open(withBoxes);
  // Both boxes are under this press, and the front one takes it. It moves by 192 and 108 while the
  // large one stays.
  await drag(at(960, 540), at(1100, 540), at(1152, 648));
  expect([pixelsOf(layers()[0]!.position), pixelsOf(layers()[1]!.position), getState().history.undoLabel]).toEqual([[1152, 648], [960, 540], 'Position']);
  // Only the large box is here. Selecting it without moving it must not add an undo step.
  await drag(at(600, 400));
  expect([getState().selection.layerIds, steps()]).toEqual([['large'], 1]);

  // The bottom right corner is pulled out by 480 and 270 while the top left one stays at (480,
  // 270). The width grows from 960 to 1440, a scale of 150, and the centre goes to (1200, 675).
  // Dividing by ten before rounding absorbs small pointer errors.
  const corner = at(960 + 480, 540 + 270);
  await drag(corner, at(1440 + 100, 810 + 56), at(1440 + 480, 810 + 270));
  const { scale, position } = layers()[1]!;
  expect([Math.round(scale[0]), Math.round(scale[1]), ...pixelsOf(position)].map((value) => Math.round(value / 10))).toEqual([15, 15, 120, 68]);
  undo();

  await mouse('mouseMoved', at(600, 400));
  await mouse('mousePressed', at(600, 400));
  await mouse('mouseMoved', at(700, 500));
  // The button is still held here. The release that follows must not bring the abandoned movement
  // back, and no tried value may remain.
  await userEvent.keyboard('{Escape}');
  await mouse('mouseReleased', at(700, 500));
  expect([pixelsOf(layers()[1]!.position), getState().tried]).toEqual([[960, 540], null]);
  // Delete is meant for the focused panel. The large box is still selected from the press, so it
  // is the one that goes.
  set({ focusedPanel: 'program-monitor' });
  await userEvent.keyboard('{Delete}');
  expect([layers().map(({ id }) => id), getState().history.undoLabel]).toEqual([['small'], 'Delete Layer']);
  undo();
  setSelection({ layerIds: ['large'] });
  // A layer is selected first, so that what the monitor shows for a selection is checked as well.
  expect((await axe.run('.monitor-area')).violations.map(({ id, nodes }) => [id, nodes[0]!.html])).toEqual([]);
  // All that a title holds is its clip, also where undo has let go of it.
  setSelection({ clipIds: [], focusedClipId: null, layerIds: ['small', 'large'] });
  // With all its layers selected the title isn't emptied: both stay, and the selection passes to
  // the clip.
  await userEvent.keyboard('{Delete}');
  expect([layers().length, getState().selection.clipIds]).toEqual([2, [activeSequence()!.videoTracks[1]!.clips[0]!.id]]);
  // Farther from both boxes than the reach of a press, so it clears the selection.
  await drag(at(20, 20));
  expect(getState().selection.layerIds).toEqual([]);
});

test('whoever draws a shape or presses it twice gets to its colours', async () => {
  await open();
  const shown = () => findFrame(getState().layout, 'essential-graphics')?.active;
  // Going back to the built-in layout between the checks keeps the second one from passing on what
  // drawing had revealed.
  const hide = () => set({ layout: WORKSPACE_LAYOUTS.editing });
  hide();
  setTool('ellipse');
  await drag(at(400, 300), at(800, 700));
  expect(shown()).toBe('essential-graphics');
  hide();
  setTool('selection');
  // The middle of the ellipse just drawn. It holds no text to type into, so the double click leads
  // to the panel.
  await page.elementLocator(document.body).dblClick({ position: at(600, 500), force: true });
  expect(shown()).toBe('essential-graphics');
});

test('layers of a title that is shown smaller follow the pointer all the same', async () => {
  await open((opened) => {
    withBoxes(opened);
    const [clip] = opened.sequence.videoTracks[1]!.clips;
    const motion = newEffect('motion');
    motion.params.scale = 50;
    clip!.effects.push(motion);
  });
  // At half size a movement of 96 pixels in the frame is one of 192 in the title: 960 + 192 =
  // 1152.
  await drag(at(960, 540), at(1000, 540), at(1056, 540));
  expect(pixelsOf(layers()[0]!.position)).toEqual([1152, 540]);
});

const mask = () => findClip(activeSequence()!, 'film')!.effects[0]!.masks![0]!;

test('masks are moved, reshaped, and gain and lose points', async () => {
  const points: [number, number][] = [[0.25, 0.25], [0.5, 0.25], [0.5, 0.5], [0.25, 0.5]];
  await open(({ sequence }) => {
    // The second mask is a matte, and only one outline is expected on the monitor. The first has
    // its corners at (480, 270), (960, 270), (960, 540) and (480, 540).
    sequence.videoTracks[0]!.clips[0]!.effects.push({ ...newEffect('gaussian-blur'), masks: [createMask('bezier', points), { ...createMask('ellipse'), kind: 'matte' }] });
  });
  selectClips(['film']);
  await expect.poll(() => document.querySelectorAll('.drawing-mask').length).toBe(1);
  // Pressed inside of the outline, so the whole mask moves: 96 of 1920 and 54 of 1080 are both
  // 0.05.
  await drag(at(700, 400), at(750, 400), at(796, 454));
  expect(mask().points.map(pixelsOf)).toEqual(points.map((point) => pixelsOf([point[0] + 0.05, point[1] + 0.05])));
  undo();
  // Undo lets go of the selection, and the outline is there to be pressed only for a selected
  // clip.
  selectClips(['film']);
  await drag(at(480, 270), at(400, 200), at(384, 216));
  expect(mask().points.map(pixelsOf)).toEqual([[384, 216], ...points.slice(1).map(pixelsOf)]);
  undo();
  selectClips(['film']);

  const handle = at(480, 270);
  await mouse('mousePressed', handle, HELD.alt);
  await mouse('mouseReleased', handle, HELD.alt);
  expect(mask().points.length).toBe(3);
  // Alt and a press took one of four points away before. Three are the least that enclose
  // anything, so this press changes nothing.
  await mouse('mousePressed', at(960, 540), HELD.alt);
  await mouse('mouseReleased', at(960, 540), HELD.alt);
  expect([mask().points.length, getState().history.undoLabel]).toEqual([3, 'Edit Mask']);
  // The triangle's sides have their middles at (960, 405), (720, 540) and (720, 405). The first is
  // nearest, so the new point goes in after the first point, at index 1.
  document.querySelector('.drawing-mask')!.dispatchEvent(new MouseEvent('dblclick', { bubbles: true, clientX: at(940, 400).x, clientY: at(940, 400).y }));
  expect(pixelsOf(mask().points[1]!)).toEqual([940, 400]);
  touchProject((_, sequence) => { sequence!.videoTracks[0]!.locked = true; });
  await expect.poll(() => document.querySelector('.drawing-mask')).toBeNull();
});

test.each([true, false])('a mask follows the pointer where its picture is turned and mirrored, also once it goes along: %s', async (isBefore) => {
  await open(({ sequence }) => {
    const masked = { ...newEffect('gaussian-blur'), masks: [createMask('ellipse')] };
    const moves = [newEffect('horizontal-flip'), newEffect('motion', undefined, { scale: 60, rotation: 40, position: [0.4, 0.55] })];
    // Effects act in the order of the list, so the flip and the motion come after the masked
    // effect in one run and before it in the other. What comes after carries the outline along.
    sequence.videoTracks[0]!.clips[0]!.effects = isBefore ? [masked, ...moves] : [...moves, masked];
  });
  selectClips(['film']);
  await expect.poll(() => document.querySelectorAll('.drawing-mask').length).toBe(1);
  const middle = (): Point => {
    // The middle of the bounding box is the centre of the ellipse however it is turned or
    // mirrored, so it can be compared with the pointer.
    const { x, y, width, height } = document.querySelector('.drawing-mask')!.getBoundingClientRect();
    return { x: x + width / 2, y: y + height / 2 };
  };
  const start = middle();
  const end = { x: start.x + 90, y: start.y - 40 };
  await drag(start, { x: start.x + 20, y: start.y }, end);
  await expect.poll(() => [middle().x - end.x, middle().y - end.y].every((way) => Math.abs(way) < 1)).toBe(true);
});

test('people judge colours inside of a mask: its outline casts no shadow there', async () => {
  await open(({ sequence }) => {
    sequence.videoTracks[0]!.clips[0]!.effects.push({ ...newEffect('ruzudod'), masks: [createMask('rectangle', [[0.2, 0.2], [0.8, 0.8]])] });
  });
  selectClips(['film']);
  await expect.poll(() => document.querySelectorAll('.drawing-mask').length).toBe(1);
  const picture = document.querySelector<HTMLElement>('.monitor-picture')!;
  // With the picture invisible over an even grey, the measured pixel depends only on what is drawn
  // on top of it.
  picture.style.opacity = '0';
  picture.parentElement!.style.background = 'rgb(128 128 128)';
  const seen = await fetch(`data:image/png;base64,${await page.screenshot({ save: false })}`);
  const bitmap = await createImageBitmap(await seen.blob());
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!;
  context.drawImage(bitmap, 0, 0);
  const { x, y } = at(960, 540);
  // One channel is enough for grey under white: 128 + 0.06 × 127 is about 136. A shadow would pull
  // the value down.
  const [red] = context.getImageData(Math.round(x), Math.round(y), 1, 1).data;
  // White at 6 %.
  expect(Math.abs(red! - 136)).toBeLessThanOrEqual(2);
});

test('Delete takes away the point or the mask that was pressed last, and no clip', async () => {
  await open(({ sequence }) => {
    const outline: [number, number][] = [[0.25, 0.25], [0.5, 0.25], [0.5, 0.5], [0.25, 0.5]];
    sequence.videoTracks[0]!.clips[0]!.effects.push({ ...newEffect('gaussian-blur'), masks: [createMask('bezier', outline), createMask('ellipse', [[0.6, 0.6], [0.8, 0.8]])] });
  });
  selectClips(['film']);
  await expect.poll(() => document.querySelectorAll('.drawing-mask').length).toBe(2);
  const shapes = () => findClip(activeSequence()!, 'film')?.effects[0]!.masks!.map(({ kind, points }) => `${kind} ${points.length}`);
  // Each pass goes on from what the last one left. The places are a corner of the first mask, the
  // middle of the ellipse, and the inside of the remaining triangle, which goes as a whole. An
  // empty list at the end, not undefined, shows that the clip is still there.
  for (const [place, left] of [
    [at(480, 270), ['bezier 3', 'ellipse 2']], [at(1344, 756), ['bezier 3']], [at(900, 400), []],
  ] as const) {
    await mouse('mousePressed', place);
    await mouse('mouseReleased', place);
    await userEvent.keyboard('{Delete}');
    expect(shapes()).toEqual(left);
  }
});

test.each(['hidden', 'locked'] as const)('a title on a %s track is left alone, and a text that is pressed is typed into', async (state) => {
  await open((opened) => {
    withBoxes(opened);
    opened.sequence.videoTracks[1]![state] = true;
  });
  // Titles on hidden or locked tracks aren't looked at for a press, so this drag finds no layer.
  await drag(at(960, 540), at(1100, 540));
  expect(pixelsOf(layers()[0]!.position)).toEqual([960, 540]);
  setTool('type');
  // The title there can't take the text either, so a second title is made and the first keeps its
  // two boxes.
  await drag(at(100, 100));
  expect([graphics().length, layers().length]).toEqual([2, 2]);
  // This press lands on the text just made: it opens it for typing and adds no further layer.
  await drag(at(130, 100));
  expect([graphics()[1]!.layers.length, typing.get().layerId]).toEqual([1, graphics()[1]!.layers[0]!.id]);
  editTitle('', graphics()[0]!.id, undefined);
  await expect.poll(() => document.querySelector('.drawing-frame')).toBeNull();
});
