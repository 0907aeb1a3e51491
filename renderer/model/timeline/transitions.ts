import { getTransition } from '../../../src/core/catalogue/transitionRegistry';
import type { Clip } from '../../../src/core/model/clip';
import { newId } from '../../../src/core/model/ids';
import { defaultParamValues } from '../../../src/core/model/params';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import type { Transition, TransitionAlignment } from '../../../src/core/model/transitions';
import { allTracks, clipAt, clipEnd, itemAt, trackById } from './lookup';
import { onPlainTracks } from './plainTracks';
import { forReading } from './reading';

export interface TransitionRequest {
  effectId: string;
  trackId: string;
  cutAt: number;
  durationFrames: number;
  /** Absent: by the clips that meet at the cut. */
  alignment?: TransitionAlignment;
  /** Custom alignment: the share of the length, 0 to 1, that lies before the cut. */
  customStart?: number;
}

/** What the commands for the default transition place. */
export interface TransitionDefaults {
  videoEffectId: string;
  audioEffectId: string;
  videoDurationSeconds: number;
  audioDurationSeconds: number;
  /** Of pictures, for who counts in frames; in place of the seconds. */
  videoDurationFrames?: number;
}

export function defaultTransitionSettings(): TransitionDefaults {
  return {
    videoEffectId: 'cross-dissolve',
    audioEffectId: 'constant-power',
    videoDurationSeconds: 1,
    audioDurationSeconds: 1,
  };
}

/** How many frames a default transition lasts, at least 1. */
export function usualLength(defaults: TransitionDefaults, kind: 'video' | 'audio', fps: number): number {
  const { videoDurationSeconds, audioDurationSeconds, videoDurationFrames } = defaults;
  if (kind === 'video' && videoDurationFrames !== undefined) return Math.max(1, Math.round(videoDurationFrames));
  return Math.max(1, Math.round((kind === 'video' ? videoDurationSeconds : audioDurationSeconds) * fps));
}

/** The clips on both sides of a cut. */
export interface CutClips {
  outgoing?: Clip;
  incoming?: Clip;
}

export function clipsAtCut(track: Track, frame: number): CutClips {
  const before = clipAt(track, frame - 1);
  const after = clipAt(track, frame);
  // Only where stored clips overlap can another one than the first end or start here.
  const endsHere = (clip: Clip) => clipEnd(clip) === frame;
  const startsHere = (clip: Clip) => clip.start === frame;
  return {
    outgoing: !before || endsHere(before) ? before : track.clips.find(endsHere),
    incoming: !after || startsHere(after) ? after : track.clips.find(startsHere),
  };
}

/** The transitions of a track that join nothing but the chosen clips: they go where these go. */
export const transitionsWithin = (track: Track, chosen: ReadonlySet<string>): Transition[] => track.transitions.filter(({ cutAt }) => {
  const { outgoing, incoming } = clipsAtCut(track, cutAt);
  return (outgoing ?? incoming) && [outgoing, incoming].every((clip) => !clip || chosen.has(clip.id));
});

/** The length for which the clips at a cut have room; 0 where there are none. */
export function roomForTransition({ outgoing, incoming }: CutClips, alignment: TransitionAlignment): number {
  if (!outgoing || !incoming) return (outgoing ?? incoming)?.duration ?? 0;
  if (alignment === 'start-at-cut') return incoming.duration;
  if (alignment === 'end-at-cut') return outgoing.duration;
  return 2 * Math.min(outgoing.duration, incoming.duration);
}

export function maxTransitionDuration(track: Track, cut: number, alignment: TransitionAlignment): number {
  return roomForTransition(clipsAtCut(track, cut), alignment);
}

export function transitionStart(
  cut: number,
  duration: number,
  alignment: TransitionAlignment,
  customStart = 0,
): number {
  switch (alignment) {
    case 'start-at-cut': return cut;
    case 'end-at-cut': return cut - duration;
    case 'custom': return Math.round(cut - duration * Math.max(0, Math.min(1, customStart)));
    default: return Math.round(cut - duration / 2);
  }
}

/** The start nearest the wished one at which a transition touches its cut and lies inside the clips there: else it would be seen in part. */
export function startInside({ outgoing, incoming }: CutClips, cut: number, duration: number, wished: number): number {
  const earliest = outgoing ? Math.max(outgoing.start, cut - duration) : cut;
  const latest = incoming ? Math.min(cut, clipEnd(incoming) - duration) : cut - duration;
  return Math.max(0, earliest, Math.min(latest, wished));
}

/** The wished length and the place that it takes, within the room at the cut. */
function placement(track: Track, cut: number, wished: number, alignment: TransitionAlignment, customStart?: number) {
  const clips = clipsAtCut(track, cut);
  const room = roomForTransition(clips, alignment) || Infinity;
  const duration = Math.max(1, Math.min(room, Math.round(wished)));
  return { alignment, duration, start: startInside(clips, cut, duration, transitionStart(cut, duration, alignment, customStart)) };
}

/** A new transition: what it shows, where it lies, and all else as usual. */
export const createTransition = (
  fields: Pick<Transition, 'effectId' | 'trackId' | 'kind' | 'start' | 'duration' | 'alignment' | 'side' | 'cutAt'> & Partial<Transition>,
): Transition => ({
  id: newId('tr'),
  params: {},
  startSlider: 0,
  endSlider: 100,
  showActualSources: false,
  borderWidth: 0,
  borderColor: '#000000',
  antiAliasQuality: 'off',
  reverse: false,
  ...fields,
});

