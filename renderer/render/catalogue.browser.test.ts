/*
 * Draws small pictures directly through the shaders of the effects and transitions in the
 * catalogue, without a compositor. A definition and its params become a shader spec, a shared
 * stage draws it, and the result comes back as floats, four to a pixel. These are compared with
 * colours worked out beforehand, with pictures that FFmpeg made, or with the same grade computed
 * outside the shader. The photo and its references are loaded before the first test, so they can
 * be used inside tests but not in the tables that are built while the module loads.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { effectDefinitionFor, VIDEO_EFFECTS } from '../../src/core/catalogue/effectRegistry';
import { evaluate } from '../../src/core/catalogue/gradeColor';
import { nodeDefaults } from '../../src/core/catalogue/gradeParams';
import { addParallel, addSerial, defaultGraph } from '../../src/core/catalogue/nodeGraph';
import { getTransition, VIDEO_TRANSITIONS } from '../../src/core/catalogue/transitionRegistry';
import type { StoredParam } from '../../src/core/model/animation';
import { createClip } from '../../src/core/model/clip';
import type { Transition } from '../../src/core/model/transitions';
import { setGreenScreen } from '../model/simple/greenScreen';
import { buildEffectShader, buildTransitionShader } from './shaders/build';
import ffmpegPictures from './testing/ffmpeg.png';
import type { Drawing, Picture } from './testing/shaderStage';
import { ShaderStage } from './testing/shaderStage';

type Params = Record<string, StoredParam>;

const stage = new ShaderStage();
/** A landscape, and what FFmpeg makes of it. */
let photo: Picture;
/**
 * Filled together with the photo in beforeAll.
 */
let references: Record<'mirrored' | 'inverted' | 'blurred' | 'view', Picture>;

/*
 * The file's five pictures are 128 × 64, one under the other: the landscape, hflip, negate, gblur=sigma=4:steps=6 and
 * v360=e:flat:v_fov=70:h_fov=108.93:yaw=40:pitch=25:rorder=pyr:interp=linear.
 */
beforeAll(async () => {
  const image = await createImageBitmap(await (await fetch(ffmpegPictures)).blob());
  const context = new OffscreenCanvas(image.width, image.height).getContext('2d');
  context?.drawImage(image, 0, 0);
  // Picture 3, for example, starts at row 192. The bytes are divided by 255, since the shaders'
  // results are compared as floats where 1 is full.
  const cut = (index: number): Picture => {
    const bytes = context?.getImageData(0, 64 * index, 128, 64).data ?? [];
    return { width: 128, height: 64, data: Float32Array.from(bytes, (byte) => byte / 255) };
  };
  photo = cut(0);
  // The indices follow the order in which the pictures lie in the file.
  references = { mirrored: cut(1), inverted: cut(2), blurred: cut(3), view: cut(4) };
});
afterAll(() => stage.release());

/**
 * The function is asked at the centres of the pixels: in a picture 4 wide, u is 0.125, 0.375,
 * 0.625 and 0.875. It has to return four numbers.
 */
function paint(width: number, height: number, color: (u: number, v: number) => number[]): Picture {
  const data = new Float32Array(width * height * 4);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) data.set(color((x + 0.5) / width, (y + 0.5) / height), (y * width + x) * 4);
  }
  return { width, height, data };
}

/**
 * Takes the pixel that contains the place, without interpolation; 0.5, 0.5 in a 4 × 4 picture is
 * column 2, row 2. Both u and v must stay below 1, or the index leaves the row or the picture.
 */
const at = ({ width, height, data }: Picture, u: number, v: number): number[] => {
  const index = (Math.floor(v * height) * width + Math.floor(u * width)) * 4;
  return [...data.subarray(index, index + 4)];
};

function apply(effectId: string, params: Params, picture: Picture, drawing?: Drawing): Picture {
  const definition = effectDefinitionFor({ effectId, params });
  const spec = definition && buildEffectShader(definition, { params }, 0);
  // Without a definition or a spec nothing could be compared, so a wrong id or an effect that has
  // nothing to do fails loudly.
  if (!spec) throw new Error(`${effectId} draws nothing`);
  return stage.draw(spec, picture, drawing);
}

