/*
 * Checks on a browser's canvases how titles, captions and guides come out, by reading pixels back
 * or by comparing measured boxes. A title usually goes from `graphicOf`, which fills a few given
 * fields up with defaults, through `drawn` to `inkOf` or `colorAt`, while caption tests call
 * `drawCaptions` on a surface of their own. The expected numbers are mostly pixels worked out from
 * fractions of the frame, so other defaults for font size, line height or position would shift
 * them. Fonts are loaded once before the first test. The page's text direction is shared by the
 * tests, and the one that changes it puts it back.
 */
import { beforeAll, expect, test } from 'vitest';
import { createCaptionStyle } from '../../../src/core/model/captions';
import { FONTS } from '../../../src/core/model/fonts';
import type { Graphic, GraphicLayer, LayerAppearance, TextStyle } from '../../../src/core/model/graphics';
import { defaultAppearance, defaultTextStyle } from '../../../src/core/model/graphics';
import { createProject } from '../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../src/core/model/sequence';
import { addSticker } from '../../model/simple/titles/simpleSticker';
import { textDoc } from '../../model/simple/titles/simpleGraphic';
import { addText } from '../../model/simple/titles/simpleText';
import { STICKERS } from '../../model/simple/titles/stickers';
import { TEXT_STYLES } from '../../model/simple/titles/textPresets';
import type { LayerEdge } from '../../model/titles/alignment';
import { alignLayers } from '../../model/titles/alignment';
import { createGraphic, createLayer } from '../../model/titles/graphic';
import type { GraphicDrawItem } from '../../model/titles/layout';
import { layoutGraphic } from '../../model/titles/layout';
import { graphicFromTemplate, graphicTemplates } from '../../model/titles/templates';
import type { Context } from './canvas';
import { drawSquare, followText, prepareCanvas } from './canvas';
import { drawCaptions } from './captions';
import { fontOptions, loadFonts } from './fonts';
import { drawGraphic } from './graphic';
import { drawGuides } from './guides';
import { itemBox, seenTitle } from './itemBox';
import { measureTextLayer } from './text';
import { TitlePictures } from './titlePictures';

// Widths, weights and line breaks below are those of particular fonts, so the letters must not be
// drawn or measured before these are there.
beforeAll(loadFonts);

const surface = (width: number, height: number) => prepareCanvas(new OffscreenCanvas(width, height), width, height);

/**
 * The kind is required, and looks may be given in part: `{ kind: 'text', textStyle: { fontSize:
 * 400 } }` is enough for a large text.
 */
type Fields = Partial<Omit<GraphicLayer, 'appearance' | 'textStyle'>>
  & { kind: GraphicLayer['kind']; appearance?: Partial<LayerAppearance>; textStyle?: Partial<TextStyle> };

/** A graphic of layers of these kinds, the first in front, whose looks differ from the defaults as given. */
function graphicOf(...layers: Fields[]): Graphic {
  // The merge goes one level deep, so a given `strokes` list replaces the default one as a whole.
  // Layers of other kinds get no `textStyle` from here, as spreading `false` adds nothing.
  return {
    ...createGraphic('Title'),
    layers: layers.map(({ appearance, textStyle, ...fields }) => createLayer(fields.kind, {
      ...fields,
      appearance: { ...defaultAppearance(), ...appearance },
      ...(fields.kind === 'text' && { textStyle: { ...defaultTextStyle(), ...textStyle } }),
    })),
  };
}

/**
 * Draws frame 0 of a clip of 100 frames, on a canvas as large as the frame, so that positions in
 * the tests are canvas pixels.
 */
function drawn(graphic: Graphic, width = 1920, height = 1080): Context {
  const context = surface(width, height);
  drawGraphic(context, graphic, 0, 100, width, height);
  return context;
}

/** "r g b a" of one pixel. */
const colorAt = (context: Context, x: number, y: number) => context.getImageData(x, y, 1, 1).data.join(' ');

/** The box around everything that isn't transparent. */
function inkOf(context: Context) {
  const { width, height } = context.canvas;
  const { data } = context.getImageData(0, 0, width, height);
  // The box starts inside out. Without any ink `right` and `bottom` stay 0, which the ticker test
  // uses to tell an empty picture.
  const ink = { left: width, right: 0, top: height, bottom: 0 };
  // `at` steps through the alpha bytes while `i` counts pixels. An alpha below 8 is passed over,
  // so that the faint rim of a soft edge doesn't widen the box.
  for (let at = 3, i = 0; at < data.length; at += 4, i++) {
    if (data[at]! < 8) continue;
    const [x, y] = [i % width, Math.floor(i / width)];
    ink.left = Math.min(ink.left, x);
    // The right and lower ends are exclusive, so `right - left` is the width: ink in column 5
    // alone gives 5 and 6.
    ink.right = Math.max(ink.right, x + 1);
    ink.top = Math.min(ink.top, y);
    ink.bottom = Math.max(ink.bottom, y + 1);
  }
  return ink;
}

/** Longer texts than the styles' own, as the quick starts use them. */
const TEXTS: [style: string, text: string][] = [
  ['title-clean', 'Here is to next year'], ['title-serif', 'Until next time'], ['title-bold', 'Where to next?'],
  ['title-marker', 'Happy birthday!'], ['title-type', 'Tonight we cook'], ['lower-place', 'Book a viewing'], ['cap-big', 'Today'],
  ['cap-clean', 'They said that nobody would ever see this.'], ['title-poster', 'MAXIMUM WWWIDTH'], ['title-script', '東京の夜の長い散歩道'],
  ['title-bold', '🔥🔥🔥🔥🔥🔥🔥🔥🔥🔥🔥🔥'], ['title-marker', 'SALE 👇🏼👇🏼👇🏼👇🏼👇🏼👇🏼👇🏼👇🏼'],
  ['title-poster', 'С днём рождения, дорогая наша бабушка'], ['title-bold', 'أهلاً وسهلاً بكم جميعاً في رحلتنا إلى بانكوك'], ['title-script', 'Χρόνια πολλά στην αγαπημένη μας γιαγιά'],
];

