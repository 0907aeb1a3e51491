import type { Painter, Picture } from './gpu/painter';
import { switchUniform, uniform } from './gpu/painter';
import { readBack } from './gpu/readBack';
import { I420_SHADER } from './shaders/i420';

export interface EncoderPlanes {
  data: Uint8Array<ArrayBuffer>;
  /** What a video frame has to be told of the bytes. */
  format: VideoFrameBufferInit;
}

/**
 * Reads a picture as encoders want it, in the range of values that decoded films have: one film mixes both. Where the
 * processor draws, this takes a tenth of the time that handing over the canvas takes, and the window goes on working
 * while the picture is drawn. The bytes take the place of `used` if that is as long.
 */
export async function readPlanes(painter: Painter, picture: Picture, used?: EncoderPlanes['data']): Promise<EncoderPlanes> {
  const { gl, pool } = painter;
  const { width, height } = picture;
  const stride = Math.ceil(width / 8) * 8;
  const chromaRows = Math.ceil(height / 4);
  if (picture.target) pool.share(picture.target);
  const length = stride * (height + 2 * chromaRows);
  const data = used?.length === length ? used : new Uint8Array(length);
  await readBack(gl, data, () => {
    for (const [isChroma, rows, offset] of [[false, height, 0], [true, 2 * chromaRows, stride * height]] as const) {
      const packed = { width: stride / 4, height: rows, scale: 1 };
      const target = pool.take(packed.width, packed.height, false);
      painter.draw(painter.prepare({
        fragment: I420_SHADER,
        pointwise: true,
        isExact: !isChroma,
        uniforms: [uniform('u_size', [width, height]), switchUniform('u_chroma', isChroma)],
        stage: picture,
      }, packed, 'replace'), target);
      gl.readPixels(0, 0, packed.width, packed.height, gl.RGBA, gl.UNSIGNED_BYTE, offset);
      pool.give(target);
    }
  });
  const blue = stride * height;
  return {
    data,
    format: {
      format: 'I420',
      codedWidth: width,
      codedHeight: height,
      layout: [
        { offset: 0, stride },
        { offset: blue, stride: stride / 2 },
        { offset: blue + stride * chromaRows, stride: stride / 2 },
      ],
      colorSpace: { primaries: 'bt709', transfer: 'bt709', matrix: 'bt709', fullRange: false },
      timestamp: 0,
    },
  };
}
