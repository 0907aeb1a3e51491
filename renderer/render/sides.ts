import type { FrameScaling } from '../../src/core/model/clip';
import type { EffectInstance } from '../../src/core/model/effects';
import type { LayerSide } from '../../src/core/model/frameGraph';
import { evalBoolParam, evalNumberParam, evalPointParam } from '../../src/core/model/keyframes';
import type { EffectSubject } from './effects';
import { effectPass } from './effects';
import type { FrameShape, Pass, Picture } from './gpu/painter';
import { copyPass, uniform } from './gpu/painter';
import { isOpaque } from './gpu/pictures';
import type { Motion, Placement, Size } from './placement';
import { coversFrame, cropped, fillsFrame, FILLING, moved, placed, uprightSize, within } from './placement';
import type { Scene } from './scene';
import { BACKDROP_SHADER, ON_BACKDROP_SHADER } from './shaders/backdrop';
import { hasOwnSize, sourcePass } from './sources';

/**
 * Effects that are measured on the source picture act before it is placed, in this order: background mattes, the
 * stabiliser's correction, the simple editor's crop. Every other effect acts on the frame, where it stands.
 */
function sourceRank({ effectId, masks, params }: EffectInstance): number | undefined {
  if (masks?.some(({ kind }) => kind === 'matte')) return 0;
  if (effectId === 'warp-stabilizer') return 1;
  return effectId === 'crop' && evalBoolParam(params.movriCrop) ? 2 : undefined;
}

function stagesOf(effects: readonly EffectInstance[]): { onSource: EffectInstance[]; onFrame: EffectInstance[] } {
  const drawn = effects.filter(({ effectId }) => effectId !== 'opacity');
  return {
    onSource: drawn.filter((effect) => sourceRank(effect) !== undefined).sort((a, b) => (sourceRank(a) ?? 0) - (sourceRank(b) ?? 0)),
    onFrame: drawn.filter((effect) => sourceRank(effect) === undefined),
  };
}

/** A plain crop only narrows the window through which the picture is seen. Nothing for one that has to be drawn. */
function cropWindow({ effectId, params, masks }: EffectInstance, time: number): Placement['window'] | undefined {
  const value = (id: string) => evalNumberParam(params[id], time) / 100;
  if (effectId !== 'crop' || masks?.length || evalBoolParam(params.zoom, time) || value('edgeFeather') > 0) return undefined;
  return [value('left'), value('top'), 1 - value('right'), 1 - value('bottom')];
}

/** A motion that only moves the picture. Nothing for one that has to be drawn. */
function plainMotion({ effectId, params, masks }: EffectInstance, time: number): Motion | undefined {
  if (effectId !== 'motion' || masks?.length || evalNumberParam(params.antiFlicker, time) > 0.1) return undefined;
  const pair = (id: string): [number, number] => {
    const [x = 0.5, y = 0.5] = evalPointParam(params[id], time, [0.5, 0.5]);
    return [x, y];
  };
  const scale = evalNumberParam(params.scale, time, 100) / 100;
  const isUniform = evalBoolParam(params.uniformScale, time, true);
  return {
    position: pair('position'),
    anchor: pair('anchorPoint'),
    scale: [isUniform ? scale : evalNumberParam(params.scaleWidth, time, 100) / 100, scale],
    rotation: evalNumberParam(params.rotation, time) * Math.PI / 180,
  };
}

const isUpright = ({ x, y }: Placement) => x[1] === 0 && y[0] === 0;

interface Layout {
  placement: Placement;
  /** Effects that have to be drawn, on the source and on the frame. */
  onSource: EffectInstance[];
  onFrame: EffectInstance[];
}

/** Where a side's picture lies, with as many of its crops and motions as can be told without drawing them. */
function layoutOf(side: LayerSide, frame: FrameShape, size: Size): Layout {
  const { onSource, onFrame } = stagesOf(side.effects);
  const { source, placement: scaling, clipTime } = side;
  let placement = hasOwnSize(source) ? placed(size, frame, scaling, frame.scale) : FILLING;
  for (let crop = onSource.at(-1); crop; crop = onSource.at(-1)) {
    const window = cropWindow(crop, clipTime);
    if (!window) break;
    placement = cropped(placement, window);
    onSource.pop();
  }
  while (isUpright(placement) && !isOnBackdrop(scaling, placement)) {
    const motion = onFrame[0] && plainMotion(onFrame[0], clipTime);
    if (!motion) break;
    placement = moved(placement, motion, frame.width / Math.max(1, frame.height));
    onFrame.shift();
  }
  return { placement, onSource, onFrame };
}

