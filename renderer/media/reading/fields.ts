import type { InputVideoTrack } from 'mediabunny';
import { EncodedPacketSink } from 'mediabunny';

/** Profiles that say nothing of how colours are stored. */
const PLAIN_PROFILES: readonly number[] = [66, 77, 88];
/** What a part of the film is stands in these bits of its first byte. The head tells how all pictures are stored. */
const [KIND, HEAD] = [31, 7];

/** Whether an H.264 film's head leaves open that it has fields. What stands before that is read in the standard's order. */
function allowsFields(head: Uint8Array): boolean {
  // A 3 behind two zeros only keeps them from looking like the beginning of a part.
  const bytes = head.filter((byte, i) => byte !== 3 || head[i - 1] !== 0 || head[i - 2] !== 0);
  let at = 32;
  const bit = () => ((bytes[at >> 3] ?? 255) >> (7 - (at++ & 7))) & 1;
  /** It begins with as many zeros as digits follow the first one. */
  const number = () => {
    let [digits, value] = [0, 1];
    while (bit() === 0) digits += 1;
    for (; digits > 0; digits--) value = 2 * value + bit();
    return value - 1;
  };
  const pass = (...values: readonly (() => number)[]) => { for (const read of values) read(); };
  pass(number);
  if (!PLAIN_PROFILES.includes(bytes[1]!)) {
    if (number() === 3) pass(bit);
    pass(number, number, bit);
    // Tables of any length follow, which hardly any film has.
    if (bit()) return true;
  }
  pass(number);
  const order = number();
  if (order === 1) return true;
  if (order === 0) pass(number);
  pass(number, bit, number, number);
  return bit() === 0;
}

/**
 * Whether odd and even lines of a film may have been filmed at different moments, as by camcorders and for television. The window's
 * decoders leave them side by side, which shows as combs where something moves.
 */
export async function mayHaveFields(track: InputVideoTrack): Promise<boolean> {
  if (await track.getCodec() !== 'avc') return false;
  const description = (await track.getDecoderConfig())?.description;
  // The head's own length stands before it.
  if (description) return allowsFields(new Uint8Array(description as ArrayBuffer).subarray(8));
  const { data } = await new EncodedPacketSink(track).getFirstKeyPacket() ?? { data: new Uint8Array(0) };
  const start = data.findIndex((byte, i) => (byte & KIND) === HEAD && data[i - 1] === 1 && data[i - 2] === 0 && data[i - 3] === 0);
  return start >= 0 && allowsFields(data.subarray(start));
}
