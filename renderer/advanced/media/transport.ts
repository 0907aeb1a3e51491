import type { Course } from '../../model/time/course';
import { setPlayhead } from '../core/store/edits';
import { getState, set, subscribe } from '../core/store/store';
import { playerOf } from './playback/players';
import type { TargetName, TransportTarget } from './playback/targets';
import { transportTarget } from './playback/targets';

export { activeTransportTarget, transportTarget } from './playback/targets';
export type { TargetName, TransportTarget } from './playback/targets';

export interface PlayOptions {
  target?: TargetName;
  /** Frames that pass while one passes at normal speed; below 0 backwards. Absent: 1. */
  rate?: number;
  /** Absent: the playhead. */
  from?: number;
  /** Where it ends, exclusive; absent: at the film's end, backwards at its start. */
  stopAt?: number;
  /** Where it begins again while the monitors loop; absent: at the film's first frame. */
  loopFrom?: number;
}

/** The speeds of the shuttle keys, in their order. */
export const shuttleSpeeds = [-16, -8, -4, -2, -1, -0.5, 0, 0.5, 1, 2, 4, 8, 16];

/** Milliseconds that a film plays at least before it follows the playhead again: a hand may drag it. */
const FOLLOW_MS = 120;

/** What plays. */
interface Run {
  options: PlayOptions;
  name: TargetName;
  film: TransportTarget;
  course: Course;
  /** Where playing itself has put the playhead. */
  at: number;
  begun: number;
  /** Somebody else has moved the playhead: the film follows it soon. */
  following?: ReturnType<typeof setTimeout>;
}

let run: Run | undefined;

/** The program's playhead may lie behind the last clip, the source's on its last frame at most. */
function place(frame: number, name: TargetName): void {
  const { source } = getState();
  const target = name === 'source' ? transportTarget(name) : null;
  if (name === 'program') setPlayhead(frame);
  else if (target) set({ source: { ...source, playhead: Math.max(target.start, Math.min(Math.round(frame), target.end - 1)) } });
}

/** Moves a playhead. Ganged monitors move by the same number of frames. A film that plays goes on from there. */
export function seek(frame: number, name: TargetName = 'program'): void {
  const before = transportTarget(name)?.frame;
  if (before === undefined || !Number.isFinite(frame)) return;
  place(frame, name);
  const other = name === 'program' ? 'source' : 'program';
  const ganged = getState().monitor.gang ? transportTarget(other) : null;
  if (ganged) place(ganged.frame + transportTarget(name)!.frame - before, other);
}

/** Moves the program's playhead while a hand drags it, and lets that moment be heard. */
export function scrub(frame: number): void {
  seek(frame);
  const { playhead, prefs } = getState();
  if (!run && prefs.audio.playAudioWhileScrubbing) void playerOf('program').scrubAudio(playhead);
}

/** Whether a target plays. Components read `playback` in the state. */
export const isPlaying = (name: TargetName): boolean => run?.name === name;

/** The way through a target; nothing where it is over before it begins. */
function courseOf(target: TransportTarget, { rate = 1, from = target.frame, stopAt, loopFrom = target.start }: PlayOptions): Course | undefined {
  if (rate < 0) {
    const end = Math.max(target.start, stopAt ?? target.start);
    return from > end ? { start: Math.min(from, target.end), end, rate } : undefined;
  }
  const end = Math.min(target.end, stopAt ?? target.end);
  if (!getState().monitor.loop || loopFrom >= end) return from < end ? { start: Math.max(target.start, from), end, rate } : undefined;
  return { start: from < end ? Math.max(target.start, from) : loopFrom, end, rate, loopFrom };
}