/**
 * The edge holds fields of the transition that are not params, such as its border. Progress runs
 * from 0, the outgoing picture, to 1, the incoming one.
 */
function join(id: string, progress: number, from: Picture, to: Picture, params: Params = {}, edge: Partial<Transition> = {}): Picture {
  const definition = getTransition(id);
  const spec = definition && buildTransitionShader(definition, { params, ...edge }, progress, 0);
  if (!spec) throw new Error(`${id} draws nothing`);
  return stage.draw(spec, from, { second: to });
}

/**
 * Two digits mean a difference below 0.005. The loop runs over the expected channels, so a list of
 * three leaves alpha out.
 */
const expectColor = (drawn: readonly number[], expected: readonly number[]) =>
  expected.forEach((value, channel) => expect(drawn[channel]).toBeCloseTo(value, 2));

/** Mean difference in steps of eight bits, leaving out a share of the picture at each edge. */
function difference(a: Picture, b: Picture, margin = 0): number {
  let sum = 0;
  let count = 0;
  a.data.forEach((value, index) => {
    const x = (index / 4 % a.width) / a.width;
    const y = index / 4 / a.width / a.height;
    // With a margin of 0.2 only the middle 60 % in each direction counts. With 0 nothing is left
    // out.
    if (Math.min(x, y, 1 - x, 1 - y) < margin) return;
    sum += Math.abs(value - (b.data[index] ?? 0));
    count += 1;
  });
  // The count is of channels, alpha included, and not of pixels.
  return sum / count * 255;
}

/** Their purpose shows without a setting. */
const SEEN_AT_ONCE = `
  tint black-and-white color-pass extract cineon-converter solarize threshold posterize
  unsharp-mask median dust-and-scratches
  horizontal-flip vertical-flip mirror wave-warp turbulent-displace bevel-edges replicate mosaic
  checkerboard gradient lens-flare lightning circle grid
  find-edges emboss color-emboss roughen-edges brush-strokes
  vr-glow vr-chromatic-aberrations vr-color-gradients vr-digital-glitch vr-fractal-noise vr-plane-to-sphere vr-denoise
  vr-projection bokeh-blur compound-blur focus-blur reduce-interlace-flicker invert-video four-color-gradient
`.trim().split(/\s+/);

test('every effect compiles, and a new one leaves the picture as it is unless it is made to be seen at once', () => {
  // The list comes out in the order of the catalogue and is compared in that order. It fails when
  // an effect changes the photo unexpectedly, and also when a listed one no longer does.
  const changed = VIDEO_EFFECTS.filter((effect) => {
    const spec = buildEffectShader(effect, undefined, 0);
    // Written with "not below" so that NaN counts as a change.
    return spec && !(difference(stage.draw(spec, photo, { time: 0.5 }), photo) < 0.5);
  });
  expect(changed.map((effect) => effect.id)).toEqual(SEEN_AT_ONCE);
});

test('every transition begins with the outgoing picture and ends with the incoming one', () => {
  // The inverted photo differs from the photo clearly enough that neither can pass for the other.
  const other = apply('invert-video', {}, photo);
  // Names the transitions whose drawing at that progress isn't the given picture.
  const differs = (progress: number, picture: Picture) => VIDEO_TRANSITIONS.map(({ id }) => id)
    .filter((id) => !(difference(join(id, progress, photo, other), picture) < 0.5));
  expect(differs(0, photo)).toEqual(['vr-gradient-wipe']);
  // The cross never reaches the corners, and the odd rows of the checker wipe end half a cell behind.
  expect(differs(1, other)).toEqual(['iris-cross', 'checker-wipe']);
});

