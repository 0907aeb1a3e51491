/** Parts of a JPEG, by the numbers with which they begin: those that tell its size, the picture, and where a decoder starts anew. */
const FRAMES: readonly number[] = [0xffc0, 0xffc1, 0xffc2];
const SCAN = 0xffda;
const RESTARTS = 0xffdd;
const FIRST_RESTART = 0xffd0;
const [START, END] = [0xffd8, 0xffd9];
/** Says that colours are stored as red, green and blue. */
const AS_RGB = Buffer.from('\xff\xee\0\x0eAdobe\0\x64\0\0\0\0\0', 'latin1');

const words = (...numbers: number[]): Buffer => Buffer.from(numbers.flatMap((number) => [number >> 8, number & 255]));

/** Where a JPEG tells its size, where that of its picture begins, and the picture itself. */
function placesIn(jpeg: Buffer): { frame: number; scan: number; picture: number } {
  let [at, frame] = [2, 0];
  for (; jpeg.readUInt16BE(at) !== SCAN; at += 2 + jpeg.readUInt16BE(at + 2)) if (FRAMES.includes(jpeg.readUInt16BE(at))) frame = at;
  return { frame, scan: at, picture: at + 2 + jpeg.readUInt16BE(at + 2) };
}

/** Makes one JPEG of strips that lie below each other: its decoder starts anew at each. `tables`: a JPEG with what they have in common. */
export function joinJpegs(strips: readonly Buffer[], tables: Buffer, height: number, isRgb: boolean): Buffer {
  const first = Buffer.from(strips[0]!);
  const { frame, scan, picture } = placesIn(first);
  // A block holds 8 × 8 pixels of each colour, and more of the brightness where colours are stored smaller. Greys stand alone.
  const sides = first[frame + 9] === 1 ? 0x11 : first[frame + 11]!;
  const blocks = Math.ceil(first.readUInt16BE(frame + 7) / 8 / (sides >> 4)) * Math.ceil(first.readUInt16BE(frame + 5) / 8 / (sides & 15));
  first.writeUInt16BE(height, frame + 5);
  return Buffer.concat([
    words(START), ...isRgb ? [AS_RGB] : [], tables.subarray(2, -2), first.subarray(2, scan), ...strips.length > 1 ? [words(RESTARTS, 4, blocks)] : [],
    first.subarray(scan, picture),
    ...strips.flatMap((strip, i) => [
      ...i > 0 ? [words(FIRST_RESTART + (i - 1) % 8)] : [], strip.subarray(placesIn(strip).picture, strip.lastIndexOf(words(END))),
    ]),
    words(END),
  ]);
}
