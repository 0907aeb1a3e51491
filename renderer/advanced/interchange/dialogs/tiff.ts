const HEADER_BYTES = 8;
const ENTRY_BYTES = 12;
const SHORT = 3;
const LONG = 4;
const RATIONAL = 5;

/** An uncompressed TIFF file of a picture, without its alpha. */
export function tiffFile({ width, height, data }: Pick<ImageData, 'width' | 'height' | 'data'>): Uint8Array {
  const pixels = width * height;
  const tables = HEADER_BYTES + 2 + 12 * ENTRY_BYTES + 4;
  const [bitsAt, resolutionAt, pixelsAt] = [tables, tables + 6, tables + 14];
  // In the order of their tags. Values that don't fit into an entry are told by their place.
  const entries: [tag: number, type: number, count: number, value: number][] = [
    [256, LONG, 1, width], [257, LONG, 1, height], [258, SHORT, 3, bitsAt], [259, SHORT, 1, 1], [262, SHORT, 1, 2], [273, LONG, 1, pixelsAt],
    [277, SHORT, 1, 3], [278, LONG, 1, height], [279, LONG, 1, pixels * 3], [282, RATIONAL, 1, resolutionAt], [283, RATIONAL, 1, resolutionAt],
    [296, SHORT, 1, 2],
  ];
  const bytes = new Uint8Array(pixelsAt + pixels * 3);
  const view = new DataView(bytes.buffer);
  // "II", 42, and where the entries begin.
  view.setUint32(0, 0x002a4949, true);
  view.setUint32(4, HEADER_BYTES, true);
  view.setUint16(HEADER_BYTES, entries.length, true);
  for (const [i, [tag, type, count, value]] of entries.entries()) {
    const at = HEADER_BYTES + 2 + i * ENTRY_BYTES;
    view.setUint16(at, tag, true);
    view.setUint16(at + 2, type, true);
    view.setUint32(at + 4, count, true);
    view.setUint32(at + 8, value, true);
  }
  for (let i = 0; i < 3; i++) view.setUint16(bitsAt + 2 * i, 8, true);
  // 72 dots an inch.
  view.setUint32(resolutionAt, 72, true);
  view.setUint32(resolutionAt + 4, 1, true);
  for (let from = 0, to = pixelsAt; from < data.length; from += 4) {
    bytes[to++] = data[from]!;
    bytes[to++] = data[from + 1]!;
    bytes[to++] = data[from + 2]!;
  }
  return bytes;
}