test.each<[string, Params, number[]]>([
  ['clock-wipe', {}, [0.5, 1.5, 2.5, 3.5]],
  ['radial-wipe', {}, [0.5, 1.5, 2.5, 3.5]],
  ['radial-wipe', { wipe: 'counterclockwise' }, [8.5, 9.5, 10.5, 11.5]],
  ['radial-wipe', { startAngle: 90 }, [3.5, 4.5, 5.5, 6.5]],
  ['radial-wipe', { wipe: 'both' }, [0.5, 1.5, 10.5, 11.5]],
])('after 30 %% of its way, %s %o has passed these hours of a clock: %j', (id, params, expected) => {
  // From black to white, so a bright pixel is one that the wipe has passed.
  const [black, white] = [0, 1].map((value) => paint(64, 64, () => [value, value, value, 1])) as [Picture, Picture];
  const joined = join(id, 0.3, black, white, params);
  // Samples the middle of each hour, away from the full hours. 30 % of twelve hours is 3.6, so a
  // clockwise wipe from the top has passed 0.5 to 3.5; one that goes both ways has covered 1.8
  // hours on either side.
  const passed = Array.from({ length: 12 }, (_, hour) => hour + 0.5).filter((hour) => {
    // Six hours are half a turn. Sine to the right and cosine upwards make the angle run clockwise
    // from twelve.
    const angle = hour / 6 * Math.PI;
    return at(joined, 0.5 + 0.4 * Math.sin(angle), 0.5 - 0.4 * Math.cos(angle))[0]! > 0.5;
  });
  expect(passed).toEqual(expected);
});

test('no setting at its bound yields a pixel that is no number', () => {
  // The left half is transparent but still has colours, which brings out divisions by an alpha of
  // 0.
  const transparent = paint(24, 16, (u, v) => [u, v, (u + v) % 0.3, u < 0.5 ? 0 : 1]);
  const broken = VIDEO_EFFECTS.filter((effect) => (['min', 'max'] as const).some((bound) => {
    // Sets all params of an effect to the same bound at once. One that has no such bound keeps its
    // default.
    const params = Object.fromEntries(effect.params.map((param) => [param.id, param[bound] ?? param.default]));
    const spec = buildEffectShader(effect, { params }, 0);
    // Also catches infinities.
    return spec && stage.draw(spec, transparent).data.some((value) => !Number.isFinite(value));
  }));
  expect(broken.map((effect) => effect.id)).toEqual([]);
});

/** The colour grade with one of its sections on. */
const only = (section: string, params: Params): Params => ({
  basicEnabled: false, curvesEnabled: false, creativeEnabled: false, wheelsEnabled: false, hslEnabled: false,
  [section]: true,
  ...params,
});
const WHITE = [1, 1, 1, 1];
const GREY = [0.5, 0.5, 0.5, 1];

test.each<[string, Params, number[], number[]]>([
  ['levels', { inBlack: 128, inWhite: 128 }, [0.6, 0.4, 0.6, 1], [1, 0, 1, 1]],
  ['color-balance-rgb', { green: 0, preserveLuminosity: true }, [0, 1, 0, 1], [0, 0, 0, 1]],
  ['cineon-converter', { highlightRolloff: 0 }, [685 / 1023, 95 / 1023, 685 / 1023, 1], [1, 0, 1, 1]],
  ['video-limiter', {}, [1, 0, 0, 1], [1, 0.575, 0.575, 1]],
  ['threshold', { level: 128 }, [128 / 255, 128 / 255, 128 / 255, 1], WHITE],
  ['posterize', { levels: 2 }, [1, 0.5, 0.4, 1], [2, 1, 0, 1]],
  ['extract', {}, WHITE, WHITE],
  ['extract', { whiteInput: 204, softness: 20 }, [0.7, 0.7, 0.7, 1], GREY],
  ['asc-cdl', { offsetR: -1, powerR: 0.5, slopeG: 2 }, [0.5, 0.25, 0.5, 1], [0, 0.5, 0.5, 1]],
  ['noise-alpha', { overflow: 'wrap' }, GREY, GREY],
  ['strobe-light', {}, GREY, WHITE],
  ['ultra-key', {}, WHITE, WHITE],
  ['ultra-key', {}, [0, 1, 0, 1], [0.179, 0.929, 0.179, 0]],
  ['ultra-key', { keyColor: '#00b140', tolerance: 100, chokeMatte: 100 }, GREY, GREY],
  ['ultra-key', { keyColor: '#00b140', tolerance: 50, pedestal: 30 }, [0.07, 0.59, 0.29, 1], [0.147, 0.564, 0.323, 0]],
  ['ultra-key', { keyColor: '#00b140', tolerance: 50, pedestal: 30, spillSaturation: 0 }, [0, 1, 0, 1], [0, 1, 0, 0.007]],
  ['ultra-key', { keyColor: '#0047ff', tolerance: 50, pedestal: 30, spillSaturation: 0 }, [0, 0, 1, 1], [0, 0, 1, 0.115]],
  ['ultra-key', { keyColor: '#00b140', tolerance: 50, pedestal: 30, spillSaturation: 0 }, [1, 1, 0, 1], [1, 1, 0, 1]],
  ['luma-key', {}, [0, 0, 0, 1], [0, 0, 0, 0]],
  ['circle', { blendMode: 'over', opacity: 50, radius: 4000 }, [0, 0, 0, 0], [1, 1, 1, 0.5]],
  ['ruzudod', only('basicEnabled', { temperature: 100 }), GREY, [0.675, 0.5, 0.325, 1]],
  ['ruzudod', only('basicEnabled', { hdrEnabled: true, hdrWhite: 406, whites: 100 }), WHITE, [0.75, 0.75, 0.75, 1]],
  ['ruzudod', only('creativeEnabled', { fadedFilm: 100, creativeSharpen: 100 }), WHITE, [0.94, 0.94, 0.94, 1]],
  ['ruzudod', only('hslEnabled', { maskView: 'white-black', keySatSoftLow: 0, keyLumaSoftHigh: 0 }), WHITE, WHITE],
])('%s %o turns %o into %o', (id, params, color, expected) => {
  // The input has one colour throughout, so effects that read neighbours see the same colour too.
  // Results aren't limited to 1: posterize turns 1 into 2. In the row for asc-cdl red is 0.5 - 1,
  // which must become 0 before the power is taken, and green is 0.25 * 2 = 0.5. In the row for
  // levels black and white input are equal, so there is no range to divide by, and values go to 0
  // or 1.
  expectColor(at(apply(id, params, paint(4, 4, () => color)), 0.5, 0.5), expected);
});

