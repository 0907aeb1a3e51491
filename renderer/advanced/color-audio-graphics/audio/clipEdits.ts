import { t } from '../../../../packages/app-core/i18n/translator';
import type { AnimatedParam, StoredParam } from '../../../../src/core/model/animation';
import type { Clip } from '../../../../src/core/model/clip';
import { isAnimatedParam } from '../../../../src/core/model/keyframes';
import type { Sequence } from '../../../../src/core/model/sequence';
import { recordPoint, thinnedPoints } from '../../../audio/mix/automation';
import { fixedEffectOf, storedFixedEffect } from '../../../model/editing/clipEffects';
import { clipLevel, setClipLevel, stillValue, withStillValue } from '../../../model/editing/clipLevel';
import { clipAt, findClip, trackById } from '../../../model/timeline/lookup';
import type { ProjectEdit } from '../../core/store/edits';
import { activeSequence, mutate, previewEdit } from '../../core/store/edits';
import { getState } from '../../core/store/store';

const isMoving = (stored: StoredParam | undefined): stored is AnimatedParam => isAnimatedParam(stored) && stored.animated;

/** A parameter after a control was moved: its keyframe at a time, if that is given and it has keyframes, else the value by itself. */
function moved(stored: StoredParam | undefined, value: number, time?: number, since?: number): StoredParam {
  return isMoving(stored) && time !== undefined
    ? { ...stored, keyframes: recordPoint(stored.keyframes ?? [], time, value, since) }
    : withStillValue(stored, value);
}

/** The clip of a track under the playhead, and the playhead from its start on. Nothing while the track is locked. */
function clipHere(trackId: string): { clip: Clip; time: number } | undefined {
  const sequence = activeSequence();
  const track = sequence && trackById(sequence, trackId);
  const { playhead } = getState();
  const clip = track && !track.locked ? clipAt(track, playhead) : undefined;
  return clip ? { clip, time: playhead - clip.start } : undefined;
}

const clipEdit = (clipId: string, edit: (clip: Clip, sequence: Sequence) => void): ProjectEdit => (_, sequence) => {
  const clip = sequence && findClip(sequence, clipId);
  if (!clip) return false;
  edit(clip, sequence);
  return true;
};

/** What a hand does with a clip's fader, from the press until it lets go: one step, of which the film is heard on the way. */
export class LevelRide {
  private ridden: { clipId: string; began: number; time: number; value: number; level: StoredParam } | undefined;

  constructor(private readonly trackId: string) {}

  /** Moves the level of the clip under the playhead, which may be another one by now. */
  move(value: number, isRecording: boolean): void {
    const here = clipHere(this.trackId);
    if (this.ridden && this.ridden.clipId !== here?.clip.id) this.end(true);
    if (!here) return;
    const { clip, time } = here;
    const before = this.ridden;
    const level = before?.level ?? clipLevel(clip);
    const records = isRecording && isMoving(level);
    if (value === (before?.value ?? stillValue(level)) && !(records && time !== before?.time)) return;
    const since = getState().playback.playing && before && before.time < time ? before.time : undefined;
    this.ridden = { clipId: clip.id, began: before?.began ?? time, time, value, level: moved(level, value, records ? time : undefined, since) };
    previewEdit(this.edit());
  }

  /** Keeps what was moved, or drops it. */
  end(isKept: boolean): void {
    if (this.ridden && isMoving(this.ridden.level) && getState().prefs.audio.linearKeyframeThinning) {
      const { began, time, level } = this.ridden;
      this.ridden.level = { ...level, keyframes: thinnedPoints(level.keyframes ?? [], began, time) };
    }
    const edit = this.edit();
    this.ridden = undefined;
    if (!edit || !isKept || !mutate(t('Clip Volume'), edit)) previewEdit(null);
  }

  private edit(): ProjectEdit | null {
    const { ridden } = this;
    return ridden ? clipEdit(ridden.clipId, (clip, sequence) => setClipLevel(sequence, clip, ridden.level)) : null;
  }
}

export const clipBalance = (clip: Clip | undefined): StoredParam | undefined => clip && fixedEffectOf(clip, 'panner')?.params.balance;

/** Moves the balance of the clip under the playhead. */
export function balanceEdit(trackId: string, isRecording: boolean): (value: number) => ProjectEdit {
  const here = clipHere(trackId);
  return (value) => (here
    ? clipEdit(here.clip.id, (clip) => {
        const { params } = storedFixedEffect(clip, 'panner');
        params.balance = moved(params.balance, value, isRecording ? here.time : undefined);
      })
    : () => false);
}
