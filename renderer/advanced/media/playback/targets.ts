import type { Rational } from '../../../../src/core/time/rational';
import type { Film } from '../../../audio/soundMixer';
import { sequenceDuration } from '../../../model/timeline/lookup';
import type { AppState } from '../../core/store/appState';
import { activeOf, shownProject } from '../../core/store/edits';
import { marksOfItem } from '../../core/store/monitors';
import { getState } from '../../core/store/store';
import { sourceFilm } from './sourceFilm';

/** What has a playhead: the active sequence, or the clip in the source monitor. */
export type TargetName = 'program' | 'source';

/** What a monitor shows and the transport plays. Positions are frames of its film. */
export interface TransportTarget {
  /** Of the sequence or the item. */
  id: string;
  film: Film;
  rate: Rational;
  frame: number;
  /** The first frame: a subclip begins where its file has it. */
  start: number;
  /** Exclusive. */
  end: number;
  inPoint: number | null;
  outPoint: number | null;
}

function programTarget(state: AppState): TransportTarget | null {
  const project = shownProject(state);
  const sequence = activeOf(project);
  if (!sequence) return null;
  const { id, settings: { timebase }, inPoint, outPoint } = sequence;
  return {
    id, film: { project, sequence }, rate: timebase, frame: state.playhead, start: 0, end: sequenceDuration(sequence), inPoint, outPoint,
  };
}

function sourceTarget(state: AppState): TransportTarget | null {
  const { itemId, playhead } = state.source;
  const project = shownProject(state);
  const item = project.items[itemId ?? ''];
  if (!item) return null;
  const film = sourceFilm(project, item);
  const [start, end] = [item.subclipIn ?? 0, sequenceDuration(film.sequence)];
  if (end <= start) return null;
  const frame = Math.max(start, Math.min(playhead, end - 1));
  return { id: item.id, film, rate: film.sequence.settings.timebase, frame, start, end, ...marksOfItem(itemId, state) };
}

/** Null when there is nothing to play: no sequence is open, or no clip is in the source monitor. */
export const transportTarget = (name: TargetName, state: AppState = getState()): TransportTarget | null =>
  (name === 'source' ? sourceTarget : programTarget)(state);

/** The target that keys and commands mean: that of the monitor in use. */
export const activeTransportTarget = (): TargetName => (getState().focusedPanel === 'source-monitor' ? 'source' : 'program');
