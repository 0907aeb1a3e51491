/** Text of two bytes a letter, with a zero behind it. */
export function encodeWideText(text: string): Uint8Array {
  const bytes = new Uint8Array(2 * (text.length + 1));
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    bytes[2 * i] = unit;
    bytes[2 * i + 1] = unit >> 8;
  }
  return bytes;
}

const WIDE = new TextDecoder('utf-16le', { ignoreBOM: true });

/** Text of two bytes a letter, up to the first zero or the end. */
export function decodeWideText(bytes: Uint8Array): string {
  let end = 0;
  while (end + 1 < bytes.length && (bytes[end] || bytes[end + 1])) end += 2;
  return WIDE.decode(bytes.subarray(0, end));
}