test.each<[string, number[], green: number]>([
  ['hair', [0.29, 0.18, 0.11], 0.08], ['a white shirt', [0.94, 0.94, 0.94], 0.04], ['skin', [0.89, 0.69, 0.54], 0.09],
])('of a green screen the simple editor leaves little green at the edge of %s, whose colour stays', (_, color, green) => {
  const clip = createClip({ kind: 'video', start: 0, duration: 30 });
  // Puts the key on the clip with the simple editor's own settings, which are then read from the
  // clip's first effect.
  setGreenScreen(clip, { on: true });
  const shown = (...rgb: number[]) => at(apply('ultra-key', clip.effects[0]!.params, paint(4, 4, () => [...rgb, 1])), 0.5, 0.5);
  expectColor(shown(...color), [...color, 1]);
  // An edge pixel is taken as half subject and half screen. For hair that gives a green of (0.18 +
  // 0.69) / 2 = 0.435 before the key.
  const [r = 0, g = 0, b = 0, alpha = 0] = shown(...color.map((value, i) => (value + [0.09, 0.69, 0.29][i]!) / 2));
  // The surplus of green over the stronger of the other two, weighted by alpha, is what would
  // still be seen over another picture.
  expect((g - Math.max(r, b)) * alpha).toBeLessThan(green);
});

