/*
 * Turns a source into the pass that paints its untouched picture. `sourcePass` tries a nested
 * sequence first, then a frame from the provider, and last a generated picture. A source that ends
 * up with none of them gives `undefined`, which callers have to expect while frames are still
 * being decoded.
 */
import { hexToRgb } from '../../src/core/color/hexColor';
import type { DecodedFrame, FrameSource } from '../../src/core/model/frameGraph';
import type { Pass } from './gpu/painter';
import { copyPass, uniform } from './gpu/painter';
import type { FrameShape } from '../model/frameGraph/placement';
import { uprightSize } from '../model/frameGraph/placement';
import type { Scene } from './scene';
import { BARS_SHADER, LEADER_SHADER, SOLID_SHADER } from './shaders/generators';
import { MIX_SHADER } from './shaders/mix';
import type { ShaderUniform } from './shaders/params';

const generated = (fragment: string, uniforms: ShaderUniform[] = []): Pass => ({ fragment, pointwise: true, uniforms });

const solid = (red: number, green: number, blue: number, alpha: number): Pass =>
  generated(SOLID_SHADER, [uniform('u_color', [red, green, blue, alpha])]);

/** The picture of a synthetic source, or nothing for one that the frame provider answers. */
function generatorPass({ generator, color, sourceFrame }: FrameSource, fps: number): Pass | undefined {
  switch (generator) {
    case 'black': return solid(0, 0, 0, 1);
    case 'transparent': return solid(0, 0, 0, 0);
    case 'color-matte': return solid(...hexToRgb(color ?? '#808080'), 1);
    case 'bars-and-tone': return generated(BARS_SHADER);
    case 'counting-leader': {
      // Frame 60 at 24 frames per second is 2.5 seconds: digit 6 and half a sweep. After 8 seconds
      // the digit stays at 0.
      const seconds = sourceFrame / fps;
      return generated(LEADER_SHADER, [
        uniform('u_digit', Math.max(0, 8 - Math.floor(seconds))), uniform('u_sweep', seconds - Math.floor(seconds)),
      ]);
    }
    // Sources without a generator and graphics whose frame isn't there yet end here, too.
    default: return undefined;
  }
}

/** The frame and, under frame blending, its share of the one that follows. */
function decodedPass({ painter, pictures, frameFor, frame }: Scene, source: FrameSource, decoded: DecodedFrame): Pass {
  const stage = pictures.get(decoded);
  // The following frame is asked for without `blendWith`, as a plain frame of the same source that
  // differs in its number alone.
  const { blendWith, ...plain } = source;
  const next = blendWith && frameFor({ ...plain, sourceFrame: blendWith.sourceFrame });
  // While the following frame isn't there, the current one is shown unmixed instead of nothing.
  if (!blendWith || !next) return copyPass(stage);
  const shape: FrameShape = { ...uprightSize(stage), scale: frame.scale };
  const uniforms = [uniform('u_share', blendWith.mix)];
  return copyPass(painter.drawn({ fragment: MIX_SHADER, pointwise: true, uniforms, stage, stageB: pictures.get(next) }, shape));
}

/** A source's own picture, before anything is done to it. Nothing while it isn't decoded. */
export function sourcePass(scene: Scene, source: FrameSource): Pass | undefined {
  const { nested, rate } = source;
  // A nested sequence runs at its own rate if it has one: 30000/1001 gives about 29.97.
  if (nested) return copyPass(scene.drawNested(nested, rate ? rate.num / rate.den : scene.fps));
  // `graphic` is the one generator whose picture comes from the provider. For the others this is
  // `false`, and the provider isn't asked.
  const decoded = (!source.generator || source.generator === 'graphic') && scene.frameFor(source);
  return decoded ? decodedPass(scene, source, decoded) : generatorPass(source, scene.fps);
}