test.each([[1920, 1080], [1080, 1920], [1080, 1080], [1080, 1350]])(
  'every text style and sticker stays inside a frame of %i × %i', (frameWidth, frameHeight) => {
    const project = createProject();
    const sequence = createSequence('Film', defaultSequenceSettings({ frameWidth, frameHeight }));
    // The texts and stickers are added to the project, not to a sequence, so the one with this
    // frame size has to be the active one.
    project.sequences[sequence.id] = sequence;
    project.activeSequenceId = sequence.id;
    const context = surface(1, 1);
    // A style without words of its own here leaves `text` undefined in `addText`, and is so tried
    // with what it comes with.
    const texts = [...TEXT_STYLES.map((style) => [style.id] as const), ...TEXTS];
    const outside = texts.filter(([style, text]) => {
      const clip = addText(project, style, 0, 100, text);
      const [item] = layoutGraphic(textDoc(project, clip)!, 50, clip.duration);
      const box = measureTextLayer(context, item!, frameWidth, frameHeight);
      // A background reaches out of the measured box by its size on each side, so the text must
      // keep that far from the edges too.
      const margin = item!.appearance.backgroundEnabled ? item!.appearance.backgroundSize : 0;
      return box.x < margin || box.y < margin || box.x + box.w + margin > frameWidth || box.y + box.h + margin > frameHeight;
    });
    const stickers = STICKERS.filter(({ id }) => {
      const [item] = layoutGraphic(textDoc(project, addSticker(project, id, 0))!, 45, 90);
      // Stickers are checked by their layout, halfway through 90 frames. Its places are fractions
      // of the frame, hence the limits 0 and 1 where the texts above are held against pixels.
      return item!.x < 0 || item!.y < 0 || item!.x + item!.width > 1 || item!.y + item!.height > 1;
    });
    // Comparing the lists instead of their lengths makes a failure name the styles and stickers
    // that stick out.
    expect([outside, stickers]).toEqual([[], []]);
  });

test.each([[1920, 1080], [1080, 1920], [1080, 1080], [3840, 2160]])(
  'the words of every template stand in a frame of %i × %i, and within the shape behind them', (width, height) => {
    // Names of the template layers that serve as a ground for words. A new template whose ground
    // is called otherwise would be held against the whole frame only.
    const BEHIND = ['Bar', 'Box', 'Pill'];
    for (const template of graphicTemplates) {
      const graphic = graphicFromTemplate(template, width, height);
      const nameOf = ({ layerId }: GraphicDrawItem) => graphic.layers.find(({ id }) => id === layerId)!.name;
      // Credits have come in by then.
      const [back, ...others] = layoutGraphic(graphic, 40, 100);
      const { x, y, w, h } = BEHIND.includes(nameOf(back!)) ? itemBox(back!, width, height) : { x: 0, y: 0, w: width, h: height };
      const outside = [back!, ...others].filter((item) => item.kind === 'text').filter((item) => {
        const text = itemBox(item, width, height);
        return text.x < x || text.y < y || text.x + text.w > x + w || text.y + text.h > y + h;
      });
      // One comparison covers two rules: names of texts that stick out, and of grounds that aren't
      // the rearmost layer, would follow the template's id in the list.
      expect([template.id, ...outside.map(nameOf), ...others.map(nameOf).filter((name) => BEHIND.includes(name))]).toEqual([template.id]);
    }
  });

// Each row holds the known families, the one that the title has and the label expected for it. A
// list with a family beyond `FONTS` stands for a system whose fonts are known, and just then can a
// font be called missing.
test.each([
  ['is among those to choose from', [...FONTS, 'Gentium'], 'Gentium', 'Gentium'],
  ['that the system lacks is marked', [...FONTS, 'Gentium'], 'Optima', 'Optima (not installed)'],
  ['is plain as long as nobody knows the system\'s', FONTS, 'Optima', 'Optima'],
])('a font that a title has %s', (_, families, chosen, label) => {
  expect(fontOptions(families, chosen).find(({ value }) => value === chosen)?.label).toBe(label);
});

test('each style of a font has a weight of its own, and its own place when it is aligned', () => {
  const widthOf = (fontStyle: string) => {
    const ink = inkOf(drawn(graphicOf({ kind: 'text', text: 'Mountain', textStyle: { fontStyle } })));
    return ink.right - ink.left;
  };
  const widths = ['Thin', 'Light', 'Regular', 'Medium', 'SemiBold', 'Bold', 'Black'].map(widthOf);
  // In order of weight the widths must already be sorted, and the set below rules out equal ones.
  // Two styles that were drawn with the same face would pass the first check but not the second.
  expect(widths).toEqual([...widths].sort((a, b) => a - b));
  expect(new Set(widths).size).toBe(widths.length);
});