test('pictures move, turn and recede as their settings say', () => {
  // Red tells how far right a place was and green how far down, so a colour shows where a pixel
  // came from.
  const ramp = paint(160, 90, (u, v) => [u, v, 0, 1]);
  const shown = (id: string, params: Params, u: number, v: number) => at(apply(id, params, ramp), u, v);
  // The share of the middle row that is more opaque than not.
  const seenWidth = (id: string, params: Params) => {
    const { data, width, height } = apply(id, params, ramp);
    const row = data.subarray(Math.floor(height / 2) * width * 4, (Math.floor(height / 2) + 1) * width * 4);
    // The row holds four values to a pixel, and index % 4 === 3 picks the alphas.
    return row.filter((value, index) => index % 4 === 3 && value > 0.5).length / width;
  };
  // Turned clockwise, the right shows what was above, a quarter of the height away.
  expect(shown('motion', { rotation: 90 }, 0.5 + 0.25 * 9 / 16, 0.5)[1]).toBeCloseTo(0.25, 1);
  expect(seenWidth('basic-3d', { swivel: 60 })).toBeLessThan(0.7);
  // Moved away by this distance, the picture should look half as wide.
  expect(seenWidth('basic-3d', { distanceToImage: 1000 })).toBeCloseTo(0.5, 1);
  expect(seenWidth('camera-view', { longitude: 60 })).toBeLessThan(0.7);
  expect(seenWidth('camera-view', { distance: 200 })).toBeCloseTo(0.5, 1);
  // Twice as large about the middle: what is seen at 0.9 was at 0.5 + 0.4 / 2 = 0.7.
  expect(shown('camera-view', { focalLength: 70 }, 0.9, 0.5)[0]).toBeCloseTo(0.7, 1);
  // Turned by half the sphere, the picture lies across the seam where the frame's left and right
  // edges meet, so it must be opaque at both.
  expect(shown('vr-plane-to-sphere', { rotationLon: 180, featherEdges: 0 }, 0.01, 0.5)[3]).toBe(1);
  expect(shown('vr-plane-to-sphere', { rotationLon: 180, featherEdges: 0 }, 0.99, 0.5)[3]).toBe(1);
  // Turbulence shakes places without moving the whole.
  const shaken = apply('turbulent-displace', { amount: 20, size: 8, complexity: 3 }, ramp).data;
  // Shifts to one side and the other should cancel. A mean that isn't near 0 would say that the
  // whole picture had moved.
  const drift = shaken.reduce((sum, value, index) => sum + value - (ramp.data[index] ?? 0), 0) / (160 * 90);
  expect(Math.abs(drift)).toBeLessThan(0.01);
});

test('a picture that fades into nothing keeps its colour', () => {
  // Transparent and black. If its colour took part in a mix, the result would be darker.
  const nothing = paint(4, 4, () => [0, 0, 0, 0]);
  const red = paint(4, 4, () => [0.8, 0.2, 0.2, 1]);
  // Mixed without regard to alpha, red would fall to 0.4. Only the alpha may halve.
  expectColor(at(join('cross-dissolve', 0.5, red, nothing), 0.5, 0.5), [0.8, 0.2, 0.2, 0.5]);
  // Nor is the soft edge of a wipe darker, or that of its border.
  for (const borderWidth of [0, 12]) {
    // The border's #cc3333 is 0.8, 0.2, 0.2, the colour of the incoming picture, so whatever is
    // visible must have that one colour.
    const { data } = join('wipe', 0.5, paint(64, 4, () => [0, 0, 0, 0]), paint(64, 4, () => [0.8, 0.2, 0.2, 1]), {}, { antiAliasQuality: 'high', borderWidth, borderColor: '#cc3333' });
    // Pixels with hardly any alpha are skipped, as their colour isn't seen.
    for (let x = 0; x < 64; x++) if (data[x * 4 + 3]! > 0.02) expectColor([...data.subarray(x * 4, x * 4 + 3)], [0.8, 0.2, 0.2]);
  }
  const title = paint(32, 32, (u) => (u < 0.5 ? [1, 1, 1, 1] : [0, 0, 0, 0]));
  // Just right of the title's edge at 0.5, where the blur reaches into the transparent half. It
  // must be white with less alpha, not grey.
  expect(at(apply('gaussian-blur', { blurriness: 9 }, title), 0.55, 0.5)[0]).toBeCloseTo(1, 2);
});

test('nothing is drawn beside a pinned picture, nor beyond the ends of a bolt', () => {
  const pinned = { upperLeft: [0.1, 0.15], upperRight: [0.8, 0.6] };
  // The line of the pinned upper edge, prolonged to the right side of the frame: 0.15 + 0.45 * 0.9
  // / 0.7 is about 0.73, less 0.02 to spare. Above that height nothing may be drawn.
  const beside = (v: number) => v < 0.15 + 0.45 * (1 - 0.1) / 0.7 - 0.02;
  const { data, width } = apply('corner-pin', pinned, paint(100, 100, () => WHITE));
  // Column 95 is to the right of the pinned upper right corner at 0.8. The index in the filter is
  // the row.
  const seen = Array.from({ length: 100 }, (_, y) => data[(y * width + 95) * 4 + 3]!).filter((alpha, y) => alpha > 0 && beside(y / 100));
  expect(seen).toEqual([]);
  // Without amplitude and glow the bolt is a straight line from 0.3 to 0.7, so it's known where
  // blue must and mustn't be seen.
  const bolt = apply('lightning', { startPoint: [0.3, 0.5], endPoint: [0.7, 0.5], amplitude: 0, glow: 0 }, paint(100, 100, () => [0, 0, 0, 1]));
  expect([0.1, 0.32, 0.5, 0.68, 0.9].map((u) => at(bolt, u, 0.5)[2]! > 0.2)).toEqual([false, true, true, true, false]);
});