const byCut = (a: Transition, b: Transition): number => a.cutAt - b.cutAt || a.start - b.start;

/**
 * Sorts a track's transitions. Where two of them meet in a short clip, they part in its middle: the picture would jump from the one
 * into the midst of the other.
 */
export function settleTransitions(track: Track): void {
  if (forReading(track.transitions).some((transition, i, all) => i > 0 && byCut(all[i - 1]!, transition) > 0)) track.transitions.sort(byCut);
  const plain = forReading(track.transitions);
  for (const [i, { start, cutAt }] of plain.entries()) {
    const before = plain[i - 1];
    const end = before ? before.start + before.duration : 0;
    // Both keep a frame. Of two at one cut only the first is seen.
    if (!before || before.cutAt === cutAt || end - start < 2) continue;
    const middle = Math.max(start, Math.min(end, Math.round((before.cutAt + cutAt) / 2)));
    const [ending, coming] = [track.transitions[i - 1]!, track.transitions[i]!];
    ending.duration -= end - middle;
    coming.duration -= middle - start;
    coming.start = middle;
  }
}

/** Between two clips a transition lies around their cut, on a clip alone within that. */
export const usualPlace = ({ outgoing, incoming }: CutClips): Pick<Transition, 'side' | 'alignment'> => (outgoing && incoming
  ? { side: 'both', alignment: 'center-at-cut' }
  : outgoing ? { side: 'outgoing', alignment: 'end-at-cut' } : { side: 'incoming', alignment: 'start-at-cut' });

/** Places a transition at a cut, in place of the one that is there. Nothing without a clip, a definition or access. */
export function applyTransition(sequence: Sequence, request: TransitionRequest): Transition | undefined {
  const track = trackById(sequence, request.trackId);
  const definition = getTransition(request.effectId);
  if (!track || track.locked || !definition) return undefined;
  const { cutAt } = request;
  const clips = clipsAtCut(track, cutAt);
  if (!clips.outgoing && !clips.incoming) return undefined;
  const { side, alignment } = usualPlace(clips);
  const transition = createTransition({
    effectId: definition.id,
    trackId: track.id,
    kind: definition.kind,
    ...placement(track, cutAt, request.durationFrames, request.alignment ?? alignment, request.customStart),
    side,
    params: defaultParamValues(definition),
    cutAt,
  });
  // Applied once more, it changes nothing.
  transition.id = track.transitions.find((other) => other.cutAt === cutAt)?.id ?? transition.id;
  track.transitions = [...track.transitions.filter((other) => other.cutAt !== cutAt), transition];
  settleTransitions(track);
  return transition;
}

/** What a default transition is at a cut of the track. */
export const usualTransition = ({ id, kind }: Track, cutAt: number, defaults: TransitionDefaults, fps: number): TransitionRequest => ({
  effectId: kind === 'video' ? defaults.videoEffectId : defaults.audioEffectId, trackId: id, cutAt, durationFrames: usualLength(defaults, kind, fps),
});

/** Joins the clips to those that they touch. */
export function applyDefaultTransitionsToClips(
  sequence: Sequence,
  ids: readonly string[],
  defaults: TransitionDefaults,
  fps: number,
): Transition[] {
  const chosen = new Set(ids);
  return onPlainTracks(sequence, (plain) => allTracks(plain).flatMap((track) => {
    const starts = new Set(track.clips.map((clip) => clip.start));
    const ends = new Set(track.clips.map(clipEnd));
    const edges = track.clips.filter((clip) => chosen.has(clip.id)).flatMap((clip) => [clip.start, clipEnd(clip)]);
    const cuts = [...new Set(edges)].filter((edge) => starts.has(edge) && ends.has(edge));
    return cuts.flatMap((cut) => applyTransition(plain, usualTransition(track, cut, defaults, fps)) ?? []);
  }));
}

/** One on a locked track stays as it is. */
function changeTransition(sequence: Sequence, id: string, change: (transition: Transition, track: Track) => void) {
  for (const track of allTracks(sequence)) {
    const transition = track.locked ? undefined : track.transitions.find((other) => other.id === id);
    if (!transition) continue;
    change(transition, track);
    settleTransitions(track);
    return;
  }
}

/** The share of a transition's length that lies before its cut: at another length a custom start keeps it. */
export const shareBeforeCut = ({ cutAt, start, duration }: Transition): number => (cutAt - start) / duration;

/** The start follows from the alignment. */
export function setTransitionDuration(sequence: Sequence, id: string, frames: number, customStart = 0): void {
  changeTransition(sequence, id, (transition, track) => {
    Object.assign(transition, placement(track, transition.cutAt, frames, transition.alignment, customStart));
    delete transition.movriShortened;
  });
}

export function setTransitionAlignment(
  sequence: Sequence,
  id: string,
  alignment: TransitionAlignment,
  customStart = 0,
): void {
  changeTransition(sequence, id, (transition, track) => {
    Object.assign(transition, placement(track, transition.cutAt, transition.duration, alignment, customStart));
  });
}

export function removeTransition(sequence: Sequence, id: string): void {
  changeTransition(sequence, id, (_transition, track) => {
    track.transitions = track.transitions.filter((other) => other.id !== id);
  });
}

/** The first transition that covers the frame. */
export const transitionAt = (track: Track, frame: number): Transition | undefined => itemAt(track.transitions, frame);
