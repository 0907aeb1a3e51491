import { t } from '../../../../packages/app-core/i18n/translator';
import { audioEffectById } from '../../../../src/core/catalogue/effectRegistry';
import { createEffectInstance } from '../../../../src/core/model/effects';
import { newId } from '../../../../src/core/model/ids';
import { interpolateKeyframes } from '../../../../src/core/model/keyframes';
import type { Track } from '../../../../src/core/model/sequence';
import { isAutomationWriteMode, thinnedPoints, writeAutomationPoint } from '../../../audio/mix/automation';
import { forReading } from '../../../model/timeline/reading';
import { onTrack } from '../../core/commands/onTrack';
import type { ProjectEdit } from '../../core/store/edits';
import { activeSequence, adjustProject, mutate, previewEdit } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';

/** How many effects and how many sends a strip has room for. */
export const SLOTS = [0, 1, 2, 3, 4];

/** What a control of a value does that makes no step: the film follows the hand, and is changed once. */
export const adjusted = <Value>(editTo: (value: Value) => ProjectEdit) => ({
  onPreview: (value: Value | null) => previewEdit(value === null ? null : editTo(value)),
  onCommit: (value: Value) => {
    adjustProject(editTo(value));
    previewEdit(null);
  },
});

/** Fills a slot, or takes it out of the list: those after it move up. Slots before it that were never filled stay empty. */
function fillSlot<Entry>(slots: readonly (Entry | null | undefined)[], slot: number, entry: Entry | undefined): (Entry | null)[] {
  const filled = Array.from({ length: Math.max(slots.length, entry ? slot + 1 : 0) }, (_, at) => slots[at] ?? null);
  if (entry) filled[slot] = entry;
  else filled.splice(slot, 1);
  return filled;
}

/** Puts a new effect into a slot; without an id it is emptied. */
export function setInsert(trackId: string, slot: number, effectId: string): void {
  const definition = audioEffectById(effectId);
  if (effectId && !definition) return;
  mutate(t('Track Insert'), onTrack(trackId, (track) => {
    track.inserts = fillSlot(track.inserts ?? [], slot, definition && createEffectInstance(definition));
  }));
}

/** Sends the track to a submix as well; without an id the slot is emptied. */
export function setSend(trackId: string, slot: number, submixId: string): void {
  const send = submixId ? { id: newId('send'), submixId, level: 0, pan: 0, prefader: false, enabled: true } : undefined;
  mutate(t('Track Send'), onTrack(trackId, (track) => { track.sends = fillSlot(track.sends ?? [], slot, send); }));
}

export const sendLevelEdit = (trackId: string, slot: number) => (level: number): ProjectEdit => onTrack(trackId, (track) => {
  const send = track.sends?.[slot];
  if (!send) return false;
  send.level = level;
  return true;
});

/** How loud the track is heard at a frame, in dB. */
function levelAt({ keyframes, volumeDb }: Track, frame: number): number {
  const points = keyframes?.volume;
  return points?.length ? Number(interpolateKeyframes(points, frame)) : volumeDb ?? 0;
}

/**
 * Sets a track's level as a hand on its fader does, and records it at the playhead while its mode says so. `since`: what the
 * call before has answered while the hand holds on.
 */
export function setTrackLevel(trackId: string, level: number, since?: number): number {
  const { playhead, playback } = getState();
  const track = activeSequence()?.audioTracks.find(({ id }) => id === trackId);
  if (!track) return playhead;
  const isRecording = isAutomationWriteMode(track.automationMode ?? 'read');
  const isMoved = track.volumeDb !== level;
  if (isMoved || (isRecording && since !== playhead)) {
    adjustProject(onTrack(trackId, (draft) => {
      // What was heard before a movement stays as it was, also where a loop begins anew under the hand, and where a quick one moves on
      // within its first frame.
      const isBeginning = since === undefined || since > playhead || (since === playhead && isMoved);
      if (playback.playing && playhead > 0 && isBeginning) {
        writeAutomationPoint(draft, 'volume', playhead - 1, levelAt(forReading(draft), playhead - 1));
      }
      draft.volumeDb = level;
      writeAutomationPoint(draft, 'volume', playhead, level, { since: playback.playing && since !== undefined && since < playhead ? since : undefined });
    }));
  }
  // What is still to come was recorded earlier: the hand is heard instead.
  if (isRecording && playback.playing && (isMoved || since === undefined)) {
    previewEdit(onTrack(trackId, (draft) => {
      draft.volumeDb = level;
      delete draft.keyframes?.volume;
    }));
  }
  return playhead;
}

/** What a hand on a fader has recorded: between which frames, and the track from before. */
export interface TrackRide {
  from: number;
  to: number;
  before: Pick<Track, 'volumeDb' | 'keyframes'>;
}

/**
 * Makes one step of a movement that was recorded, so that undo brings back what it was recorded over. Leaves out of it what lies
 * on a straight line, unless somebody wants every point. One that isn't kept leaves the track as it was. Tells a person when an
 * earlier one is heard instead.
 */
export function endTrackLevel(trackId: string, { from, to, before }: TrackRide, isKept: boolean): void {
  const { prefs } = getState();
  const track = activeSequence()?.audioTracks.find(({ id }) => id === trackId);
  const points = track?.keyframes?.volume;
  if (!track || !points?.length) return;
  const { automationMode = 'read' } = track;
  if (automationMode === 'read' && isKept && track.volumeDb !== before.volumeDb) {
    toast('warning', t('{name} plays the movement that was recorded, not this level. Choose “{touch}” to record another one, or “{off}” to hear the fader alone.', {
      name: track.name, touch: t('Touch'), off: t('Off'),
    }));
  }
  if (!isAutomationWriteMode(automationMode)) return;
  const edit = ({ volumeDb, keyframes }: TrackRide['before']) => onTrack(trackId, (draft) => { Object.assign(draft, { volumeDb, keyframes }); });
  // The very same records as before, or undo would take them for later changes and leave them.
  adjustProject(edit(before));
  if (!isKept) return;
  const volume = prefs.audio.linearKeyframeThinning ? thinnedPoints(points, from, to) : points;
  mutate(t('Track Automation'), edit({ ...track, keyframes: { ...track.keyframes, volume } }));
}
