import { expect, test } from 'vitest';
import type { Keyframe } from '../../../src/core/model/animation';
import type { Graphic, GraphicLayer, RollSettings } from '../../../src/core/model/graphics';
import { defaultResponsive, defaultRoll, defaultTextStyle } from '../../../src/core/model/graphics';
import { createProject } from '../../../src/core/model/project';
import { completeGraphic } from '../../../src/core/project/completeGraphic';
import { roughTextWidth } from '../../../src/core/text/textWidth';
import { applyEdit } from '../store/edit';
import type { SeenTitle } from './alignment';
import { alignLayers, distributeLayers } from './alignment';
import { createGraphic, createLayer } from './graphic';
import { layerBounds } from './layerBounds';
import { adjacentLayerId, arrangeLayer, flattenLayers, groupLayers, insertLayer, ungroupLayer } from './layerTree';
import { animateLayer, isLayerAnimated, layerValueAt, setLayerValue, stopLayerAnimation } from './layerValues';
import { layoutGraphic } from './layout';
import { keyframeTime } from './responsive';
import { rollOffset } from './roll';
import { applyTextStyle, replaceFont, saveTextStyle } from './textStyles';

/** A graphic whose layers carry these ids, the first in front. */
function withLayers(...layers: (Partial<GraphicLayer> & { id: string })[]): Graphic {
  return { ...createGraphic('Title'), layers: layers.map((layer) => createLayer(layer.kind ?? 'rectangle', layer)) };
}

const ids = (graphic: Graphic) => flattenLayers(graphic.layers).map((layer) => layer.id).join('');
const key = (time: number, value: Keyframe['value']): Keyframe => ({ time, value, interpolation: 'linear' });
const rounded = (numbers: Record<string, number>) =>
  Object.fromEntries(Object.entries(numbers).map(([name, value]) => [name, Number(value.toFixed(5))]));

test.each<[string, Partial<GraphicLayer>, [number, number], object]>([
  ['five characters', {}, [1920, 1080], { x: 0.45125, y: 0.46, width: 0.0975, height: 0.08 }],
  ['twice as large', { scale: [200, 100] }, [1920, 1080], { x: 0.4025, y: 0.42, width: 0.195, height: 0.16 }],
  ['in 4K, the same share', {}, [3840, 2160], { x: 0.45125, y: 0.46, width: 0.0975, height: 0.08 }],
  ['in portrait, the same pixels', {}, [1080, 1920], { x: 0.41333, y: 0.4775, width: 0.17333, height: 0.045 }],
  ['two lines', { text: 'AB\nTitle' }, [1920, 1080], { x: 0.45125, y: 0.42, width: 0.0975, height: 0.16 }],
  ['two lines from top to bottom', { text: 'AB\nTitle', kind: 'vertical-text' }, [1920, 1080],
    { x: 0.455, y: 0.41333, width: 0.09, height: 0.17333 }],
])('the box of a text: %s', (_, fields, [width, height], box) => {
  const layer = createLayer(fields.kind ?? 'text', { text: 'Title', ...fields });
  expect(rounded({ ...layerBounds(layer, { width, height }) })).toEqual(box);
});

test.each([null, undefined])('a stored title that lacks what files may lack (%s) is laid out all the same', (lost) => {
  const optional = `
    text visible lockAspect rotation opacity cornerRadius polygonSides responsive textStyle roll responsiveTime keyframes
    strokes gradientStops fontFamily fontSize tracking
  `.trim().split(/\s+/);
  const whole = withLayers({ id: 'a', kind: 'text', text: 'Title' }, { id: 'b' });
  for (const field of optional) {
    const stored = JSON.parse(JSON.stringify(whole, (name, value: unknown) => (name === field ? lost : value))) as Graphic;
    const items = layoutGraphic(completeGraphic(stored), 0, 100);
    expect([field, items.map(({ appearance }) => appearance.strokes)]).toEqual([field, [[], []]]);
    for (const { x, width, rotation, opacity } of items) expect([x, width, rotation, opacity].every(Number.isFinite)).toBe(true);
  }
});