test.each([['left', 1920, 1080], ['center', 1920, 1080], ['right', 1920, 1080], ['left', 1080, 1920]] as const)(
  'a text set %s goes to the edge it is sent to, in a frame of %i x %i, where it is pinned', (align, width, height) => {
    const graphic = graphicOf({ kind: 'text', text: 'Above the fjord', textStyle: { align } });
    const [{ id, responsive }] = graphic.layers as [GraphicLayer];
    // Pins the layer's left side to the frame, so that alignment has to reckon with a layer that
    // is placed by its pin.
    Object.assign(responsive, { pinTo: 'frame', pinLeft: true });
    const frameSize = { width, height };
    // Each call moves the same layer on from where the last one left it. The same `frameSize` goes
    // to the alignment and to the layout, as both must place the layer in the same frame. The
    // result holds the left edge, the middle and the right edge.
    const boxAfter = (edge: LayerEdge) => {
      alignLayers(graphic, [id], edge, seenTitle(graphic, 0, frameSize));
      const { x, w } = itemBox(layoutGraphic(graphic, 0, 100, { frameSize })[0]!, width, height);
      return [x, x + w / 2, x + w];
    };
    expect(boxAfter('left')[0]).toBeCloseTo(0);
    expect(boxAfter('center-h')[1]).toBeCloseTo(width / 2);
    expect(boxAfter('right')[2]).toBeCloseTo(width);
  });

test('texts run as their own letters do, whatever the language of the window', () => {
  const styles = { look: { ...createCaptionStyle(), id: 'look' } };
  // Draws the text both as a title and as a caption on one canvas, and returns its bytes as a
  // string, so that a single differing pixel is noticed.
  const draw = (text: string) => {
    const context = drawn(graphicOf({ kind: 'text', text }));
    drawCaptions(context, [{ trackId: '', cueId: '', styleId: 'look', text }], styles, 1920, 1080);
    return context.getImageData(0, 0, 1920, 1080).data.join('');
  };
  const texts = ['From now on we walk.', 'שלום, עולם.'];
  const before = texts.map(draw);
  // A canvas takes its text direction from the page unless it is set, so drawing the same texts
  // again under the other direction shows whether one relies on that.
  document.dir = 'rtl';
  const after = texts.map(draw);
  // The tests below run in the same page and must find its direction as it was.
  document.dir = '';
  expect(texts.filter((_, i) => before[i] !== after[i])).toEqual([]);
  // A line of a Hebrew text goes on with a foreign name: as if it were marked as running leftwards.
  expect(draw('שלום עולם,\nWWW שלום.') === draw('שלום עולם,\n\u202BWWW שלום.\u202C')).toBe(true);
});

// Each row has a line, the whole text it belongs to and its direction. A line that begins with
// Hebrew, or with a right-to-left mark, runs leftwards even if the text begins in Latin. A mixed
// line that begins in Latin follows the beginning of the text, so `WWW שלום` occurs with both
// results. A line without Hebrew runs rightwards even in a Hebrew text.
test.each([
  ['שלום', 'שלום', 'rtl'],
  ['WWW שלום', 'שלום\nWWW שלום', 'rtl'],
  ['WWW.', 'שלום\nWWW.', 'ltr'],
  ['WWW שלום', 'WWW שלום', 'ltr'],
  ['\u200FWWW שלום', '\u200FWWW שלום', 'rtl'],
  ['שלום WWW', 'WWW\nשלום WWW', 'rtl'],
])('%j in %j runs %s', (line, text, direction) => {
  // Nothing is drawn here, as the direction set on the context is the result, so one pixel will
  // do.
  const context = surface(1, 1);
  followText(context, line, text);
  expect(context.direction).toBe(direction);
});

test.each(['😀', '⚡'])('%s is yellow in white text, also where a plain font has it', (text) => {
  const { data } = drawn(graphicOf({ kind: 'text', text }), 640, 360).getImageData(0, 0, 640, 360);
  // Looks for an opaque pixel with much red and little blue. Plain white letters have as much blue
  // as red, so they can't meet this.
  expect(data.some((red, at) => at % 4 === 0 && red > 200 && data[at + 2]! < 100 && data[at + 3] === 255)).toBe(true);
});

test.each(['Archivo Black', 'Anton', 'Bebas Neue'])('%s is as heavy in scripts that it lacks', (fontFamily) => {
  // The sum of the alpha bytes tells how much ink the letters take, wherever they stand.
  const inkIn = (text: string, family: string) => {
    const { data } = drawn(graphicOf({ kind: 'text', text, textStyle: { fontFamily: family } }), 960, 540).getImageData(0, 0, 960, 540);
    return data.reduce((sum, value, at) => sum + (at % 4 === 3 ? value : 0), 0);
  };
  // Compared with the same words under a light handwriting font. If both got the same substitute
  // in the same weight, the quotient would be 1.
  for (const text of ['السلام عليكم', 'שלום עולם']) expect(inkIn(text, fontFamily) / inkIn(text, 'Caveat')).toBeGreaterThan(1.2);
});

test('lines, tracking and capitals are measured as they are drawn', () => {
  const measure = (textStyle: Partial<TextStyle>, height = 1080) => {
    // The anchor's second number, 1, puts the lower edge of the text on its position.
    const graphic = graphicOf({ kind: 'text', text: 'one\ntwo', textStyle, anchor: [0.5, 1] });
    return measureTextLayer(surface(1, 1), layoutGraphic(graphic, 0, 100)[0]!, (height * 16) / 9, height);
  };
  const plain = measure({});
  // Two lines of 86.4 pixels make 172.8, and a frame twice as high doubles that. The lower edge
  // stands at 540, the middle of the height, and the left edge at 960, the middle of the width.
  // Rounding to three digits removes the noise of the fractions.
  expect([plain.h, measure({}, 2160).h, plain.y + plain.h, plain.x].map((pixels) => Number(pixels.toFixed(3))))
    .toEqual([172.8, 345.6, 540, 960]);
  // Tracking adds 2 pixels in all to lines of three letters each.
  expect(measure({ tracking: 100 }).w - plain.w).toBeCloseTo(2);
  expect(measure({ allCaps: true }).w).toBeGreaterThan(plain.w * 1.1);
  const sideways = measure({ orientation: 'vertical' });
  // Lines that run downwards swap the two measures exactly.
  expect([sideways.w, sideways.h]).toEqual([plain.h, plain.w]);
  const text: Fields = { kind: 'text', text: 'one\ntwo', textStyle: { align: 'center' } };
  const upright = inkOf(drawn(graphicOf(text)));
  const turned = inkOf(drawn(graphicOf({ ...text, rotation: 90 })));
  // A precision of -1 allows a difference of less than 5 pixels, for letter edges fall differently
  // on the pixel grid once they are turned.
  expect(turned.bottom - turned.top).toBeCloseTo(upright.right - upright.left, -1);
});