test('grain in a reduced preview is that of the film, seen from farther away', () => {
  const grey = (side: number) => paint(side, side, () => GREY);
  // The standard deviation of red around the grey that went in.
  const spread = ({ data }: Picture) => {
    const reds = data.filter((_, index) => index % 4 === 0);
    return Math.sqrt(reds.reduce((sum, red) => sum + (red - 0.5) ** 2, 0) / reds.length);
  };
  for (const [id, params] of [['noise', { amount: 60 }], ['noise-hls', { lightness: 60 }]] as [string, Params][]) {
    const film = apply(id, params, grey(64));
    const preview = apply(id, params, grey(32), { scale: 0.5 });
    // A pixel of the preview stands for four of the film. The mean of four independent values
    // spreads half as much.
    expect(spread(preview) / spread(film)).toBeCloseTo(0.5, 1);
    // The film's pixels from (30, 20) to (31, 21) are those that the preview's pixel (15, 10)
    // covers.
    const four = [[0, 0], [1, 0], [0, 1], [1, 1]].map(([x = 0, y = 0]) => film.data[((20 + y) * 64 + 30 + x) * 4]!);
    expect(preview.data[(10 * 32 + 15) * 4]).toBeCloseTo(four.reduce((sum, red) => sum + red / 4, 0), 2);
  }
});

test('neighbours that are transparent have no colour', () => {
  // A disc of one colour surrounded by transparent black. A filter that averages neighbours
  // without weighing them by alpha would darken its rim.
  const title = paint(32, 32, (u, v) => (Math.hypot(u - 0.5, v - 0.5) < 0.3 ? [0.6, 0.4, 0.2, 1] : [0, 0, 0, 0]));
  const cases: [string, Params][] = [
    ['sharpen', { amount: 200 }], ['unsharp-mask', { radius: 6, amount: 200 }], ['median', { radius: 3 }],
    ['dust-and-scratches', { radius: 4, threshold: 0 }], ['ruzudod', { creativeSharpen: 100 }],
  ];
  for (const [id, params] of cases) {
    const { data } = apply(id, params, title);
    // Each visible pixel must have the disc's colour; alpha itself may change.
    for (let i = 0; i < data.length; i += 4) if (data[i + 3]! > 0.05) expectColor([...data.subarray(i, i + 3)], [0.6, 0.4, 0.2]);
  }
});

test('a fast pan smears a line and doesn’t repeat it', () => {
  const line = paint(128, 64, (u) => (Math.floor(u * 128) === 96 ? WHITE : [0, 0, 0, 1]));
  const { data } = join('whip', 0.5, line, line, { blur: 4 });
  // Half way the line is at 32, drawn over 32 pixels.
  const columns = Array.from({ length: 20 }, (_, x) => Array.from({ length: 64 }, (_row, y) => data[(y * 128 + 22 + x) * 4]!).reduce((a, b) => a + b) / 64);
  // The columns from 22 to 41 lie well inside the smear. Separate copies of the line would leave
  // dark columns between them, and the darkest one decides.
  expect(Math.min(...columns)).toBeGreaterThan(0.01);
});

