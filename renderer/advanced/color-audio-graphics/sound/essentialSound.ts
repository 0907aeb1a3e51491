import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import type { Sequence } from '../../../../src/core/model/sequence';
import { createSequence } from '../../../../src/core/model/sequence';
import { measureFilm } from '../../../audio/exportSound';
import { loudnessNormalizeGain } from '../../../audio/loudness/meters';
import type { LoudnessReading } from '../../../audio/types';
import { isDucked, setDuckedLevels } from '../../../model/attributes/duckedLevels';
import { setClipSpeed } from '../../../model/reshaping/speed';
import { isLowered } from '../../../model/simple/ducking';
import { applyEdit } from '../../../model/store/edit';
import { isSame } from '../../../model/store/isSame';
import { clipEnd, clipNeighbours, findClip, openClips, placedClip } from '../../../model/timeline/lookup';
import { duck, duckingOf, fpsOf, generateDuckingKeyframes, typeOf } from '../../core/commands/ducking';
import { editSequence } from '../../core/commands/editSequence';
import { selectedClips } from '../../core/commands/subjects';
import type { AudioType, DuckingSettings, EssentialSoundState } from '../../core/state/sound';
import type { ProjectEdit } from '../../core/store/edits';
import { activeSequence, mutate, projectCheckpoint } from '../../core/store/edits';
import { tellFailure, toast } from '../../core/store/notices';
import { getState, set } from '../../core/store/store';
import { projectMixer } from '../../media/files';
import { buildEssentialSoundChain, isDescribed } from './chain';
import { readSound } from './readChain';

/** A clip of the open sequence. */
export function activeClip(clipId: string): Clip | undefined {
  const sequence = activeSequence();
  return sequence ? findClip(sequence, clipId) : undefined;
}

/** The same in an edit's sequence, unless it is locked. */
const openClip = (sequence: Sequence | null | undefined, clipId: string): Clip | undefined => (sequence ? openClips(sequence, [clipId])[0]?.clip : undefined);

/** Effects where the last described ones stood, or at the end. What stays as it was keeps its identity. */
function withChain(effects: readonly EffectInstance[], state: EssentialSoundState): EffectInstance[] {
  const isOld = (effect: EffectInstance) => isDescribed(effect, state.type);
  const described = effects.filter(isOld);
  const next = buildEssentialSoundChain(state).map((effect) => described.find((other) => isSame({ ...other, id: '' }, { ...effect, id: '' })) ?? effect);
  const first = effects.findIndex(isOld);
  const place = first < 0 ? effects.length : first;
  const others = (part: readonly EffectInstance[]) => part.filter((effect) => !isOld(effect));
  return [...others(effects.slice(0, place)), ...next, ...others(effects.slice(place))];
}

/** Gives a clip its type, and the effects that its description asks for in place of those of the last one. */
export const soundEdit = (clipId: string, state: EssentialSoundState): ProjectEdit => (_, sequence) => {
  const clip = openClip(sequence, clipId);
  if (!clip) return false;
  const effects = withChain(clip.effects, state);
  if (isSame(effects, clip.effects) && (clip.movriSound ?? null) === state.type) return false;
  clip.effects = effects;
  clip.movriSound = state.type ?? undefined;
  return true;
};

/** Remembers how a person described sounds, by the ids of their clips, and makes them so. */
export function applyEssentialSound(states: Readonly<Record<string, EssentialSoundState>>): void {
  set(({ essentialSound }) => ({ essentialSound: { ...essentialSound, ...states } }));
  const edits = Object.entries(states).map(([clipId, state]) => soundEdit(clipId, state));
  mutate(t('Duviviziv Uvavo'), (project, sequence) => edits.filter((edit) => edit(project, sequence)).length > 0);
}

/** The sounds that get a type together with a clip: with a selected one, all that are selected. */
export function soundsWith(clipId: string): string[] {
  const ids = selectedClips().filter(({ kind }) => kind === 'audio').map(({ id }) => id);
  return ids.includes(clipId) ? ids : [clipId];
}

/** Says what clips are, or that they are nothing in particular. Settings that their effects still show are kept. */
export function assignAudioType(clipId: string, type: AudioType | null): void {
  applyEssentialSound(Object.fromEntries(soundsWith(clipId).map((id) => [id, readSound(type, activeClip(id) ?? { effects: [] })])));
}

/**
 * Seconds from a clip's start that are measured, by when everybody in a talk has spoken and no song is soft any more, and what a clip is
 * brought to: LUFS, and dBTP that it stays below.
 */
const [MEASURED, TARGET, MOST_PEAK] = [300, -23, -1];

export const autoMatchGain = (measurement: Pick<LoudnessReading, 'integrated' | 'truePeak'>): number =>
  loudnessNormalizeGain(measurement, TARGET, MOST_PEAK);