test('marks of Japanese lines that run downwards stand upright, and end phrases in the upper right corner', () => {
  // The anchor puts the middle of the text on the middle of the frame, 960 and 540, which the
  // corner check below relies on. The large size keeps pixel rounding out of the proportions.
  const inkIn = (text: string) => inkOf(drawn(graphicOf({ kind: 'text', text, textStyle: { orientation: 'vertical', align: 'center', fontSize: 400 }, anchor: [0.5, 0.5] })));
  for (const mark of ['！', '１', '？']) {
    const { left, right, top, bottom } = inkIn(mark);
    // These signs are higher than wide when upright. Lying on their side they would be wider than
    // high.
    expect(bottom - top, mark).toBeGreaterThan((right - left) * 1.2);
  }
  for (const mark of ['、', '。']) {
    const { left, bottom } = inkIn(mark);
    // Both marks have to lie wholly to the right of the middle and above it. Turned with the line,
    // or left as in a horizontal one, they would be in another corner.
    expect([left > 960, bottom < 540], mark).toEqual([true, true]);
  }
});

test('the strokes of a text lie around its letters, and its shadow under all of it', () => {
  const strokes = [{ enabled: true, width: 10, color: '#00ff00', alignment: 'center' as const }];
  // An angle of 90 casts the shadow straight down, and without blur its edge is sharp enough to
  // measure.
  const shadow = { shadowEnabled: true, shadowOpacity: 1, shadowBlur: 0, shadowDistance: 15, shadowAngle: 90 };
  const text: Fields = { kind: 'text', text: 'I', textStyle: { fontSize: 400, align: 'center' } };
  const bare = inkOf(drawn(graphicOf(text)));
  const stroked = drawn(graphicOf({ ...text, appearance: { strokes, ...shadow } }));
  const ink = inkOf(stroked);
  // The ink grows by the stroke's 10 pixels on three sides. Below it grows by 25, as the shadow is
  // cast by the stroked letter and moved by 15: 10 + 15. One pixel of difference is left for soft
  // edges.
  expect([bare.left - ink.left, ink.right - bare.right, bare.top - ink.top, ink.bottom - bare.bottom]
    .map((width, i) => Math.abs(width - [10, 10, 10, 25][i]!) <= 1)).toEqual([true, true, true, true]);
  const [x, bottom] = [960, bare.bottom];
  // From inside the letter downwards: 5 pixels above its foot the fill is not covered by the
  // stroke, 5 below it is the stroke, and 18 below, past the stroke's 10 but within the shadow's
  // 25, is the shadow.
  expect([colorAt(stroked, x, bottom - 5), colorAt(stroked, x, bottom + 5), colorAt(stroked, x, bottom + 18)])
    .toEqual(['255 255 255 255', '0 255 0 255', '0 0 0 255']);
});

test.each([0, 3])('a ticker of many pages casts its shadow, blurred by %i', (shadowBlur) => {
  const strokes = [{ enabled: true, width: 4, color: '#000000', alignment: 'outer' as const }];
  const shadow = { shadowEnabled: true, shadowColor: '#ff0000', shadowOpacity: 1, shadowBlur, shadowDistance: 100, shadowAngle: 90 };
  const ticker = graphicOf({ kind: 'text', text: '█'.repeat(2000), textStyle: { align: 'center' }, anchor: [0.5, 0], position: [0.5, 0.2], appearance: { strokes, ...shadow } });
  // The text's box starts at 0.2 × 1080 = 216, 40 more is well inside its line, and 100 is the
  // distance of the shadow. The three columns show that the shadow spans the frame, though the
  // text is far wider than it.
  expect([100, 960, 1800].map((x) => colorAt(drawn(ticker), x, 216 + 40 + 100))).toEqual(Array(3).fill('255 0 0 255'));
});

test.each(['crawl-left', 'crawl-right'] as const)('a ticker in wide letters leaves the frame as its clip ends, not sooner or never: %s', (mode) => {
  // Capitals and tracking make the text much longer than its plain letters would be. A crawl
  // reckoned with the plain length would end at the wrong time.
  const graphic = graphicOf({ kind: 'text', text: 'the harbour bridge stays closed for repairs +++ '.repeat(30), textStyle: { allCaps: true, tracking: 300 }, position: [0, 0.9] });
  graphic.roll = { ...graphic.roll, mode };
  const pictures = new TitlePictures();
  const inkAt = (frame: number) => {
    const { image } = pictures.pictureOf(graphic, frame, 1000, 480, 270);
    return inkOf((image as OffscreenCanvas).getContext('2d')!);
  };
  // Five frames before the end of the 1000 some ink must be left, and at the end none.
  expect([995, 1000].map((frame) => inkAt(frame).right > 0)).toEqual([true, false]);
});

