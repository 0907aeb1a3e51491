import { t } from '../../../../packages/app-core/i18n/translator';
import type { AnimatedParam, Keyframe, StoredParam } from '../../../../src/core/model/animation';
import { staticParam } from '../../../../src/core/model/animation';
import type { Clip } from '../../../../src/core/model/clip';
import { interpolateKeyframes, isAnimatedParam } from '../../../../src/core/model/keyframes';
import type { Sequence } from '../../../../src/core/model/sequence';
import { recordPoint, thinnedPoints } from '../../../audio/mix/automation';
import { fixedEffectOf, storedFixedEffect } from '../../../model/attributes/clipEffects';
import { clipLevel, setClipLevel, stillValue, withStillValue } from '../../../model/attributes/clipLevel';
import { clipAt, findClip, trackById } from '../../../model/timeline/lookup';
import { duck, duckingOf } from '../../core/commands/ducking';
import type { ProjectEdit } from '../../core/store/edits';
import { activeSequence, mutate, previewEdit } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';

const isMoving = (stored: StoredParam | undefined): stored is AnimatedParam => isAnimatedParam(stored) && stored.animated;

/** The keyframes with that of a hand at a time. While the film plays, what was heard before the movement stays as it was. */
function recorded(keyframes: readonly Keyframe[], time: number, value: number, since?: number): Keyframe[] {
  const isBeginning = getState().playback.playing && since === undefined && time > 0 && keyframes.length > 0;
  return recordPoint(isBeginning ? recordPoint(keyframes, time - 1, Number(interpolateKeyframes(keyframes, time - 1))) : keyframes, time, value, since);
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

/** A setting of a clip's sound that a hand can ride. */
interface RiddenSetting {
  undo: string;
  of(clip: Clip): StoredParam;
  write(clip: Clip, value: StoredParam, sequence: Sequence): void;
}

/** Music that makes room for others does so from its new level, unless it was its keyframes that a hand recorded. */
function writeLevel(clip: Clip, level: StoredParam, sequence: Sequence): void {
  const ducking = stillValue(level) === stillValue(clipLevel(clip)) ? undefined : duckingOf(clip);
  setClipLevel(sequence, clip, level);
  if (ducking) duck(sequence, clip, ducking);
}

export const RIDDEN = {
  level: { undo: t('Clip Volume'), of: clipLevel, write: writeLevel },
  balance: {
    undo: t('Clip Pan'),
    of: (clip) => fixedEffectOf(clip, 'panner')?.params.balance ?? staticParam(0),
    write: (clip, balance) => { storedFixedEffect(clip, 'panner').params.balance = balance; },
  },
} satisfies Record<string, RiddenSetting>;

/** What a hand does with a clip's fader or its pan, from the press until it lets go: one step, of which the film is heard on the way. */
export class ClipRide {
  /** `from`, `to`: the earliest and the latest time that it reached, also where a range plays again and again. */
  private ridden: { clipId: string; from: number; to: number; time: number; stored: StoredParam } | undefined;
  /** Where the hand is, on whatever clip. */
  private hand: number | undefined;
  /** Whether a movement was to be recorded on a clip without keyframes, of which only its end is kept. */
  private isMissed = false;

  constructor(private readonly trackId: string, private readonly setting: RiddenSetting) {}

  /** Moves the setting of the clip under the playhead, which may be another one by now. */
  move(value: number, isRecording: boolean): void {
    const here = clipHere(this.trackId);
    if (this.ridden && this.ridden.clipId !== here?.clip.id) this.leaveClip(true);
    const isStill = value === this.hand;
    this.hand = value;
    if (!here) return;
    const { clip, time } = here;
    const before = this.ridden;
    const stored = before?.stored ?? this.setting.of(clip);
    const records = isRecording && isMoving(stored);
    // A hand that only stays leaves the clips that come under it as they are.
    if ((isStill || (!before && value === stillValue(stored))) && !(records && time !== before?.time)) return;
    this.isMissed ||= isRecording && !records && getState().playback.playing;
    const since = getState().playback.playing && before && before.time < time ? before.time : undefined;
    const { from, to } = before ?? { from: time, to: time };
    this.ridden = {
      clipId: clip.id, from: Math.min(from, time), to: Math.max(to, time), time,
      stored: records ? { ...stored, keyframes: recorded(stored.keyframes ?? [], time, value, since) } : withStillValue(stored, value),
    };
    previewEdit(this.edit());
  }

  /** Keeps what was moved, or drops it. */
  end(isKept: boolean): void {
    this.hand = undefined;
    this.leaveClip(isKept);
    if (this.isMissed && isKept) toast('warning', t('Nothing was recorded: this clip has no keyframes yet. Turn on the stopwatch in Effect Controls first.'));
    this.isMissed = false;
  }

  private leaveClip(isKept: boolean): void {
    if (this.ridden && isMoving(this.ridden.stored) && getState().prefs.audio.linearKeyframeThinning) {
      const { from, to, stored } = this.ridden;
      this.ridden.stored = { ...stored, keyframes: thinnedPoints(stored.keyframes ?? [], from, to) };
    }
    const edit = this.edit();
    this.ridden = undefined;
    if (!edit || !isKept || !mutate(this.setting.undo, edit)) previewEdit(null);
  }

  private edit(): ProjectEdit | null {
    const { ridden, setting } = this;
    return ridden ? clipEdit(ridden.clipId, (clip, sequence) => setting.write(clip, ridden.stored, sequence)) : null;
  }
}