/** Plays a target until its end, until it is stopped, or until something else is to be played. */
export function play(options: PlayOptions = {}): void {
  stop();
  const { target: name = 'program', rate = 1 } = options;
  const film = transportTarget(name);
  if (!film || film.end <= film.start || rate === 0 || !Number.isFinite(rate)) return;
  const course = courseOf(film, options);
  // Before a mark, the last frame that was played stays in sight.
  const rest = (end: number) => seek(options.stopAt === undefined || rate < 0 ? end : end - 1, name);
  if (!course) {
    rest(rate < 0 ? film.start : Math.min(film.end, options.stopAt ?? film.end));
    return;
  }
  seek(course.start, name);
  set({ playback: { playing: true, rate, target: name } });
  const own: Run = { options, name, film, course, at: transportTarget(name)!.frame, begun: performance.now() };
  run = own;
  const follow = (frame: number) => {
    if (run !== own || own.following) return;
    own.at = frame;
    seek(frame, name);
  };
  void playerOf(name).play(course, follow).then(() => {
    if (run !== own || own.following) return;
    stop();
    rest(course.end);
  });
}

/** Ends playing. The playhead stays. */
export function stop(): void {
  if (!run) return;
  const { name, following } = run;
  clearTimeout(following);
  run = undefined;
  playerOf(name).stop();
  set(({ playback }) => ({ playback: { ...playback, playing: false, rate: 0 } }));
}

export const toggle = (target: TargetName = 'program'): void => (isPlaying(target) ? stop() : play({ target }));

/** Plays one step faster to the right, or to the left. Between them it stands. */
export function shuttle(step: 1 | -1, target: TargetName = 'program'): void {
  const at = shuttleSpeeds.indexOf(isPlaying(target) ? getState().playback.rate : 0);
  const next = (at < 0 ? shuttleSpeeds.indexOf(0) : at) + step;
  const rate = shuttleSpeeds[Math.max(0, Math.min(shuttleSpeeds.length - 1, next))]!;
  if (rate === 0) stop();
  else play({ target, rate });
}

/** Plays what is marked, with loop on again and again. */
export function playInToOut(name: TargetName = 'program'): void {
  const target = transportTarget(name);
  if (!target) return;
  const from = Math.max(target.start, target.inPoint ?? target.start);
  const stopAt = Math.min(target.end, target.outPoint ?? target.end);
  if (from < stopAt) play({ target: name, from, stopAt, loopFrom: from });
  else stop();
}

export const playToOut = (name: TargetName = 'program'): void => play({ target: name, stopAt: transportTarget(name)?.outPoint ?? undefined });

/** Plays some seconds around the playhead, or around the cut that is being trimmed, as the preferences have it. */
export function playAround(name: TargetName = 'program'): void {
  const target = transportTarget(name);
  if (!target) return;
  const { prefs, trimMode } = getState();
  const [at, before, after] = trimMode && name === 'program'
    ? [trimMode.cutAt, prefs.trim.dynamicTrimmingPreroll, prefs.trim.dynamicTrimmingPostroll]
    : [target.frame, prefs.playback.preroll, prefs.playback.postroll];
  const framesIn = (seconds: number) => Math.round(seconds * target.rate.num / target.rate.den);
  const from = Math.max(target.start, at - framesIn(before));
  play({ target: name, from, stopAt: at + framesIn(after), loopFrom: from });
}

/** Goes on from where the playhead is now, once a hand that drags it gives the decoders time. */
function goOn(own: Run): void {
  clearTimeout(own.following);
  own.following = setTimeout(() => {
    if (run === own) play({ ...own.options, from: undefined });
  }, Math.max(0, own.begun + FOLLOW_MS - performance.now()));
}

// Whoever moves the playhead takes the film that plays along. Another film, or another rate, ends it.
subscribe(() => {
  if (!run) return;
  const { name, film, course, at, options } = run;
  const target = transportTarget(name);
  const isSame = target?.id === film.id && target.rate.num === film.rate.num && target.rate.den === film.rate.den;
  if (!isSame || !getState().playback.playing) {
    stop();
    return;
  }
  if (target.frame !== at) {
    run.at = target.frame;
    goOn(run);
    return;
  }
  // The film has another end, or loops now.
  const now = courseOf(target, { ...options, from: course.start });
  if (now?.end !== course.end || now.loopFrom !== course.loopFrom) goOn(run);
});
