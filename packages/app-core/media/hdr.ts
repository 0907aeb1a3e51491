/**
 * Phones film with more light than screens of a computer show. Played as they are, such films look grey; here their light
 * is fitted into the range of all others.
 */

type Color = readonly [red: number, green: number, blue: number];

/** Light of a white sheet of paper in HDR films, in nits: what other films call white. */
const WHITE = 203;
/** Up to this share of white, light stays as it is. What is brighter shares the rest. */
const KNEE = 0.75;
/** Steps along each side of the colour table. */
const SIZE = 33;

const dot = (row: Color, color: Color): number => row[0] * color[0] + row[1] * color[1] + row[2] * color[2];

/** Light in nits of a hybrid log-gamma picture, on a screen of 1000 nits. */
function fromHlg(signal: Color): Color {
  const scene = signal.map((value) =>
    (value <= 0.5 ? value ** 2 / 3 : (Math.exp((value - 0.55991073) / 0.17883277) + 0.28466892) / 12)) as unknown as Color;
  const gain = 1000 * dot([0.2627, 0.678, 0.0593], scene) ** 0.2;
  return [scene[0] * gain, scene[1] * gain, scene[2] * gain];
}

/** Light in nits of a picture with perceptual quantisation. */
function fromPq(signal: Color): Color {
  return signal.map((value) => {
    const root = value ** (1 / 78.84375);
    return 10_000 * (Math.max(0, root - 0.8359375) / (18.8515625 - 18.6875 * root)) ** (1 / 0.1593017578125);
  }) as unknown as Color;
}

/** FFmpeg's names of the ways in which light is stored. */
const LIGHT: Readonly<Record<string, (signal: Color) => Color>> = { 'arib-std-b67': fromHlg, smpte2084: fromPq };

export const HDR_TRANSFERS: readonly string[] = Object.keys(LIGHT);

export const isHdr = (transfer: string | undefined): transfer is string => transfer !== undefined && transfer in LIGHT;

/** A colour of an HDR film as other films store it, 0 to 1. */
function toSdr(transfer: string, signal: Color): Color {
  const light = LIGHT[transfer]!(signal).map((nits) => nits / WHITE) as unknown as Color;
  const narrow = [
    dot([1.6605, -0.5876, -0.0728], light), dot([-0.1246, 1.1329, -0.0083], light), dot([-0.0182, -0.1006, 1.1187], light),
  ].map((value) => Math.max(0, value));
  const brightest = Math.max(...narrow);
  const fitted = brightest <= KNEE ? brightest : KNEE + (1 - KNEE) * Math.tanh((brightest - KNEE) / (1 - KNEE));
  const factor = brightest > 0 ? fitted / brightest : 0;
  return narrow.map((value) => (value * factor) ** (1 / 2.4)) as unknown as Color;
}

/** A colour table for FFmpeg, as the text of a .cube file, that fits an HDR film into the range of all others. */
export function sdrTable(transfer: string): string {
  const lines = [`LUT_3D_SIZE ${SIZE}`];
  const share = (step: number) => step / (SIZE - 1);
  for (let blue = 0; blue < SIZE; blue++) {
    for (let green = 0; green < SIZE; green++) {
      for (let red = 0; red < SIZE; red++) {
        lines.push(toSdr(transfer, [share(red), share(green), share(blue)]).map((value) => value.toFixed(5)).join(' '));
      }
    }
  }
  return `${lines.join('\n')}\n`;
}