const HD = { width: 1920, height: 1080 };
const seen: SeenTitle = { time: 0, title: HD, frame: HD, boxOf: (layer) => layerBounds(layer, HD) };

test('layers line up with the frame or with each other', () => {
  const graphic = withLayers({ id: 'a', position: [0.5, 0.5] }, { id: 'b', position: [0.7, 0.2], size: [0.1, 0.1] });
  alignLayers(graphic, ['a'], 'left', seen);
  expect(graphic.layers[0]!.position[0]).toBeCloseTo(0.15);
  alignLayers(graphic, ['a', 'b', 'none'], 'right', seen, 'selection');
  expect(graphic.layers.map((layer) => layer.position[0])).toEqual([expect.closeTo(0.6), expect.closeTo(0.7)]);
  alignLayers(graphic, ['b'], 'center-v', seen);
  expect(graphic.layers[1]!.position[1]).toBeCloseTo(0.5);
});

test('three layers or more are spaced evenly', () => {
  const graphic = withLayers(...[0.7, 0.1, 0.2].map((x, i) => ({ id: String(i), position: [x, 0] as [number, number] })));
  distributeLayers(graphic, ['0', '1'], 'horizontal', seen);
  distributeLayers(graphic, ['0', '1', '2'], 'horizontal', seen);
  expect(graphic.layers.map((layer) => Number(layer.position[0].toFixed(5)))).toEqual([0.7, 0.1, 0.4]);
});

test.each([['C', 'forward', 'ACB'], ['A', 'back', 'BCA'], ['C', 'front', 'CAB'], ['A', 'backward', 'BAC'], ['x', 'front', 'ABC']] as const)(
  '%s goes %s', (id, where, order) => {
    const graphic = withLayers({ id: 'A' }, { id: 'B' }, { id: 'C' });
    arrangeLayer(graphic, id, where);
    expect(ids(graphic)).toBe(order);
  });

test('layers are grouped from wherever they are, and ungrouped', () => {
  const graphic = withLayers({ id: 'A' }, { id: 'G', kind: 'group', children: [createLayer('text', { id: 'B' })] }, { id: 'C' });
  insertLayer(graphic, createLayer('text', { id: 'D' }), 'G');
  expect([ids(graphic), adjacentLayerId(graphic, 'C', 'next'), adjacentLayerId(graphic, 'x', 'next')]).toEqual(['AGDBC', 'C', 'A']);
  const group = groupLayers(graphic, ['C', 'B']);
  expect([graphic.layers.map((layer) => layer.id), group.children!.map((layer) => layer.id)])
    .toEqual([[group.id, 'A', 'G'], ['C', 'B']]);
  ungroupLayer(graphic, group.id);
  ungroupLayer(graphic, 'A');
  expect(ids(graphic)).toBe('CBAGD');
});

test.each([true, false])('a title looks the same once its group is undone; shown: %s', (visible) => {
  const opacity: Keyframe[] = [{ ...key(0, 40), interpolation: 'bezier', outHandle: [3, 30] }, { ...key(10, 80), inHandle: [-3, -20] }];
  const children = [createLayer('text', { id: 'A', opacity: 60 }), createLayer('text', { id: 'B', keyframes: { opacity } }), createLayer('text', { id: 'C', visible: false })];
  const graphic = withLayers({ id: 'G', kind: 'group', opacity: 50, visible, children }, { id: 'D' });
  const seen = () => layoutGraphic(graphic, 4, 100).map((item) => [item.layerId, item.opacity.toFixed(5)]);
  const before = seen();
  expect(before.map(([id]) => id).join('')).toBe(visible ? 'DBA' : 'D');
  ungroupLayer(graphic, 'G');
  expect([ids(graphic), seen()]).toEqual(['ABCD', before]);
});