const isOnBackdrop = (scaling: FrameScaling | undefined, placement: Placement) =>
  scaling === 'fit-blur' && !coversFrame({ ...placement, window: FILLING.window });

/** The pixels at which effects on the source are drawn: those it has in the frame, but never more than its own. */
function sourceShape(picture: Size, placement: Placement, frame: FrameShape): FrameShape {
  const width = frame.width / Math.hypot(...placement.x.slice(0, 2));
  const height = frame.height / Math.hypot(...placement.y.slice(0, 2));
  const factor = Math.min(1, picture.width / width, picture.height / height);
  return {
    width: Math.max(2, Math.round(width * factor)),
    height: Math.max(2, Math.round(height * factor)),
    scale: frame.scale * factor,
  };
}

/** A fitted picture with its own blurred copy where it leaves the frame bare. */
function onBackdrop({ painter, frame }: Scene, picture: Picture, size: Size, placement: Placement): Pass {
  const small = { width: Math.ceil(frame.width / 12), height: Math.ceil(frame.height / 12), scale: frame.scale / 12 };
  const cover = placed(size, frame, 'fill-frame', 1);
  const { placement: inStored = FILLING } = picture;
  if (picture.target) painter.pool.share(picture.target);
  const backdrop = painter.drawn({
    fragment: BACKDROP_SHADER,
    pointwise: true,
    uniforms: [uniform('u_cover', [1 / cover.x[0], 1 / cover.y[1]])],
    stage: { ...picture, placement: within(cover, inStored) },
  }, small);
  return {
    fragment: ON_BACKDROP_SHADER, pointwise: true, stage: { ...picture, placement: within(placement, inStored) }, stageB: backdrop, opaque: true,
  };
}

/**
 * One side of a layer: its source, the effects on the source, its place in the frame, its other effects at the clip's own
 * time. Opacity is left to the caller. Nothing while the source isn't decoded.
 */
export function sidePass(scene: Scene, side: LayerSide, matte?: Picture): Pass | undefined {
  const { painter, frame } = scene;
  const { clipId, clipTime, source } = side;
  let pass = sourcePass(scene, source);
  if (!pass) return undefined;
  const decoded = pass.stage ? uprightSize(pass.stage) : frame;
  const size = source.width && source.height ? { width: source.width, height: source.height } : decoded;
  const { placement, onSource, onFrame } = layoutOf(side, frame, size);

  const subject: EffectSubject = { clipId, clipTime, source, shape: frame, matte };
  if (onSource.length > 0) {
    const shape = sourceShape(decoded, placed(size, frame, side.placement, frame.scale), frame);
    for (const effect of onSource) pass = effectPass(scene, pass, effect, { ...subject, shape });
    pass = copyPass(painter.filled(pass, shape));
  }
  if (isOnBackdrop(side.placement, placement)) {
    pass = onBackdrop(scene, painter.picture(pass, frame), size, placement);
  } else if (!fillsFrame(placement) || !coversFrame(placement)) {
    const picture = painter.picture(pass, frame);
    const inStored = within(placement, picture.placement ?? FILLING);
    pass = { ...copyPass({ ...picture, placement: inStored }), opaque: picture.opaque && coversFrame(placement) };
  }
  for (const effect of onFrame) pass = effectPass(scene, pass, effect, subject);
  return pass;
}

/** Effects that leave the picture's shape and transparency as they are. */
const KEEPING = new Set(['opacity', 'ruzudod', 'node-grade']);

/** Whether a side hides everything below it, told without drawing. Doubtful cases say no. */
export function hidesBelow({ frameFor, frame }: Pick<Scene, 'frameFor' | 'frame'>, side: LayerSide): boolean {
  const { source } = side;
  if (source.nested || source.blendWith || source.generator === 'transparent' || source.generator === 'graphic') return false;
  const decoded = source.generator ? undefined : frameFor(source);
  if (!source.generator && !(decoded && isOpaque(decoded))) return false;
  const size = source.width && source.height ? { width: source.width, height: source.height } : decoded ?? frame;
  const { placement, onSource, onFrame } = layoutOf(side, frame, size);
  return coversFrame(placement) && onSource.length === 0 && onFrame.every(({ effectId }) => KEEPING.has(effectId));
}
