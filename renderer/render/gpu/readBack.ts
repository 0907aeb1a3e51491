import { markMessage, translateValue } from '../../../packages/app-core/i18n/translator';
import type { Painter, Picture } from './painter';

export const CARD_LOST = markMessage('The graphics card was reset or is busy. The picture comes back when the card is free again.');

/** Stands behind what is read. A card that was just lost answers as if all had gone well, and gives nothing. */
const PROOF = Uint8Array.of(1);
/** Milliseconds after which the window has heard of a lost card at the latest. */
const NEWS = 2000;

/** Fails once the window knows that the card is lost, so that whoever is told can wait for it to be back. */
async function failLost(gl: WebGL2RenderingContext): Promise<never> {
  for (const end = performance.now() + NEWS; !gl.isContextLost() && performance.now() < end;) await scheduler.postTask(() => undefined, { delay: 10 });
  throw new Error(translateValue(CARD_LOST));
}

/** Waits until the graphics card has done what it was told so far. */
async function finished(gl: WebGL2RenderingContext): Promise<void> {
  const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0);
  if (!fence) return;
  gl.flush();
  while (!gl.isContextLost() && gl.getSyncParameter(fence, gl.SYNC_STATUS) === gl.UNSIGNALED) {
    // Timers that follow one another would soon take four times as long.
    await scheduler.postTask(() => undefined, { delay: 1 });
  }
  gl.deleteSync(fence);
}

/**
 * Fills memory from the graphics card while the window goes on. `read` is called at once, to tell the card by `readPixels`
 * what to put at which offset. Fails where the card is lost.
 */
export async function readBack(gl: WebGL2RenderingContext, data: Uint8Array<ArrayBuffer>, read: () => void): Promise<void> {
  const buffer = gl.createBuffer();
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer);
  gl.bufferData(gl.PIXEL_PACK_BUFFER, data.length + PROOF.length, gl.STREAM_READ);
  gl.bufferSubData(gl.PIXEL_PACK_BUFFER, data.length, PROOF);
  read();
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);

  await finished(gl);
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer);
  gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, 0, data);
  const proof = new Uint8Array(PROOF.length);
  gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, data.length, proof);
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
  gl.deleteBuffer(buffer);
  if (proof[0] !== PROOF[0]) await failLost(gl);
}

/** A finished picture for a 2D canvas, in the place of `used` if that has its size: fresh memory takes longer than to fill it. */
export async function readImage({ gl }: Painter, { width, height, target }: Picture, used?: ImageData): Promise<ImageData> {
  const image = used?.width === width && used.height === height ? used : new ImageData(width, height);
  await readBack(gl, new Uint8Array(image.data.buffer), () => {
    gl.bindFramebuffer(gl.FRAMEBUFFER, target!.framebuffer);
    gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, 0);
  });
  return image;
}