test('layers are grouped and others moved past the group in one step', () => {
  const edited = applyEdit(withLayers({ id: 'A' }, { id: 'B' }, { id: 'C' }), (draft) => {
    groupLayers(draft, ['C', 'A']);
    arrangeLayer(draft, 'B', 'front');
  });
  expect(JSON.parse(JSON.stringify(edited)).layers).toMatchObject([{ id: 'B' }, { children: [{ id: 'C' }, { id: 'A' }] }]);
});

test('a saved style is a copy, and follows onto other layers', () => {
  const project = createProject();
  const graphic = withLayers({ id: 'a', kind: 'text' }, { id: 'b', kind: 'text' });
  project.graphics[graphic.id] = graphic;
  const [a, b] = graphic.layers as [GraphicLayer, GraphicLayer];
  a.textStyle!.fontFamily = 'Lora';
  const style = saveTextStyle(project, a, 'Quiet');
  a.textStyle!.fontSize = 10;
  applyTextStyle(project, b, 'none');
  applyTextStyle(project, b, style.id);
  expect([a.styleId, b.styleId, b.textStyle!.fontFamily, b.textStyle!.fontSize]).toEqual([style.id, style.id, 'Lora', 72]);
  expect([replaceFont(project, 'Lora', 'Inter'), style.textStyle.fontFamily, b.textStyle!.fontFamily]).toEqual([3, 'Inter', 'Inter']);
});

const rolling = (fields: Partial<RollSettings>): RollSettings => ({ ...defaultRoll(), mode: 'roll', ...fields });

test.each<[Partial<RollSettings>, number, [number, number]]>([
  [{}, 0, [0, 1]], [{}, 50, [0, -0.6]], [{}, 100, [0, -2.2]], [{}, 500, [0, -2.2]],
  [{ mode: 'crawl-right' }, 0, [-1, 0]], [{ mode: 'none' }, 50, [0, 0]],
  [{ startOffscreen: false, endOffscreen: false, preroll: 20, postroll: 30 }, 45, [0, -0.6]],
])('credits %o at frame %i', (fields, frame, [x, y]) => {
  expect(rollOffset(rolling(fields), frame, 100, 1.2)).toEqual([expect.closeTo(x), expect.closeTo(y)]);
});

test.each([[20, 0], [0, 30], [20, 30], [80, 90], [100, 0]])('easing in %i and out %i frames never leaps or turns back', (easeIn, easeOut) => {
  const places = Array.from({ length: 101 }, (_, frame) => -rollOffset(rolling({ easeIn, easeOut }), frame, 100, 1.2)[1]);
  const steps = places.slice(1).map((place, i) => place - places[i]!);
  const changes = steps.slice(1).map((step, i) => Math.abs(step - steps[i]!));
  expect([places[0], places[100]]).toEqual([-1, expect.closeTo(2.2)]);
  expect(Math.min(...steps)).toBeGreaterThan(0);
  expect(Math.max(...changes)).toBeLessThan(0.003);
});

test.each(['roll', 'crawl-left', 'crawl-right'] as const)('long %s starts and ends outside the frame', (mode) => {
  const text = mode === 'roll' ? Array(40).fill('Name').join('\n') : 'NAMES AND MORE NAMES '.repeat(20);
  const graphic = { ...withLayers({ id: 'a', kind: 'text', text }), roll: rolling({ mode }) };
  const axis = mode === 'roll' ? 'y' : 'x';
  const size = mode === 'roll' ? 'height' : 'width';
  const [first] = layoutGraphic(graphic, 0, 100);
  const [last] = layoutGraphic(graphic, 100, 100);
  const [entering, leaving] = mode === 'crawl-right' ? [last!, first!] : [first!, last!];
  expect(entering[axis]).toBeGreaterThan(0.9999);
  expect(leaving[axis] + leaving[size]).toBeLessThan(0.0001);
});

