/**
 * The memory of pictures that nobody needs any more, newest first, for the next ones: the system takes longer to hand out
 * fresh memory than most drawings take to fill it.
 */
const spare: ArrayBuffer[] = [];

/** Enough for the pictures of one Full HD frame under an effect. */
const MOST_BYTES = 160 * 2 ** 20;

/** Memory for a picture that will fill all of it: what another one left may still stand there. */
export function usedMemory(bytes: number): ArrayBuffer {
  const at = spare.findIndex(({ byteLength }) => byteLength === bytes);
  return at < 0 ? new ArrayBuffer(bytes) : spare.splice(at, 1)[0]!;
}

/** Takes the memory of a picture back. Only whoever made the picture may give it, and nobody reads it from then on. */
export function giveBack({ data: { buffer } }: { data: ArrayBufferView }): void {
  if (!(buffer instanceof ArrayBuffer) || spare.includes(buffer)) return;
  spare.unshift(buffer);
  let bytes = 0;
  const kept = spare.findIndex(({ byteLength }) => (bytes += byteLength) > MOST_BYTES);
  if (kept >= 0) spare.length = kept;
}
