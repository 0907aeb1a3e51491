import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Clip, Marker } from '../../../../../src/core/model/clip';
import type { Project } from '../../../../../src/core/model/project';
import type { Sequence, Track } from '../../../../../src/core/model/sequence';
import type { Transition } from '../../../../../src/core/model/transitions';
import { dbToGain } from '../../../../audio/kernels/levels';
import { sourceSpeed } from '../../../../audio/mix/sourcePath';
import { fileSpeed } from '../../../../model/time/itemTime';
import { pieceStart } from '../../../../model/time/clipSpeed';
import { nestedSequenceOf } from '../../../../model/time/shownClip';
import { atEvenSpeed, hasSpeedRamp } from '../../../../model/time/speedRamp';
import { clipEnd, shownMarkers } from '../../../../model/timeline/lookup';
import { effectsLeftBehind, steadyGainDb, trackEffectsLeftBehind, volumeFades } from '../../shared/clipLevel';
import type { FittedTransitions, Segment, TransitionFit } from '../../shared/fitTransitions';
import { fitTransitions, segmentsOf } from '../../shared/fitTransitions';
import type { AafObject } from '../objects/aafObject';
import type { AafExport, SlotReference, TrackData } from './aafExport';
import type { FileItem, MasterMob } from './masterMobs';
import { MasterMobs } from './masterMobs';

/** Transitions that AAF has by another name. */
const DISSOLVES = ['cross-dissolve', 'constant-power', 'constant-gain', 'exponential-fade'];

const isPlaying = ({ speed }: Clip, rate: number): boolean => rate === 1 && !speed.reverse;

/** A marker's text as other programs show it. */
export const markerText = ({ name, comment }: Marker): string => [name, comment].filter(Boolean).join(': ');

/** Writes the tracks of a sequence as segments of its composition. */
export class TrackWriter {
  /** Clips that went out with their media. */
  clips = 0;
  private readonly masters: MasterMobs;
  private toldOfChannels = false;

  constructor(private readonly file: AafExport, private readonly project: Project, private readonly sequence: Sequence) {
    this.masters = new MasterMobs(file);
  }

  write(track: Track, slotId: number): AafObject {
    const data: TrackData = track.kind === 'video' ? 'Picture' : 'Sound';
    const fits = fitTransitions(this.project, this.sequence, track);
    this.noteTransitions(fits);
    const segments = segmentsOf(track.clips, fits.fitted);
    const placed = new Set(segments.map(({ clip }) => clip));
    for (const clip of track.clips) {
      if (!placed.has(clip)) this.file.note(t('Overlapping clip: {name}', { name: this.nameOf(clip) }), clip, slotId);
    }
    const components = segments.flatMap((segment) => {
      const { clip, gap, joint } = segment;
      const played = [
        ...gap > 0 ? [this.file.component('Filler', data, gap)] : [],
        ...joint ? [this.buildAafTransition(joint.transition, data, joint.fit)] : [],
        this.segmentOf(segment, track, data, slotId),
      ];
      for (const marker of shownMarkers(clip)) {
        this.file.mark({ ...marker, start: clip.start + marker.start }, markerText(marker), slotId);
      }
      return played;
    });
    for (const fade of fits.fades) this.file.note(t('Fade: {name}', { name: fade.effectId }), fade, slotId);
    const last = segments.at(-1);
    if (last) this.noteTrackEffects(track, slotId);
    return this.file.component('Sequence', data, last ? clipEnd(last.clip) : 0).vector('Components', components);
  }

  private noteTrackEffects(track: Track, slotId: number): void {
    const effects = trackEffectsLeftBehind(track, this.sequence);
    if (effects.length > 0) this.file.note(t('Effects on {clip}: {list}', { clip: track.name, list: effects.join(', ') }), { start: 0, duration: 0 }, slotId);
  }

  private noteTransitions({ fitted, shortened, dropped }: FittedTransitions): void {
    for (const transition of dropped) {
      const time = String(transition.cutAt);
      this.file.note(t('Dissolve at {time} left as a cut (no media beyond the clips)', { time }), transition);
    }
    for (const transition of shortened) {
      const values = { time: String(transition.cutAt), frames: String(fitted.get(transition)!.length) };
      this.file.note(t('Dissolve at {time} shortened to {frames} frames (not enough media beyond the clips)', values), transition);
    }
  }

