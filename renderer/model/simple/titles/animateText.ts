import type { Keyframe } from '../../../../src/core/model/animation';
import type { Clip } from '../../../../src/core/model/clip';
import type { Graphic, GraphicLayer, TitleAnimation } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import type { Rational } from '../../../../src/core/time/rational';
import { secondsToFrames } from '../../../../src/core/time/rational';
import { forReading } from '../../timeline/reading';
import { seqOf, textTracks } from '../lanes';
import { primaryLayerOf, textDoc } from './simpleGraphic';
import type { SimpleAnimation } from './textPresets';
import { TEXT_DEFAULTS } from './textPresets';

type LayerKeyframes = NonNullable<GraphicLayer['keyframes']>;
/** Values with the frames at which they hold. */
type Steps = Partial<Record<keyof LayerKeyframes, [time: number, value: Keyframe['value']][]>>;

const key = ([time, value]: [number, Keyframe['value']]): Keyframe => ({ time, value, interpolation: 'linear' });

/** Fractions of the frame's height. */
const SLIDE = 0.06;

function comingIn(kind: TitleAnimation, length: number, { position: [x, y], scale: [s], opacity }: GraphicLayer): Steps {
  switch (kind) {
    case 'fade': return { opacity: [[0, 0], [length, opacity]] };
    case 'slide-up': return { opacity: [[0, 0], [length, opacity]], position: [[0, [x, y + SLIDE]], [length, [x, y]]] };
    case 'pop': return {
      opacity: [[0, 0], [Math.round(0.5 * length), opacity]],
      scale: [[0, [0.6 * s, 0.6 * s]], [Math.round(0.7 * length), [1.06 * s, 1.06 * s]], [length, [s, s]]],
    };
    case 'typewriter': return { reveal: [[0, 0], [length, 1]] };
    default: return {};
  }
}

function goingOut(kind: TitleAnimation, start: number, end: number, { position: [x, y], scale: [s], opacity }: GraphicLayer): Steps {
  switch (kind) {
    case 'fade': return { opacity: [[start, opacity], [end, 0]] };
    case 'slide-up': return { opacity: [[start, opacity], [end, 0]], position: [[start, [x, y]], [end, [x, y - SLIDE]]] };
    case 'pop': return { opacity: [[start, opacity], [end, 0]], scale: [[start, [s, s]], [end, [0.6 * s, 0.6 * s]]] };
    case 'typewriter': return { reveal: [[start, 1], [end, 0]] };
    default: return {};
  }
}

/** The keyframes of a layer that comes and goes within a clip. Each animation takes half of a short clip at most. */
function animationKeyframes(layer: GraphicLayer, animation: SimpleAnimation, duration: number, rate: Rational): LayerKeyframes {
  const kindFor = (kind: TitleAnimation) => (kind === 'typewriter' && layer.kind !== 'text' ? 'fade' : kind);
  const lengthOf = (kind: TitleAnimation, seconds: number) =>
    (kind === 'none' ? 0 : Math.min(secondsToFrames(seconds, rate), Math.floor(duration / 2)));
  const inLength = lengthOf(animation.animIn, animation.animInSec);
  const outLength = lengthOf(animation.animOut, animation.animOutSec);
  const coming = inLength > 0 ? comingIn(kindFor(animation.animIn), inLength, layer) : {};
  const going = outLength > 0 ? goingOut(kindFor(animation.animOut), duration - outLength, duration, layer) : {};
  const keyframes: LayerKeyframes = {};
  for (const property of ['opacity', 'position', 'scale', 'reveal'] as const) {
    const steps = [...coming[property] ?? [], ...going[property] ?? []];
    if (steps.length > 0) keyframes[property] = steps.map(key);
  }
  return keyframes;
}

const sameKeyframes = (a: LayerKeyframes | undefined, b: LayerKeyframes) => {
  const inOrder = ({ opacity, position, scale, reveal, rotation }: LayerKeyframes) => [opacity, position, scale, reveal, rotation];
  return JSON.stringify(inOrder(a ?? {})) === JSON.stringify(inOrder(b));
};

/** Gives the layer that animates the keyframes that its settings ask for, in a clip of this length. */
export function writeAnimation(project: Project, graphic: Graphic, duration: number): void {
  const layer = primaryLayerOf(graphic);
  if (!layer) return;
  const animation = { ...TEXT_DEFAULTS, ...graphic.movri };
  layer.keyframes = animationKeyframes(layer, animation, duration, seqOf(project).settings.timebase);
  if (graphic.movri) graphic.movri.madeFor = duration;
}

/** Whether a title still comes and goes as the simple editor made it, and not as someone animated it by hand. */
export function followsItsAnimation(project: Project, graphic: Graphic, duration: number): boolean {
  const layer = primaryLayerOf(graphic);
  if (!layer || !graphic.movri) return false;
  const made = animationKeyframes(layer, graphic.movri, graphic.movri.madeFor ?? duration, seqOf(project).settings.timebase);
  return sameKeyframes(layer.keyframes, made);
}

/**
 * Edits a title or a sticker and takes over what `part` names of its animation. Its keyframes follow, unless someone
 * animated it by hand; an animation that is named replaces such work.
 */
export function editAnimated(
  project: Project, clip: Clip, graphic: Graphic, part: Partial<SimpleAnimation>, defaults: SimpleAnimation, edit: () => void,
): void {
  const named = part.animIn ?? part.animOut ?? part.animInSec ?? part.animOutSec;
  const follows = named !== undefined || followsItsAnimation(project, graphic, clip.duration);
  edit();
  if (named !== undefined) {
    const { animIn, animOut, animInSec, animOutSec } = { ...defaults, ...graphic.movri, ...part };
    graphic.movri = { animIn, animOut, animInSec, animOutSec };
  }
  if (follows) writeAnimation(project, graphic, clip.duration);
}

/** Fits a title's animation to its clip's present length. What was animated by hand stays. */
export function animateText(project: Project, clip: Clip): void {
  const graphic = textDoc(project, clip);
  if (!graphic?.movri || graphic.movri.madeFor === clip.duration) return;
  if (followsItsAnimation(project, graphic, clip.duration)) writeAnimation(project, graphic, clip.duration);
}

/** {@link animateText} for every clip of the text lanes, quick where nothing changed. `now` is the project as it reads. */
export function animateTitles(project: Project, now: Project = forReading(project)): void {
  const lanes = textTracks(seqOf(project));
  textTracks(seqOf(now)).forEach((lane, i) => lane.clips.forEach((clip, k) => {
    const animation = textDoc(now, clip)?.movri;
    if (animation && animation.madeFor !== clip.duration) animateText(project, lanes[i]!.clips[k]!);
  }));
}