test('shapes: corners, sides, outlines and strokes', () => {
  // In a frame of 1920 × 1080 this place is 192 × 108 pixels, from 864 to 1056 across and from 486
  // to 594 down. The numbers below follow from it.
  const place: Fields = { kind: 'rectangle', size: [0.1, 0.1], position: [0.5, 0.5] };
  // A radius of 500 can't be more than half the shorter side, 54, so the shape becomes a pill: its
  // corner at 870, 490 is empty, while the middle of its upper side and its left tip are filled.
  const round = drawn(graphicOf({ ...place, cornerRadius: 500 }));
  expect([colorAt(round, 870, 490), colorAt(round, 960, 490), colorAt(round, 866, 540)])
    .toEqual(['0 0 0 0', '255 255 255 255', '255 255 255 255']);
  const triangle = drawn(graphicOf({ ...place, kind: 'polygon', polygonSides: 2 }));
  // Two sides are drawn as three. The corners lie on a circle of 54 pixels around 540, so the tip
  // is at 486 and the base at 540 + 27 = 567.
  expect([inkOf(triangle).top, inkOf(triangle).bottom]).toEqual([486, 567]);
  const line = drawn(graphicOf({ ...place, kind: 'path', pathData: 'm0 0 100 0 100 50 0 50 z 7' }));
  // The pairs are read as points in hundredths of the box: 100 across is its right edge, 1056, and
  // 50 down its middle, 540. The lone 7 after the path is closed adds nothing.
  expect(inkOf(line)).toEqual({ left: 864, right: 1056, top: 486, bottom: 540 });
  const band = (alignment: 'inner' | 'center') => drawn(graphicOf({
    ...place, appearance: { fillEnabled: false, strokes: [{ enabled: true, width: 8, color: '#ff0000', alignment }] },
  }));
  // An inner stroke of 8 pixels starts at the edge, 864, and ends at 872, so 871 is red and 873
  // empty, as there is no fill. A centred one lies half outside and starts at 860.
  expect([inkOf(band('inner')).left, inkOf(band('center')).left]).toEqual([864, 860]);
  expect([colorAt(band('inner'), 871, 540), colorAt(band('inner'), 873, 540)]).toEqual(['255 0 0 255', '0 0 0 0']);
});

test.each([[false, ['0 0 255 255', '0 0 0 0']], [true, ['0 0 0 0', '0 0 255 255']]])(
  'a text of two tracked lines cuts what lies below it; inverted %s', (maskInvert, [letter, gap]) => {
    const mask = { maskWithText: true, maskInvert };
    // The first layer is in front of the mask and has to stay whole, the last one is behind it and
    // is cut.
    const context = drawn(graphicOf(
      { kind: 'ellipse', size: [0.02, 0.02], position: [0.1, 0.1], appearance: { fillColor: '#ff0000' } },
      { kind: 'text', text: 'II\nII', textStyle: { fontSize: 300, tracking: 5000, align: 'center', fontStyle: 'Bold' }, appearance: mask },
      { kind: 'rectangle', size: [0.5, 0.8], appearance: { fillColor: '#0000ff' } },
    ));
    // The same words without masking show where the letters stand.
    const letters = inkOf(drawn(graphicOf(
      { kind: 'text', text: 'II\nII', textStyle: { fontSize: 300, tracking: 5000, align: 'center', fontStyle: 'Bold' } })));
    // One row in the upper line and one in the lower. With the columns near both ends they touch
    // four different letters, since a mask that cut with each stroke by itself would keep just the
    // last one.
    const rows = [letters.top + 50, letters.bottom - 50];
    expect(rows.map((y) => colorAt(context, letters.left + 20, y))).toEqual([letter, letter]);
    expect(rows.map((y) => colorAt(context, letters.right - 20, y))).toEqual([letter, letter]);
    // The middle of the frame lies between the widely tracked letters, so it shows the opposite of
    // what the letters show.
    expect(colorAt(context, 960, 540)).toBe(gap);
    expect(colorAt(context, 192, 108)).toBe('255 0 0 255');
  });

test('what is half transparent shows nothing of its own outline, box or shadow through itself', () => {
  const stroke = { enabled: true, width: 40, color: '#000000', alignment: 'outer' as const };
  const parts: Partial<LayerAppearance>[] = [
    { strokes: [stroke] }, { backgroundEnabled: true, backgroundColor: '#000000', backgroundOpacity: 1 },
    { shadowEnabled: true, shadowColor: '#000000', shadowOpacity: 1, shadowDistance: 0, shadowBlur: 0 },
  ];
  const text = { kind: 'text' as const, text: '███', position: [0.5, 0.5] as [number, number], anchor: [0.5, 0.5] as [number, number], textStyle: { fontSize: 200, align: 'center' as const } };
  for (const part of parts) {
    const context = drawn(graphicOf({ ...text, opacity: 50, appearance: { fillEnabled: true, fillKind: 'solid', fillColor: '#ffffff', ...part } }));
    // White at half opacity has an alpha of 128. If the parts faded one by one, half of a black
    // one would show through the white, giving a grey of about 170 with an alpha of about 191.
    expect(colorAt(context, 960, 540)).toBe('255 255 255 128');
  }
});

test('captions stack at their edge, and one with a place of its own keeps it', () => {
  const plain = { fontSize: 40, edgeStyle: 'none', backgroundOpacity: 0 } as const;
  const bottom = { ...createCaptionStyle(), ...plain };
  const top = { ...createCaptionStyle(), ...plain, verticalAlign: 'top' } as const;
  const styles = { [bottom.id]: bottom, [top.id]: top };
  // Without a `y` the caption stands in the stack at the edge of its style.
  const caption = (styleId: string, text: string, y?: number) => ({ trackId: '', cueId: '', styleId, text, y });
  const inkWith = (...captions: ReturnType<typeof caption>[]) => {
    const context = surface(1920, 1080);
    drawCaptions(context, captions, styles, 1920, 1080);
    return inkOf(context);
  };
  const one = inkWith(caption(bottom.id, 'H'));
  const under = inkWith(caption(top.id, 'H'));
  // A font size of 40 gives lines of 50 pixels.
  const line = 50;
  // An earlier caption of blanks takes its room and leaves no ink.
  expect(inkWith(caption(bottom.id, ' \n '), caption(bottom.id, 'H')).top).toBe(one.top - 2.5 * line);
  // At the upper edge the stack grows downwards: one line and the gap make 75 pixels.
  expect(inkWith(caption(top.id, ' '), caption(top.id, 'H')).top).toBe(under.top + 1.5 * line);
  // A caption with its own place takes no room in the stack, and, as the next check shows, isn't
  // moved by it either.
  expect(inkWith(caption(bottom.id, ' ', 0.2), caption(bottom.id, 'H')).top).toBe(one.top);
  expect(inkWith(caption(bottom.id, ' '), caption(bottom.id, 'H', 0.5)).bottom).toBe(540);
});

