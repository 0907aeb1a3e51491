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
 * Reads from the graphics card while the window goes on. `read` is called at once, to tell the card by `readPixels` what
 * to put at which offset of `length` bytes.
 */
export async function readBack(gl: WebGL2RenderingContext, length: number, read: () => void): Promise<Uint8Array<ArrayBuffer>> {
  const buffer = gl.createBuffer();
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer);
  gl.bufferData(gl.PIXEL_PACK_BUFFER, length, gl.STREAM_READ);
  read();
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);

  await finished(gl);
  const data = new Uint8Array(length);
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, buffer);
  gl.getBufferSubData(gl.PIXEL_PACK_BUFFER, 0, data);
  gl.bindBuffer(gl.PIXEL_PACK_BUFFER, null);
  gl.deleteBuffer(buffer);
  return data;
}

/** A finished picture for a 2D canvas. */
export async function readImage({ gl }: Painter, { width, height, target }: Picture): Promise<ImageData> {
  const data = await readBack(gl, width * height * 4, () => {
    gl.bindFramebuffer(gl.FRAMEBUFFER, target!.framebuffer);
    gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, 0);
  });
  return new ImageData(new Uint8ClampedArray(data.buffer), width, height);
}
