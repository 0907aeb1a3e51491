import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Clip, Marker } from '../../../../../src/core/model/clip';
import { createClip, createMarker, defaultClipSpeed } from '../../../../../src/core/model/clip';
import type { Project } from '../../../../../src/core/model/project';
import type { Sequence, Track } from '../../../../../src/core/model/sequence';
import { createSequence, defaultSequenceSettings } from '../../../../../src/core/model/sequence';
import type { Transition } from '../../../../../src/core/model/transitions';
import type { Rational } from '../../../../../src/core/time/rational';
import { isSameRatio, rateFactor, rational, secondsToFrames } from '../../../../../src/core/time/rational';
import { fileSpeed } from '../../../../model/time/itemTime';
import { AUDIBLE_DB } from '../../shared/clipLevel';
import { canDropFrames } from '../../shared/dropFrame';
import { FileItems } from '../../shared/fileItems';
import { sourceFrames } from '../../shared/fileLength';
import { pathBeside } from '../../shared/fileUrl';
import { jointOf } from '../../shared/joint';
import { FASTEST, LONGEST_SECONDS } from '../../shared/limits';
import type { AafObject } from '../objects/aafObject';
import { aafEditRate, FRAME_RATE_COMMENT } from '../writing/aafExport';
import type { AafContent } from './aafContent';
import { componentsOf, isA } from './aafContent';
import type { SlotClip, SlotTransition } from './slotReader';
import { readTrack } from './slotReader';
import { flagOf, indirectOf, numberOf, objectOf, rateOf, textOf } from './values';

/** To the nearest, halves downwards: undoes the rounding of a source that was begun early for a transition. */
const rounded = (frame: number): number => Math.ceil(frame - 0.5 - 1e-6) + 0;

/** The rate of the first picture slot, else of the timecode, else of the sound: that may count samples. */
function timebaseOf(content: AafContent, slots: readonly AafObject[]): Rational {
  const rateWhere = (matches: (slot: AafObject) => boolean) => slots.filter(matches).map((slot) => rateOf(slot))
    .find((rate) => rate && rate.num / rate.den <= FASTEST);
  return rateWhere((slot) => content.trackKindOf(slot) === 'video')
    ?? rateWhere((slot) => componentsOf(slot).some((component) => isA(component, 'Timecode')))
    ?? rateWhere((slot) => content.trackKindOf(slot) === 'audio')
    ?? rational(25);
}

/** The rate that our own files keep beside an NTSC one, or the one given. */
function exactRate(composition: AafObject, rate: Rational): Rational {
  const comment = composition.objs('UserComments').find((value) => textOf(value, 'Name') === FRAME_RATE_COMMENT);
  const [, num, den] = /^(\d+)\/(\d+)$/.exec(String(comment && indirectOf(comment))) ?? [];
  const exact = num && den ? rational(Number(num), Number(den)) : rate;
  return isSameRatio(aafEditRate(exact), rate) ? exact : rate;
}

interface SlotTrack {
  name?: string;
  rate?: Rational;
  segment: AafObject;
}

/** The tracks of a slot. Some programs put all pictures into one slot, whose scope has a segment for each track. */
function slotTracks(slot: AafObject): SlotTrack[] {
  const [segment, rate] = [objectOf(slot, 'Segment')!, rateOf(slot)];
  if (isA(segment, 'NestedScope')) return segment.objs('Slots').map((part) => ({ rate, segment: part }));
  return [{ name: textOf(slot, 'SlotName'), rate, segment }];
}

/** Makes a sequence of a composition, and items for the files that the project doesn't know. Changes nothing in the project. */
export class SequenceReader {
  readonly files: FileItems;
  readonly skipped = new Set<string>();
  private readonly slots: readonly AafObject[];
  private readonly timebase: Rational;
  /** Seconds of the file for one of the film: ours write NTSC rates for whole ones. */
  private readonly pace: number;
  /** Of sound, as its file counts them from 1. */
  private readonly channels = new Map<Clip, number[]>();
  private readonly note = (text: string): void => void this.skipped.add(text);

  constructor(project: Project, private readonly content: AafContent, private readonly composition: AafObject, private readonly folder: string, absent?: ReadonlySet<string>) {
    this.slots = composition.objs('Slots');
    const rate = timebaseOf(content, this.slots);
    this.timebase = exactRate(composition, rate);
    this.pace = rateFactor(rate, this.timebase);
    this.files = new FileItems(project, this.timebase, absent);
  }

  read(): Sequence {
    const tracksOf = (kind: Track['kind']) =>
      this.slots.filter((slot) => isA(slot, 'TimelineMobSlot') && this.content.trackKindOf(slot) === kind).flatMap(slotTracks);
    const [video, audio] = [tracksOf('video'), tracksOf('audio')];
    const sequence = createSequence(
      textOf(this.composition, 'Name') || t('Imported AAF'),
      defaultSequenceSettings({ timebase: this.timebase, ...this.dropsFrames() && { displayFormat: 'timecode-drop' } }),
      Math.max(1, video.length),
      Math.max(1, audio.length),
    );
    for (const [i, track] of video.entries()) this.fill(sequence.videoTracks[i]!, track);
    for (const [i, track] of audio.entries()) this.fill(sequence.audioTracks[i]!, track);
    sequence.audioTracks = this.paired(sequence.audioTracks);
    this.separateChannels();
    sequence.markers = this.slots.flatMap((slot) => this.markersOf(slot)).sort((a, b) => a.start - b.start);
    return sequence;
  }

  /** Frames of the sequence, with fractions, from those of a slot. Files write NTSC rates for the whole ones next to them. */
  private frames(count: number, rate: Rational = this.timebase): number {
    const { num, den } = this.timebase;
    return isSameRatio(aafEditRate(this.timebase), rate) ? count : count * rate.den * num / (rate.num * den);
  }