test.each<[text: string, firstSide: 'left' | 'right', bold?: number[]]>([
  ['Why? No.', 'left'], ['למה? לא.', 'right'], ['Wow! No.', 'left', [4, 8]],
])('speakers keep the colours that a caption marks: %s', (text, firstSide, bold) => {
  const look = { ...createCaptionStyle(), fontSize: 100, edgeStyle: 'none', backgroundOpacity: 0 } as const;
  const context = surface(1920, 1080);
  const second = text.indexOf(' ');
  // The second mark starts at the space after the first sentence. Its colour can't be read, so
  // these words must come out in the style's white and not in the red before them.
  const colors = [{ from: 0, color: '#ff0000' }, { from: second, color: 'no such colour' }];
  // Marks count characters of the whole text, and the line put in front takes four with its line
  // break, hence the shift by 4. The bold range from 4 to 8 is thus the word `Wow!`.
  drawCaptions(context, [{ trackId: '', cueId: '', text: `Oh!\n${text}`, bold, colors: colors.map(({ from, color }) => ({ from: from + 4, color })) }], { [look.id]: look }, 1920, 1080);
  const { data } = context.getImageData(0, 0, 1920, 1080);
  /** Columns with letters of a colour, in the upper or the lower line. */
  const columns = (isRed: boolean, isLower: boolean) => Array.from({ length: 1920 }, (_, x) => x).filter((x) =>
    Array.from({ length: 125 }, (_, y) => 4 * ((isLower ? 880 : 755) + y) * 1920 + 4 * x).some((at) => data[at + 3] === 255 && (data[at + 1] === 0) === isRed));
  // The line before the marks must have no red at all, or the marks would have been counted from
  // the wrong place.
  expect([columns(true, false).length, columns(false, false).length > 50]).toEqual([0, true]);
  const [red, white] = [columns(true, true), columns(false, true)];
  expect(Math.min(red.length, white.length)).toBeGreaterThan(50);
  // A space lies between them.
  expect(firstSide === 'left' ? white[0]! - red.at(-1)! : red[0]! - white.at(-1)!).toBeGreaterThan(20);
});

test('words that a caption’s file marks stand slanted or bold among the others, in the order in which they are read', () => {
  const look = { ...createCaptionStyle(), fontSize: 100, edgeStyle: 'none', backgroundOpacity: 0 } as const;
  /** How much further right the line's ends stand on the letters' upper edge than on their lower one, and its width. */
  const drawnWith = (text: string, marked: { italic?: number[]; bold?: number[] }) => {
    const context = surface(1920, 1080);
    drawCaptions(context, [{ trackId: '', cueId: '', text, ...marked }], { [look.id]: look }, 1920, 1080);
    const { left, right, top, bottom } = inkOf(context);
    // Rows a little inside the ink, where the stems of the letters are fully drawn.
    const [upper, lower] = [top + 3, bottom - 4].map((y) => {
      // Keeps one alpha byte per pixel, so that an index found in the row is a column.
      const row = context.getImageData(0, y, 1920, 1).data.filter((_, i) => i % 4 === 3);
      return [row.findIndex((alpha) => alpha > 127), row.findLastIndex((alpha) => alpha > 127)] as const;
    }) as [[number, number], [number, number]];
    return { lean: [upper[0] - lower[0], upper[1] - lower[1]] as const, width: right - left };
  };
  for (const [text, italic, slanted] of [
    ['HH HH', [0, 5], [true, true]], ['HH HH', [3, 5], [false, true]], ['HH HH', [0, 2], [true, false]], ['חח חח', [3, 5], [true, false]],
  ] as const) {
    const [upright, marked] = [drawnWith(text, {}).lean, drawnWith(text, { italic: [...italic] }).lean];
    // Each end is compared with the same text unslanted, and must lean by more than 5 pixels just
    // where its word is marked. In the Hebrew row the second word is marked, and it is the left
    // end that leans.
    expect([0, 1].map((end) => marked[end]! - upright[end]! > 5), `${text} ${italic.join('–')}`).toEqual(slanted);
  }
  expect(drawnWith('HH HH', { bold: [0, 2] }).width).toBeGreaterThan(drawnWith('HH HH', {}).width);
});