/**
 * A film of the clip alone, in its own place. Music doesn't go down there for others: brought to its loudness under them, it would drown
 * them.
 */
export function aloneIn({ settings }: Sequence, clip: Clip): Sequence {
  const alone = createSequence(clip.name, settings, 0, 1);
  alone.audioTracks[0]!.clips = [clip];
  if (!isDucked(clip) && !isLowered(clip)) return alone;
  return applyEdit(alone, (draft) => setDuckedLevels(draft, draft.audioTracks[0]!.clips[0]!, []))!;
}

const oneDecimal = (value: number): string => (Number.isFinite(value) ? fixed(value, 1) : '−∞');

/** Measures a clip and answers by how many dB it should be louder; nothing when there is nothing to change. */
export async function measureClip(clipId: string): Promise<number | undefined> {
  const sequence = activeSequence();
  const clip = activeClip(clipId);
  if (!sequence || !clip) return undefined;
  if (!clip.enabled) {
    toast('warning', t('Nothing to measure on the audio tracks.'));
    return undefined;
  }
  const { session } = projectCheckpoint();
  const isThere = () => projectCheckpoint().session === session && activeClip(clipId) !== undefined;
  try {
    const film = { project: getState().project, sequence: aloneIn(sequence, clip) };
    const end = Math.min(clipEnd(clip), clip.start + Math.round(MEASURED * fpsOf(sequence)));
    const measurement = await measureFilm(projectMixer, film, clip.start, end);
    if (!isThere()) return undefined;
    const gainDb = Number(autoMatchGain(measurement).toFixed(1));
    toast(
      'success', t('Auto-match: {value}{gainDb} dB', { value: gainDb >= 0 ? '+' : '', gainDb: fixed(gainDb, 1) }),
      t('Measured {integrated} LUFS, true peak {truePeak} dBTP', { integrated: oneDecimal(measurement.integrated), truePeak: oneDecimal(measurement.truePeak) }),
    );
    return gainDb;
  } catch (error) {
    if (isThere()) tellFailure('Measuring a clip', error);
    return undefined;
  }
}

/**
 * Lets music last for some seconds at its own pitch. Only the clip changes: it ends where the next one begins. Music that makes room
 * for others does so in all its length.
 */
export function stretchMusicToDuration(clipId: string, targetSeconds: number): void {
  editSequence(t('Stretch Music to Duration'), (context) => {
    const placed = placedClip(context.sequence, clipId);
    if (placed?.track.kind !== 'audio') return false;
    const { clip, track } = placed;
    const wanted = Math.max(1, Math.round(targetSeconds * fpsOf(context.sequence)));
    const { next } = clipNeighbours(track, clip);
    const durationFrames = Math.min(wanted, (next?.start ?? Infinity) - clip.start);
    const result = setClipSpeed(context, [clipId], { durationFrames, maintainAudioPitch: true, linkedChange: false });
    const ducking = duckingOf(clip);
    if (ducking && !track.locked) duck(context.sequence, clip, ducking);
    return durationFrames < wanted ? { ...result, warnings: [t('The music ends where the next clip begins.')] } : result;
  });
}

/** Lowers a clip under the others of the types that are wanted. Answers the number of keyframes; 0 when there are no others, or it is locked. */
export function duckClip(clipId: string, ducking: DuckingSettings): number {
  const sequence = activeSequence();
  const ducked = openClip(sequence, clipId);
  const keyframes = sequence && ducked ? generateDuckingKeyframes(sequence, clipId, ducking, typeOf, fpsOf(sequence)) : [];
  // What made room for types that are no longer wanted comes back up.
  if (keyframes.length > 0 || (ducked && isDucked(ducked))) {
    mutate(t('Generate Ducking Keyframes'), (_, draft) => {
      const clip = openClip(draft, clipId);
      if (!draft || !clip) return false;
      duck(draft, clip, ducking);
      return true;
    });
  }
  return keyframes.length;
}

/** The same, and tells the person what came of it. */
export function writeDuckingKeyframes(clipId: string, ducking: DuckingSettings): void {
  const keys = duckClip(clipId, ducking);
  if (keys > 0) toast('success', t('Wrote {keys} ducking keyframes.', { keys }));
  else toast('warning', t('Nothing to duck against on the other audio tracks.'), t('Select the voices, and mark them as Dialogue first.'));
}

/** Lets a clip keep its own level. */
export function removeDuckingKeyframes(clipId: string): void {
  mutate(t('Remove Ducking Keyframes'), (_, draft) => {
    const clip = openClip(draft, clipId);
    return draft && clip && isDucked(clip) ? setDuckedLevels(draft, clip, []) : false;
  });
}

/** Lets a clip make room for others, or no longer. */
export const switchDucking = (clipId: string, ducking: DuckingSettings): void =>
  (ducking.enabled ? writeDuckingKeyframes(clipId, ducking) : removeDuckingKeyframes(clipId));
