import { setPlayhead } from '../core/store/edits';
import { getState, set, subscribe } from '../core/store/store';
import { playerOf } from './playback/players';
import type { TargetName, TransportTarget } from './playback/targets';
import { transportTarget } from './playback/targets';

export { activeTransportTarget, transportTarget } from './playback/targets';
export type { TargetName, TransportTarget } from './playback/targets';

export interface PlayOptions {
  target?: TargetName;
  /** Absent: the playhead. */
  from?: number;
  /** Exclusive; absent: the end of the film. */
  stopAt?: number;
  /** Where playing begins again while the monitors loop; absent: the film's first frame. */
  loopFrom?: number;
}

/** What plays. */
interface Run extends PlayOptions, Pick<TransportTarget, 'id' | 'rate'> {
  target: TargetName;
  /** Where the playhead was put last by playing itself. */
  at: number;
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
export const isPlaying = (name: TargetName): boolean => run?.target === name;

/** Plays a target until its end, until it is stopped, or until something else is to be played. */
export function play(options: PlayOptions = {}): void {
  stop();
  const { target: name = 'program', stopAt = Infinity, loopFrom } = options;
  const target = transportTarget(name);
  if (!target || target.end <= target.start) return;
  const end = Math.min(target.end, stopAt);
  let from = Math.max(target.start, Math.min(options.from ?? target.frame, target.end));
  if (from >= end && getState().monitor.loop) from = loopFrom ?? target.start;
  const own: Run = { ...options, target: name, id: target.id, rate: target.rate, at: from };
  seek(from, name);
  set({ playback: { playing: true, rate: 1, target: name } });
  run = own;
  const follow = (frame: number) => {
    if (run !== own) return;
    own.at = frame;
    seek(frame, name);
  };
  void playerOf(name).play(from, end, follow).then(() => {
    if (run !== own) return;
    if (getState().monitor.loop) play({ ...options, from: loopFrom ?? target.start });
    else {
      stop();
      seek(end, name);
    }
  });
}

/** Ends playing. The playhead stays. */
export function stop(): void {
  if (!run) return;
  const { target } = run;
  run = undefined;
  playerOf(target).stop();
  set(({ playback }) => ({ playback: { ...playback, playing: false, rate: 0 } }));
}

export const toggle = (target: TargetName = 'program'): void => (isPlaying(target) ? stop() : play({ target }));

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

/** Plays some seconds around the playhead, as the preferences have it. */
export function playAround(name: TargetName = 'program'): void {
  const target = transportTarget(name);
  if (!target) return;
  const { preroll, postroll } = getState().prefs.playback;
  const framesIn = (seconds: number) => Math.round(seconds * target.rate.num / target.rate.den);
  const from = Math.max(target.start, target.frame - framesIn(preroll));
  play({ target: name, from, stopAt: target.frame + framesIn(postroll), loopFrom: from });
}

// Whoever moves the playhead takes the film that plays along. Another film, or another rate, ends it.
subscribe(() => {
  if (!run) return;
  const { target: name, id, rate, at } = run;
  const target = transportTarget(name);
  const isSame = target?.id === id && target.rate.num === rate.num && target.rate.den === rate.den;
  if (!isSame || !getState().playback.playing) stop();
  else if (target.frame !== at) play({ ...run, from: target.frame });
});