test('a caption that is wider than the frame goes on below, in its safe area', () => {
  const look = { ...createCaptionStyle(), fontSize: 60, edgeStyle: 'none', backgroundOpacity: 0, safeMarginPercent: 5 } as const;
  const inkIn = (text: string, width: number, height: number, style = {}) => {
    const context = surface(width, height);
    drawCaptions(context, [{ trackId: '', cueId: '', text }], { [look.id]: { ...look, ...style } }, width, height);
    return inkOf(context);
  };
  const heightOf = (text: string, width: number, height: number) => {
    const { left, right, top, bottom } = inkIn(text, width, height);
    // The ink must keep a twentieth of the width free on both sides. Lines are 75 pixels high at
    // this size, and since ink ends at the letters and not at the line's edges, the height is
    // rounded to a count of lines.
    return [left >= 0.05 * width && right <= 0.95 * width, Math.round((bottom - top) / 75)];
  };
  const words = 'HHHH HHHH HHHH HHHH HHHH HHHH HHHH HHHH';
  expect([heightOf(words, 1920, 1080), heightOf(words, 1080, 1920)]).toEqual([[true, 1], [true, 2]]);
  // The system's fonts decide how wide these are.
  for (const text of ['日本語の字幕は空白なしで書かれます'.repeat(2), 'ภาษาไทยเขียนโดยไม่มีช่องว่างระหว่างคำ'.repeat(3)]) {
    expect(heightOf(text, 1080, 1920)).toEqual([true, expect.toSatisfy((lines: number) => lines > 1)]);
  }
  const { left, right } = inkIn('H '.repeat(60), 1080, 1920, { safeMarginPercent: 0 });
  // Blanks on which a line is broken must not count when it is centred, or the ink would stand
  // left of the middle.
  expect(Math.abs(left - (1080 - right)), 'in the middle, also without a margin').toBeLessThan(4);
});

test('Japanese captions are broken where readers expect it: not within a foreign name, nor before a small sign or a mark', () => {
  const text = 'お客様一人ひとりの暮らしに寄り添い、約三ヶ月の朝をもっと豊かにするために、私たちは豆の一粒一粒からこだわりました。新しいクヴァルナ・ワンをぜひお試しください。';
  const context = surface(1080, 1920);
  const lines = new Set<string>();
  // Collects the lines instead of painting them. The set keeps a line once, however often it is
  // painted for its looks, and in the order of first use.
  context.fillText = (line) => { lines.add(line); };
  const look = createCaptionStyle();
  drawCaptions(context, [{ trackId: '', cueId: '', text }], { [look.id]: look }, 1080, 1920);
  // Joined again the lines give the text, so no character is lost or repeated at a break.
  expect([...lines].join('')).toBe(text);
  // Small kana, the long vowel sign, commas, full stops and the repeat sign must not begin a line.
  expect([...lines].filter((line) => /^[ぁぃぅぇぉっゃゅょァィゥェォッャュョヵヶー、。々]/u.test(line))).toEqual([]);
  expect([lines.size > 2, [...lines].some((line) => line.includes('クヴァルナ・ワン'))]).toEqual([true, true]);
});

test.each([
  [{ align: 'left', x: 0, y: 0 }, 1080], [{ align: 'right', x: 1, y: 1 }, 1080], [{ x: 0.8, y: 0.5 }, 1080], [{ align: 'left', x: 0.7 }, 1920],
] as const)('a caption that a file puts at %o is seen whole', (place, width) => {
  // Turns 1080 into 1920 and the other way round, so the frame is upright or lying.
  const height = 3000 - width;
  const look = { ...createCaptionStyle(), edgeStyle: 'none', backgroundOpacity: 1 } as const;
  const boxOf = (where: object) => {
    const context = surface(width, height);
    drawCaptions(context, [{ trackId: '', cueId: '', text: 'They said that nobody would ever see it\nTwice', ...where }], { [look.id]: look }, width, height);
    const { left, right, top, bottom } = inkOf(context);
    return [right - left, bottom - top];
  };
  const [[across = 0, down = 0], usual] = [boxOf(place), boxOf({})];
  // The opaque background makes the box itself the ink. A box cut off by the frame would be
  // smaller than the one at the usual place, and one broken into more lines would be higher.
  expect([Math.abs(across - usual[0]!) <= 2, Math.abs(down - usual[1]!) <= 2]).toEqual([true, true]);
});

test('the boxes of a caption’s lines leave no seam between them, whatever the size', () => {
  const look = { ...createCaptionStyle(), backgroundOpacity: 1 };
  // The last two sizes give lines that don't end on whole pixels, where neighbouring boxes could
  // each leave a half-covered row.
  for (const [width, height] of [[1920, 1080], [560, 315], [1280, 718]] as const) {
    const context = surface(width, height);
    drawCaptions(context, [{ trackId: '', cueId: '', text: 'One\nOne\nOne\nOne' }], { [look.id]: look }, width, height);
    const { left, top, bottom } = inkOf(context);
    // Equal lines have equal boxes, so one column just inside their left edge passes through all
    // four, clear of the letters and of a soft edge.
    const { data } = context.getImageData(left + 2, top, 1, bottom - top);
    expect(data.filter((alpha, at) => at % 4 === 3 && alpha < 255)).toHaveLength(0);
  }
});

test('safe margins lie a twentieth and a tenth inside the frame', () => {
  const context = surface(400, 200);
  drawGuides(context, { width: 400, height: 200, safeMargins: true, guides: [{ orientation: 'vertical', position: 0.75 }] });
  // Rows enough for a dash and its gap.
  const { data } = context.getImageData(0, 110, 400, 8);
  const lines = Array.from({ length: 400 * 8 }, (_, i) => i).filter((i) => data[i * 4 + 3]! > 0).map((i) => i % 400);
  // At a width of 400 the margins are at 20 and 380, and at 40 and 360, the centre line is at 200
  // and the guide at 0.75 × 400 = 300. A line one pixel wide on a whole number covers half of two
  // columns, so one pixel either way counts.
  expect([20, 40, 200, 300, 360, 380].map((x) => lines.some((at) => Math.abs(at - x) <= 1))).toEqual(Array(6).fill(true));
});

/** The rows that aren't wholly transparent, of a canvas or its context. */
function inkRows(context: Context): [number, number] {
  const { width, height } = context.canvas;
  // Read as one number, a pixel is 0 only if it is wholly empty, so unlike `inkOf` this notices
  // the faintest end of a blur. The last row is exclusive, and an empty canvas gives 0 and 0.
  const pixels = new Uint32Array(context.getImageData(0, 0, width, height).data.buffer);
  const [first, last] = [pixels.findIndex(Boolean), pixels.findLastIndex(Boolean)];
  return first < 0 ? [0, 0] : [Math.floor(first / width), Math.floor(last / width) + 1];
}

