import type { Keyframe } from '../../../../src/core/model/animation';
import type { Clip } from '../../../../src/core/model/clip';
import type { Graphic, GraphicLayer, TitleAnimation } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence, SequenceSettings } from '../../../../src/core/model/sequence';
import type { Rational } from '../../../../src/core/time/rational';
import { secondsToFrames } from '../../../../src/core/time/rational';
import { forReading } from '../../timeline/reading';
import { titleLength, titleRate } from '../../titles/titleMoment';
import { seqOf } from '../lanes';
import { primaryLayerOf, textDoc } from './simpleGraphic';
import type { SimpleAnimation } from './textPresets';
import { animationOf } from './textPresets';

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

/** The length of a clip's title, in frames of its own, and their rate. A piece of one that was cut may have been made longer since. */
function timingOf({ items }: Project, clip: Clip, timebase: Rational): { duration: number; rate: Rational } {
  const item = items[clip.itemId ?? ''] ?? {};
  const { whole, duration, frameHold } = clip;
  const reached = whole && !frameHold ? Math.max(whole.duration, whole.before + duration) : whole?.duration ?? duration;
  return { duration: titleLength(item, { duration: reached }, timebase), rate: titleRate(item, timebase) };
}

/** Gives the layer that animates the keyframes that its settings ask for, at the present length of its clip. */
export function writeAnimation(project: Project, clip: Clip, { timebase } = seqOf(project).settings): void {
  const graphic = textDoc(project, clip);
  const layer = graphic && primaryLayerOf(graphic);
  if (!layer) return;
  const { duration, rate } = timingOf(project, clip, timebase);
  layer.keyframes = animationKeyframes(layer, animationOf(graphic), duration, rate);
  if (graphic.movri) graphic.movri.madeFor = duration;
}

/**
 * Whether a title still comes and goes as the simple editor made it, and not as someone animated it by hand. With an intro or an
 * outro of its own, it fits its clip by itself.
 */
export function followsItsAnimation(project: Project, clip: Clip, { timebase } = seqOf(project).settings): boolean {
  const graphic = textDoc(project, clip);
  const layer = graphic && primaryLayerOf(graphic);
  if (!layer || !graphic.movri || graphic.responsiveTime.introDuration + graphic.responsiveTime.outroDuration > 0) return false;
  const { duration, rate } = timingOf(project, clip, timebase);
  return sameKeyframes(layer.keyframes, animationKeyframes(layer, graphic.movri, graphic.movri.madeFor ?? duration, rate));
}

/**
 * Edits a title or a sticker and takes over what `part` names of its animation. Its keyframes follow, unless someone
 * animated it by hand; an animation that is named replaces such work, and fits the clip, whatever that was cut from.
 */
export function editAnimated(
  project: Project, clip: Clip, graphic: Graphic, part: Partial<SimpleAnimation>, edit: () => void,
): void {
  const named = part.animIn ?? part.animOut ?? part.animInSec ?? part.animOutSec;
  const follows = named !== undefined || followsItsAnimation(project, clip);
  edit();
  if (named !== undefined) {
    const { animIn, animOut, animInSec, animOutSec } = { ...animationOf(graphic), ...part };
    graphic.movri = { animIn, animOut, animInSec, animOutSec };
    graphic.responsiveTime = { introDuration: 0, outroDuration: 0 };
    delete clip.whole;
  }
  if (follows) writeAnimation(project, clip);
}

/** Of each title that comes and goes, the clip that shows it longest. */
function longestShown(project: Project, sequences: readonly Sequence[]): Map<Graphic, { clip: Clip; settings: SequenceSettings; duration: number }> {
  const longest: ReturnType<typeof longestShown> = new Map();
  for (const { videoTracks, settings } of sequences) {
    // The advanced editor puts titles on every track.
    for (const { clips } of videoTracks) {
      for (const clip of clips) {
        const graphic = textDoc(project, clip);
        if (!graphic?.movri) continue;
        const { duration } = timingOf(project, clip, settings.timebase);
        if (duration > (longest.get(graphic)?.duration ?? 0)) longest.set(graphic, { clip, settings, duration });
      }
    }
  }
  return longest;
}

/**
 * Fits the titles' animations to their clips' present lengths, quick where nothing changed. One that several clips share, also of
 * other sequences, goes by the longest of them, where it would otherwise be gone too soon. `now` is the project as it reads.
 */
export function animateTitles(project: Project, now: Project = forReading(project)): void {
  const due = (sequences: readonly Sequence[]) => [...longestShown(now, sequences)].filter(([{ movri }, { duration }]) => movri!.madeFor !== duration);
  if (due([seqOf(now)]).length === 0) return;
  for (const [, { clip, settings }] of due(Object.values(now.sequences))) {
    // What was animated by hand stays.
    if (followsItsAnimation(now, clip, settings)) writeAnimation(project, clip, settings);
  }
}