test.each(['roll', 'crawl-left', 'crawl-right'] as const)('few words in a %s come in as their clip begins, and are gone just as it ends', (mode) => {
  const placesOf = (fields: Partial<GraphicLayer>) => [0, 50, 100].map((frame) => {
    const graphic = { ...withLayers({ id: 'a', kind: 'text', position: [0.3, 0.3], ...fields }), roll: rolling({ mode }) };
    const { x, y, width, height } = layoutGraphic(graphic, frame, 100)[0]!;
    return mode === 'roll' ? [y, y + height] : [x, x + width];
  }) as [start: number, end: number][];
  const still = placesOf({});
  const [entering, leaving] = mode === 'crawl-right' ? [still[2]!, still[0]!] : [still[0]!, still[2]!];
  expect([entering[0], leaving[1]]).toEqual([expect.closeTo(1), expect.closeTo(0)]);
  // A movement of their own comes on top.
  const moved = placesOf({ keyframes: { position: [key(0, [0.3, 0.3]), key(50, [0.4, 0.4])] } });
  expect(moved.map(([start], i) => start - still[i]![0])).toEqual([0, 0.1, 0.1].map((way) => expect.closeTo(way)));
});

test.each([
  [0, true, 0], [0.5, true, 0], [1, true, 0], [0, false, 1], [0.5, false, 1],
])('long credits that are anchored at %d of their height are on their way until their clip ends; "End Offscreen": %s', (anchor, endOffscreen, end) => {
  const text = Array(60).fill('Name').join('\n');
  const graphic = { ...withLayers({ id: 'a', kind: 'text', text, anchor: [0.5, anchor], position: [0.5, anchor] }), roll: rolling({ endOffscreen }) };
  const [top, bottom] = [[0, 0], [100, 1]].map(([frame, edge]) => layoutGraphic(graphic, frame!, 100).map(({ y, height }) => y + edge! * height)[0]!);
  expect([top, bottom]).toEqual([expect.closeTo(1), expect.closeTo(end)]);
});

test('layers are drawn back to front, with their groups\' opacity; hidden ones are not', () => {
  const graphic = withLayers(
    { id: 'front', kind: 'file', filePath: '/a.png' },
    { id: 'group', kind: 'group', opacity: 50, position: [0, 0], children: [createLayer('ellipse', { id: 'in', opacity: 50 })] },
    { id: 'gone', kind: 'group', visible: false, children: [createLayer('text', { id: 'never' })] },
    { id: 'back', kind: 'clip' },
  );
  expect(layoutGraphic(graphic, 0, 100).map(({ layerId, kind, opacity, ax }) => [layerId, kind, opacity, ax]))
    .toEqual([['back', 'clip', 1, 0.5], ['in', 'ellipse', 0.25, 0.5], ['front', 'image', 1, 0.5]]);
});

test('keyframes move, turn and reveal a layer; a character is never cut', () => {
  const keyframes = {
    position: [key(0, [0, 0]), key(10, [1, 0.5])], scale: [key(0, 100), key(10, 200)], rotation: [key(0, 0), key(10, 90)],
    opacity: [key(0, 0), key(10, 100)], reveal: [key(0, 0), key(10, 1)],
  };
  const graphic = withLayers({ id: 'a', kind: 'text', text: 'ab😀d', keyframes, textStyle: defaultTextStyle() });
  expect(layoutGraphic(graphic, 5, 100)[0]).toMatchObject({ ax: 0.5, ay: 0.25, sx: 1.5, rotation: 45, opacity: 0.5, text: 'ab' });
  const shown = [0, 7.5, 10].map((frame) => layoutGraphic(graphic, frame, 100)[0]!.text);
  expect(shown).toEqual(['', 'ab😀', 'ab😀d']);
  graphic.layers[0]!.text = 'a🇩🇪👩‍👩‍👧d';
  expect([2, 7.5, 9].map((frame) => layoutGraphic(graphic, frame, 100)[0]!.text)).toEqual(['a', 'a🇩🇪', 'a🇩🇪👩‍👩‍👧']);
  graphic.layers[0]!.text = 'ab😀d';
  graphic.layers[0]!.keyframes = { reveal: [] };
  expect(layoutGraphic(graphic, 0, 100)[0]!.text).toBe('ab😀d');
});