test('titles and captions stay on the rows that they are said to take, however they look', () => {
  const [width, height] = [640, 360];
  const shadow = { shadowEnabled: true, shadowDistance: 30, shadowAngle: 90, shadowSize: 12, shadowBlur: 40 };
  const strokes = [{ enabled: true, width: 14, color: '#00ff00', alignment: 'center' as const }];
  const background = { backgroundEnabled: true, backgroundSize: 60, backgroundOpacity: 1 };
  const text: Fields = { kind: 'text', text: 'Åjgfý\nไทยที่สุด', textStyle: { fontSize: 70, align: 'center' } };
  const box: Fields = { kind: 'rectangle', size: [0.2, 0.1] };
  // Texts and boxes are tried with five looks at three angles each, followed by shapes whose ink
  // goes far beyond their box, and a title without layers.
  const graphics = [
    ...graphicTemplates.map((template) => graphicFromTemplate(template, width, height)),
    ...[{}, shadow, { strokes }, background, { ...shadow, strokes, ...background }].flatMap((appearance) =>
      [text, box].flatMap((fields) => [0, 35, 90].map((rotation) => graphicOf({ ...fields, rotation, appearance })))),
    graphicOf({ ...text, textStyle: { fontSize: 70, orientation: 'vertical', baselineShift: 50 } }, { ...text, scale: [250, 250] }),
    graphicOf({ kind: 'polygon', polygonSides: 3, size: [0.06, 0.5], appearance: { strokes: [{ ...strokes[0]!, width: 40 }] } }),
    graphicOf({ kind: 'path', pathData: 'm-200 -300 400 0 100 500 z', size: [0.1, 0.1] }),
    graphicOf(),
  ];
  const outside = graphics.filter((graphic) => {
    const { rows, image } = new TitlePictures().pictureOf(graphic, 40, 100, width, height);
    const [top, bottom] = inkRows((image as OffscreenCanvas).getContext('2d')!);
    // Ink must lie within the claimed rows, as whatever is outside them may be taken for empty. A
    // picture without ink passes.
    return bottom > top && (top < rows![0] || bottom > rows![1]);
  });
  expect(outside.map(({ layers }) => layers)).toEqual([]);
  const looks = (['none', 'drop-shadow', 'raised', 'depressed', 'uniform'] as const).flatMap((edgeStyle) =>
    (['top', 'middle', 'bottom'] as const).map((verticalAlign) => ({ ...createCaptionStyle(), edgeStyle, verticalAlign, edgeWidth: 12, backgroundOpacity: 0 })));
  for (const style of looks) {
    const context = surface(width, height);
    const [top, bottom] = drawCaptions(context, ['Åjgfý\nไทยที่สุด', 'g'].map((line) => ({ trackId: '', cueId: '', styleId: style.id, text: line })), { [style.id]: style }, width, height);
    const ink = inkRows(context);
    // The last condition keeps the claim useful: naming the whole frame would satisfy the others.
    expect([style.edgeStyle, ink[0] >= top, ink[1] <= bottom, bottom - top < height]).toEqual([style.edgeStyle, true, true, true]);
  }
});

test('a title\'s picture is kept while nothing in it changes, and drawn anew when something does', () => {
  const still = graphicOf({ kind: 'rectangle' });
  const keyframes = { opacity: [{ time: 0, value: 0, interpolation: 'linear' as const }, { time: 10, value: 100, interpolation: 'linear' as const }] };
  const fading = graphicOf({ kind: 'rectangle', keyframes });
  const pictures = new TitlePictures();
  const frameAt = (graphic: Graphic, frame: number) => pictures.pictureOf(graphic, frame, 100, 640, 360);
  // Asks for the still title before the fading one, so its picture also has to outlast two others.
  const first = frameAt(still, 0);
  const [early, late] = [frameAt(fading, 2), frameAt(fading, 8)];
  // The still title gets the very same object at another frame. The fading one gets two pictures
  // on two canvases, since both belong to the same round and drawing the later must not wipe the
  // earlier.
  expect([frameAt(still, 50) === first, early === late, early.image === late.image]).toEqual([true, false, false]);
  pictures.beginFrame();
  // After a new round has begun, frame 8 is asked for again and keeps its picture. The canvas of
  // frame 2 hasn't been asked for and is taken for frame 20.
  expect([frameAt(fading, 8) === late, frameAt(fading, 20).image === early.image]).toEqual([true, true]);
  // A copy with equal content gets a picture of its own: titles are told apart by object, not by
  // what they hold.
  expect(pictures.pictureOf({ ...still }, 0, 100, 640, 360)).not.toBe(first);
});

test('a square stays one where pixels are seen twice as wide as high', () => {
  const frame = new OffscreenCanvas(100, 100);
  drawSquare(frame, 100, 100, 2, (context, width, height) => {
    // The callback draws on a surface twice as wide, 200 × 100, which is then squeezed into the
    // frame's 100 pixels.
    expect([width, height]).toEqual([200, 100]);
    context.fillRect(0, 0, 50, 50);
  });
  const { data } = frame.getContext('2d')!.getImageData(0, 0, 100, 100);
  const isDrawn = (x: number, y: number) => data[(y * 100 + x) * 4 + 3]! > 128;
  // The square of 50 ends up 25 wide and 50 high, so 23, 48 is inside, 27 across is past its side
  // and 52 down is below it.
  expect([isDrawn(23, 48), isDrawn(27, 10), isDrawn(10, 52)]).toEqual([true, false, false]);
});
