import type { DecodedFrame } from '../../src/core/model/frameGraph';
import { accumulated, liesOver, passOf, shownLayers } from './composition';
import type { Surface } from './gpu/context';
import type { PreparedPass } from './gpu/painter';
import { copyPass, switchUniform } from './gpu/painter';
import type { RenderTarget } from './gpu/targets';
import type { Scene } from './scene';
import type { DisplayMode } from './shaders/display';
import { BACKGROUND_SHADER, DISPLAY_MODES, DISPLAY_SHADER } from './shaders/display';

export interface ScreenOptions {
  /**
   * Captions and guides that lie over the picture, at the frame's size. A canvas is read at every draw, a record only
   * when it is met for the first time.
   */
  overlay?: Surface | DecodedFrame;
  displayMode?: DisplayMode | (string & {});
  /** What shows where the frame is transparent. Absent: a checkerboard, for monitors. */
  background?: 'checker' | 'black' | 'transparent';
}

/** Up to this many layers are made ready first and then drawn straight onto the screen. */
const DIRECT_LAYERS = 4;

function overlayPasses({ painter, pictures, frame }: Scene, overlay: ScreenOptions['overlay']): PreparedPass[] {
  if (!overlay?.width) return [];
  const picture = 'data' in overlay ? pictures.get(overlay) : pictures.live(overlay);
  return [painter.prepare(copyPass(picture), frame, 'over')];
}

/** Layers that only lie over each other need no frame in between. What can fail happens before the first draw. */
function showDirectly(scene: Scene, options: ScreenOptions, screen?: RenderTarget): void {
  const { painter, frame } = scene;
  const { layers, isCovered } = shownLayers(scene);
  const passes = layers.flatMap((layer) => passOf(scene, layer) ?? [])
    .map((pass, index) => painter.prepare(pass, frame, isCovered && index === 0 ? 'replace' : 'over'));
  const checker = painter.prepare({ fragment: BACKGROUND_SHADER, pointwise: true }, frame, 'replace');
  passes.push(...overlayPasses(scene, options.overlay));
  if (!isCovered && options.background === 'black') painter.clear(screen, true);
  else if (!isCovered) painter.draw(checker, screen);
  for (const pass of passes) painter.draw(pass, screen);
}

/** Draws a frame onto the canvas, or into a target that takes its place. */
export function showFrame(scene: Scene, options: ScreenOptions, screen?: RenderTarget): void {
  const { painter, frame } = scene;
  const { displayMode = 'composite', background = 'checker' } = options;
  const mode = Math.max(0, (DISPLAY_MODES as readonly string[]).indexOf(displayMode));
  const { layers } = shownLayers(scene);
  if (mode === 0 && background !== 'transparent' && layers.length <= DIRECT_LAYERS && layers.every(liesOver)) {
    showDirectly(scene, options, screen);
    return;
  }

  const target = accumulated(scene);
  const stage = { texture: target.texture, width: frame.width, height: frame.height, target };
  const overlay = overlayPasses(scene, options.overlay);
  if (background === 'transparent') {
    for (const pass of overlay) painter.draw(pass, target);
    painter.draw(painter.prepare(copyPass({ ...stage, premultiplied: true }), frame, 'replace'), screen);
    return;
  }
  const display = painter.prepare({
    fragment: DISPLAY_SHADER,
    pointwise: true,
    uniforms: [switchUniform('u_mode', mode), switchUniform('u_checker', background === 'checker')],
    stage,
  }, frame, 'replace');
  painter.draw(display, screen);
  for (const pass of overlay) painter.draw(pass, screen);
}