  /** Whether the composition's timecode leaves out numbers. */
  private dropsFrames(): boolean {
    const timecode = this.slots.flatMap(componentsOf).find((component) => isA(component, 'Timecode'));
    return timecode !== undefined && flagOf(timecode, 'Drop') && canDropFrames(this.timebase);
  }

  private fill(track: Track, { name, rate = this.timebase, segment }: SlotTrack): void {
    track.name = name || track.name;
    const { clips, transitions } = readTrack(this.content, segment, rate, this.note);
    track.clips = this.inARow(clips.map((clip) => this.clipOf(clip, rate, track.kind)));
    track.transitions = transitions.flatMap((transition) => this.transitionOf(transition, rate, track) ?? []);
  }

  /** Clips that rounding, or a damaged file, laid over each other give way to the later one. */
  private inARow(clips: Clip[]): Clip[] {
    const sorted = clips.toSorted((a, b) => a.start - b.start);
    return sorted.filter((clip, i) => {
      clip.duration = Math.min(clip.duration, (sorted[i + 1]?.start ?? Infinity) - clip.start);
      if (clip.duration === 0) this.note(t('Clips shorter than a frame were left out'));
      return clip.duration > 0;
    });
  }

  private clipOf({ file, from, to, start, end, speed, gainDb, enabled }: SlotClip, rate: Rational, kind: Track['kind']): Clip {
    const { name, path = pathBeside(this.folder, name), recording } = file;
    const item = this.files.itemOf({
      path, name, ...recording && { startSeconds: recording.start / this.pace, durationFrames: secondsToFrames(recording.length / this.pace, this.timebase) },
    });
    // The item may be interpreted at another rate than that of its file.
    const pace = fileSpeed(item);
    const skipped = this.frames(speed < 0 ? to - end : start - from, rate) * Math.abs(speed);
    const source = file.starts.reduce((sum, { frames, rate: ownRate }) => sum + this.frames(frames, ownRate), skipped) / pace;
    const first = Math.max(0, Math.round(this.frames(start, rate)));
    const clip = createClip({
      itemId: item.id,
      kind,
      start: first,
      duration: Math.max(1, Math.round(this.frames(end, rate)) - first),
      inPoint: Math.max(0, rounded(source)),
      name: name || item.name,
      enabled,
      speed: { ...defaultClipSpeed(), rate: Math.abs(speed) / pace, reverse: speed < 0 },
    });
    if (item.media?.durationSeconds) clip.sourceDuration = sourceFrames(item, this.timebase);
    if (kind === 'audio') this.channels.set(clip, [file.channel || 1]);
    if (kind === 'audio' && Math.abs(gainDb) > AUDIBLE_DB) clip.gainDb = Math.round(gainDb * 100) / 100;
    return clip;
  }

  /** Where two tracks are called the left and the right of one and have the same clips, they are that one. */
  private paired(tracks: readonly Track[]): Track[] {
    const clipsOf = ({ clips }: Track) => clips.map(({ itemId, start, duration, inPoint, gainDb }) => [itemId, start, duration, inPoint, gainDb].join()).join(' ');
    const isRight = tracks.map((track, i) => {
      const left = tracks[i - 1];
      return left !== undefined && left.name.endsWith(' L') && track.name === `${left.name.slice(0, -1)}R` && clipsOf(track) === clipsOf(left);
    });
    for (const [i, { name, clips }] of tracks.entries()) {
      if (!isRight[i]) continue;
      const left = tracks[i - 1]!;
      left.name = name.slice(0, -2);
      for (const [n, clip] of clips.entries()) {
        this.channels.get(left.clips[n]!)!.push(...this.channels.get(clip)!);
        this.channels.delete(clip);
      }
    }
    return tracks.filter((_, i) => !isRight[i]);
  }

  /** Only where others are heard beside them does a clip not stand for all of its file's channels. */
  private separateChannels(): void {
    const atPlaces = new Map<string, [clip: Clip, channels: number[]][]>();
    for (const [clip, channels] of this.channels) {
      const place = [clip.itemId, clip.start, clip.inPoint].join();
      atPlaces.set(place, [...atPlaces.get(place) ?? [], [clip, [...new Set(channels)]]]);
    }
    for (const clips of atPlaces.values()) {
      if (new Set(clips.map(([, channels]) => channels.join())).size < 2) continue;
      for (const [clip, channels] of clips) clip.channelMap = channels.map((channel) => channel - 1);
    }
  }

  private transitionOf(span: SlotTransition, rate: Rational, track: Track): Transition | undefined {
    const [start, end, cutAt] = [span.start, span.end, span.cut].map((frame) => Math.max(0, Math.round(this.frames(frame, rate)))) as
      [number, number, number];
    return jointOf(track, { start, end, cutAt });
  }

  private markersOf(slot: AafObject): Marker[] {
    const rate = rateOf(slot) ?? this.timebase;
    const { num, den } = this.timebase;
    const toSequence = (frames: number) => Math.round(frames * rate.den * num / (rate.num * den));
    return componentsOf(slot).filter((component) => isA(component, 'CommentMarker')).flatMap((component) => {
      const [start, duration] = ['Position', 'Length'].map((name) => toSequence(numberOf(component, name) ?? 0)) as [number, number];
      if (start < 0 || duration < 0 || start + duration > LONGEST_SECONDS * num / den) return [];
      const [name, ...comment] = textOf(component, 'Comment').split(': ');
      return createMarker({ name: name || t('Marker'), comment: comment.join(': '), start, duration });
    });
  }
}