  private buildAafTransition(transition: Transition, data: TrackData, { length, before }: TransitionFit): AafObject {
    const { effectId } = transition;
    if (!DISSOLVES.includes(effectId)) this.file.note(t('Transition: {name}', { name: effectId }), transition);
    const operation = this.file.operation(data, length, data === 'Picture' ? 'VideoDissolve' : 'MonoAudioDissolve');
    return this.file.component('Transition', data, length).set('CutPoint', before).strong('OperationGroup', operation);
  }

  private nameOf(clip: Clip): string {
    return clip.name || (this.project.items[clip.itemId ?? '']?.name ?? '');
  }

  private segmentOf(segment: Segment, track: Track, data: TrackData, slotId: number): AafObject {
    const { clip, before, after } = segment;
    const { file, project } = this;
    const length = clip.duration + before + after;
    const item = project.items[clip.itemId ?? ''];
    const name = this.nameOf(clip);
    if (!item?.media?.path || nestedSequenceOf(project, clip) !== undefined) {
      file.note(this.leftOut(clip, name), clip, slotId);
      return file.component('Filler', data, length);
    }
    this.clips += 1;
    const master = this.masters.buildMasterMob(item as FileItem);
    const source = slotFor(master, clip, data);
    if (!source) return file.component('Filler', data, length);
    const played = this.playedClip(segment, item as FileItem, data, source);
    if (data === 'Sound') this.noteChannels(clip, master, slotId);
    this.noteSimplified(clip, name, slotId);
    const gain = data === 'Sound' ? steadyGainDb(clip, track) : 0;
    if (gain === 0) return played;
    return file.operation('Sound', length, 'MonoAudioGain')
      .vector('InputSegments', [played])
      .addTo('Parameters', file.parameter('Amplitude', dbToGain(gain)));
  }

  private leftOut(clip: Clip, name: string): string {
    if (clip.multicam) return t('Multi-camera clip: {name}', { name });
    const isGenerated = nestedSequenceOf(this.project, clip) === undefined;
    return isGenerated ? t('Generated clip: {name}', { name }) : t('Nested sequence: {name}', { name });
  }

  private noteSimplified(clip: Clip, name: string, slotId: number): void {
    const { file } = this;
    if (clip.frameHold && clip.kind !== 'audio') file.note(t('Frame hold: {name}', { name }), clip, slotId);
    if (hasSpeedRamp(clip)) file.note(t('Speed ramp: {name}', { name }), clip, slotId);
    const { fadeIn, fadeOut } = volumeFades(clip);
    if (fadeIn > 0 || fadeOut > 0) file.note(t('Fade: {name}', { name }), clip, slotId);
    const effects = effectsLeftBehind(clip).map((effect) => effect.name || effect.effectId);
    if (effects.length > 0) file.note(t('Effects on {clip}: {list}', { clip: name, list: effects.join(', ') }), clip, slotId);
  }

  /** A track holds one channel. Told once: nearly all sound has two. */
  private noteChannels(clip: Clip, { sound }: MasterMob, slotId: number): void {
    if (this.toldOfChannels || Math.min(sound.length, clip.channelMap?.length ?? sound.length) < 2) return;
    this.toldOfChannels = true;
    this.file.note(t('Clips refer to the first channel of their sound; the others are in the master clips'), clip, slotId);
  }

  /** The part of the file that a clip plays, with what the transitions need of it, at its speed. */
  private playedClip({ clip: ownClip, before, after }: Segment, item: FileItem, data: TrackData, source: SlotReference): AafObject {
    const { file } = this;
    const clip = atEvenSpeed(ownClip);
    const length = clip.duration + before + after;
    // Other programs take the file as it was recorded, whatever rate it is interpreted at here.
    const rate = sourceSpeed(clip, item);
    const start = Math.max(0, Math.round(pieceStart(clip, -before, length) * fileSpeed(item)));
    if (isPlaying(clip, rate)) return file.sourceClip(data, length, start, source);
    return file.operation(data, length, data === 'Picture' ? 'VideoSpeedControl' : 'AudioSpeedControl')
      .vector('InputSegments', [file.sourceClip(data, Math.max(1, Math.round(length * rate)), start, source)])
      .addTo('Parameters', file.parameter('SpeedRatio', clip.speed.reverse ? -rate : rate));
  }
}

/** The slot of the file that a clip plays: its picture, or the first channel of sound that the clip asks for. */
function slotFor({ mob, picture, sound }: MasterMob, clip: Clip, data: TrackData): SlotReference | undefined {
  const slotId = data === 'Picture' ? picture : sound[Math.min(clip.channelMap?.[0] ?? 0, sound.length - 1)];
  return slotId === undefined ? undefined : { mob, slotId };
}