test('a reduced preview looks like the full picture', () => {
  // Halves a picture by averaging blocks of four. The centre of a small pixel is the corner where
  // four large ones meet, and half a large pixel in each direction reaches the centre of each.
  const half = (full: Picture) => paint(full.width / 2, full.height / 2, (u, v) => {
    const [x, y] = [0.5 / full.width, 0.5 / full.height];
    const corners = [at(full, u - x, v - y), at(full, u + x, v - y), at(full, u - x, v + y), at(full, u + x, v + y)];
    return [0, 1, 2, 3].map((k) => corners.reduce((sum, corner) => sum + (corner[k] ?? 0) / 4, 0));
  });
  const cases: [string, Params][] = [
    ['gaussian-blur', { blurriness: 12 }], ['directional-blur', { length: 20 }], ['vr-blur', { blurriness: 12 }],
    ['bokeh-blur', {}], ['wave-warp', {}], ['spherize', { radius: 50 }], ['edge-feather', { amount: 20 }],
    ['checkerboard', { width: 16, height: 16 }], ['grid', { border: 4, width: 32, height: 32 }],
    ['circle', { radius: 20 }], ['lightning', { width: 12 }], ['roughen-edges', {}], ['brush-strokes', {}],
  ];
  for (const [id, params] of cases) {
    // The settings stay those of the full picture, and the scale tells the shader that the picture
    // is half as large. Without it a blur would reach twice as far in proportion.
    const reduced = apply(id, params, half(photo), { scale: 0.5 });
    // The id is part of the comparison only so that a failure names its effect.
    expect([id, difference(half(apply(id, params, photo)), reduced) < 3]).toEqual([id, true]);
  }
});

test('FFmpeg draws the same', () => {
  expect(difference(apply('horizontal-flip', {}, photo), references.mirrored)).toBeLessThan(0.1);
  expect(difference(apply('invert-video', {}, photo), references.inverted)).toBeLessThan(0.1);
  // The outer fifth is left out, so the treatment of the edges isn't compared.
  expect(difference(apply('gaussian-blur', { blurriness: 12 }, photo), references.blurred, 0.2)).toBeLessThan(1);
  // Field of view, pan and tilt are the v_fov, yaw and pitch of the FFmpeg command. Its h_fov
  // follows from the picture's 2:1 shape: twice the arc tangent of 2 * tan(35°) is about 108.9°.
  const view = apply('vr-projection', { fieldOfView: 70, pan: 40, tilt: 25 }, photo);
  expect(difference(view, references.view)).toBeLessThan(1.5);
});

test('colour nodes grade alike in the shader and outside it', () => {
  // Each call returns a new graph and leaves its input to be extended by the next: a node in
  // series, one in parallel, then one added as a layer.
  const { graph: two } = addSerial(defaultGraph());
  const { graph: four } = addParallel(two);
  const { graph } = addParallel(four, 'layer');
  // The defaults of the grading nodes are spread first so that the settings after them win. A key
  // starts with the id of the node it belongs to.
  const params: Params = {
    graph: JSON.stringify(graph),
    ...Object.assign({}, ...graph.nodes.filter((node) => node.kind === 'grade').map((node) => nodeDefaults(node.id))),
    n1_exposure: 0.4, n1_gammaR: 1.3, n1_liftB: 0.1, n1_contrast: 20,
    n2_temperature: 40, n2_qOn: 1, n2_qHue: 210, n2_qWidth: 80, n2_qSatMin: 10, n2_qLumMax: 70,
    n3_saturation: 160, n3_wShape: 1, n3_wAngle: 30, n3_wSoft: 60, n3_tint: -30,
    n5_gainG: 0.5, n5_wShape: 2, n5_wInvert: 1, n5_mix: 60,
  };
  const graded = apply('node-grade', params, photo);
  for (const [u, v] of [[0.1, 0.1], [0.5, 0.3], [0.45, 0.5], [0.7, 0.6], [0.9, 0.9]] as const) {
    // The shader sees a pixel's centre, so the place is moved there as well: 0.1 of 128 is in
    // column 12, whose centre is 12.5 / 128. Windows depend on the place, and a slight offset
    // could give another colour.
    const place = [(Math.floor(u * 128) + 0.5) / 128, (Math.floor(v * 64) + 0.5) / 64] as const;
    const [r = 0, g = 0, b = 0] = at(photo, u, v);
    expectColor(at(graded, u, v), evaluate({ params }, [r, g, b], place, 2));
  }
  // Both sides would also agree if neither graded anything, so the photo has to have changed
  // clearly.
  expect(difference(graded, photo)).toBeGreaterThan(5);
});