test('what is animated changes by its keyframes, everything else by its value', () => {
  const layer = createLayer('text', { position: [0.2, 0.5] });
  setLayerValue(layer, 'position', [0.3, 0.5], 10);
  animateLayer(layer, 'position', 10);
  setLayerValue(layer, 'position', [0.5, 0.5], 30);
  setLayerValue(layer, 'position', [0.7, 0.5], 30);
  setLayerValue(layer, 'opacity', 50, 30);
  expect([0, 20, 40].map((time) => layerValueAt(layer, 'position', time))).toEqual([[0.3, 0.5], [0.5, 0.5], [0.7, 0.5]]);
  expect([layer.position, layer.opacity, isLayerAnimated(layer, 'opacity')]).toEqual([[0.3, 0.5], 50, false]);
  stopLayerAnimation(layer, 'position');
  expect([isLayerAnimated(layer, 'position'), layerValueAt(layer, 'position', 40)]).toEqual([false, [0.3, 0.5]]);
  layer.keyframes = { scale: [key(0, 150)] };
  expect(layerValueAt(layer, 'scale', 0)).toEqual([150, 150]);
});

test.each([
  [{ introDuration: 0, outroDuration: 0 }, 200, [0, 100, 199], [0, 100, 199]],
  [{ introDuration: 20, outroDuration: 30 }, 200, [0, 19, 20, 95, 170, 199], [0, 19, 20, 45, 70, 99]],
  [{ introDuration: 20, outroDuration: 30 }, 60, [19, 20, 25, 30, 59], [19, 20, 45, 70, 99]],
  // Too short for both: each takes its share.
  [{ introDuration: 20, outroDuration: 30 }, 25, [0, 5, 10, 24], [0, 10, 70, 98]],
])('with %o a title of 100 frames in a clip of %i shows at %o its frames %o', (responsiveTime, duration, frames, times) => {
  expect(frames.map((frame) => keyframeTime({ responsiveTime }, frame, duration, 100))).toEqual(times.map((time) => expect.closeTo(time)));
});

test('sides that are pinned to the frame keep their distance from its edge in a frame of another shape', () => {
  const frameSize = { width: 1080, height: 1920 };
  const pinned = (fields: Partial<GraphicLayer['responsive']>) => {
    const layer = createLayer('rectangle', { position: [0.2, 0.25], size: [0.2, 0.1], responsive: { ...defaultResponsive(), pinTo: 'frame', ...fields } });
    const { x, y, width, height } = layoutGraphic({ ...createGraphic('Title'), layers: [layer] }, 0, 100, { frameSize })[0]!;
    return [x * 1080, y * 1920, width * 1080, height * 1920].map(Math.round);
  };
  // In the title: from 192 to 576 pixels across, from 216 to 324 down.
  expect(pinned({})).toEqual([108, 384, 216, 192]);
  expect(pinned({ pinLeft: true, pinTop: true })).toEqual([192, 216, 216, 192]);
  expect(pinned({ pinRight: true, pinBottom: true })).toEqual([1080 - 1344 - 216, 1920 - 756 - 192, 216, 192]);
  expect(pinned({ pinTop: true, pinBottom: true })).toEqual([108, 216, 216, 1920 - 216 - 756]);
  const text = createLayer('text', { position: [0.9, 0.5], responsive: { ...defaultResponsive(), pinTo: 'frame', pinRight: true } });
  expect(layoutGraphic({ ...createGraphic('Title'), layers: [text] }, 0, 100, { frameSize })[0]!.ax! * 1080).toBeCloseTo(1080 - 192);
});

test.each(['❤️', '👇🏼', '✌🏼', '👩‍👧‍👦', '👨🏾‍⚕️', '🇩🇪', '1️⃣'])('%s is as wide as any other emoji, whatever it is joined of', (emoji) => {
  expect(roughTextWidth(`New ${emoji}${emoji}`, 'Inter')).toBeCloseTo(roughTextWidth('New 🔥🔥', 'Inter'));
});
