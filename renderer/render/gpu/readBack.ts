import type { Painter, Picture } from './painter';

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
 * what to put at which offset.
 */
export async function readBack(gl: WebGL2RenderingContext, data: Uint8Array<ArrayBuffer>, read: () => void): Promise<void> {
  const buffer = gl.createBuffer();
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer);
  gl.bufferData(gl.PIXEL_PACK_BUFFER, data.length, gl.STREAM_READ);
  read();
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);

  await finished(gl);
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer);
  gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, 0, data);
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
  gl.deleteBuffer(buffer);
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
