import type { Clip } from '../../../../src/core/model/clip';
import type { Project, ProjectItem } from '../../../../src/core/model/project';
import type { Sequence, Track } from '../../../../src/core/model/sequence';
import type { Rational } from '../../../../src/core/time/rational';
import { nominalFps } from '../../../../src/core/time/rational';
import { padDigits, timecodeOfDay } from '../../../../src/core/time/timecode';
import { sourceSpeed } from '../../../audio/mix/sourcePath';
import { atEvenSpeed, curveOf } from '../../../model/time/curve';
import { fileSpeed } from '../../../model/time/itemTime';
import { clipEnd } from '../../../model/timeline/lookup';
import { clipsInARow } from '../shared/clipsInARow';
import { canDropFrames, dropsFrames } from '../shared/dropFrame';
import type { Segment } from '../shared/fitTransitions';
import { fitTransitions, segmentsOf } from '../shared/fitTransitions';
import { asRecorded } from '../shared/recorded';
import { withoutDisabled } from '../shared/switchedClips';
import { tapeClock, tapeDrops } from '../shared/tapeClock';

export type ReelSource = 'tape-name' | 'file-name' | 'source-name';

export interface EdlOptions {
  /** Absent: the sequence's name. */
  title?: string;
  /** The video track in the list, by its place. Absent: the first. */
  videoTrackIndex?: number;
  /** The audio tracks, by their places and in the order of the list. Absent: the first. */
  audioTracks?: readonly number[];
  /** Absent: as the sequence shows its times. Only where its rate has drop-frame timecode. */
  dropFrame?: boolean;
  /** Absent: the name of the tape, else of the file, else of the item. */
  reelNameFrom?: ReelSource;
  /** False leaves them out. */
  includeTransitions?: boolean;
  includeAudioEvents?: boolean;
}

export const edlTimecode = (frames: number, timebase: Rational, dropFrame = false): string =>
  timecodeOfDay(Math.max(0, Math.round(frames)), timebase, dropFrame);

/** Old machines' word for no tape. */
const NO_TAPE = 'AX';
const REEL_LETTERS = 8;

/** Names of tapes as old machines take them: eight capital letters and digits. */
class ReelNames {
  /** By recordings. */
  private readonly known = new Map<string, string>();

  constructor(private readonly from: ReelSource) {}

  of(item: ProjectItem | undefined): string {
    const file = item?.media?.fileName;
    const name = { 'tape-name': item?.tapeName || file || item?.name, 'file-name': file, 'source-name': item?.name }[this.from] ?? '';
    // Clips of one tape share its name. Files may have the same: cameras count their takes alike.
    const recording = this.from === 'tape-name' && item?.tapeName ? name : `${name} ${item?.media?.path}`;
    const reel = this.known.get(recording) ?? this.free(name.replace(/[^a-z\d]/gi, '').slice(0, REEL_LETTERS).toUpperCase() || NO_TAPE);
    this.known.set(recording, reel);
    return reel;
  }

  /** Names that are alike, or begin so, get numbers at their ends: lists find the pictures of two cameras by nothing else. */
  private free(reel: string): string {
    const taken = new Set(this.known.values());
    const numbered = (n: number) => `${reel.slice(0, REEL_LETTERS - String(n).length)}${n}`;
    if (reel === NO_TAPE || !taken.has(reel)) return reel;
    let n = 2;
    while (taken.has(numbered(n))) n++;
    return numbered(n);
  }
}

const oneLine = (name: string): string => name.replace(/\s+/g, ' ');

interface EdlEvent {
  item: ProjectItem | undefined;
  /** "V", "A1" */
  track: string;
  /** "C", or how a transition begins the event and how many frames it takes. */
  edit: string;
  source: readonly string[];
  record: [from: number, to: number];
}

/** Collects the lines of a list. */
class EventList {
  readonly lines: string[] = [];
  private count = 0;
  private readonly timebase: Rational;
  private readonly reels: ReelNames;

  constructor(private readonly project: Project, sequence: Sequence, private readonly dropFrame: boolean, reelNameFrom: ReelSource) {
    this.timebase = sequence.settings.timebase;
    this.reels = new ReelNames(reelNameFrom);
  }

  /** `segments` of a track, each with the transition into it. */
  add(track: string, segments: readonly Segment[]): void {
    for (const [i, { clip, joint, before }] of segments.entries()) {
      // A clip ends where the next one begins to show.
      const record: EdlEvent['record'] = [clip.start - before, clipEnd(clip) - (segments[i + 1]?.before ?? 0)];
      const event: EdlEvent = { item: this.itemOf(clip), track, edit: 'C', source: this.source(clip, record), record };
      this.count += 1;
      if (joint) {
        const { effectId } = joint.transition;
        const outgoing = segments[i - 1]!.clip;
        const [cut] = record;
        this.write({ ...event, item: this.itemOf(outgoing), source: this.source(outgoing, [cut, cut]), record: [cut, cut] });
        const length = Math.min(joint.fit.length, record[1] - cut);
        this.write({ ...event, edit: `${(effectId === 'cross-dissolve' ? 'D' : 'W001').padEnd(4)} ${padDigits(length, 3)}` });
        this.writeSpeed(clip, event);
        this.note('FROM CLIP NAME', this.itemOf(outgoing)?.name);
        this.note('TO CLIP NAME', event.item?.name);
        this.note('EFFECT NAME', effectId.replaceAll('-', ' ').toUpperCase());
      } else {
        this.write(event);
        this.writeSpeed(clip, event);
        this.note('FROM CLIP NAME', event.item?.name);
      }
      this.note('EFFECTS', clip.effects.filter(({ fixed }) => !fixed).map(({ name, effectId }) => name || effectId).join(', '));
    }
  }

  private itemOf(clip: Clip): ProjectItem | undefined {
    return this.project.items[clip.itemId ?? ''];
  }

  /** What a clip plays between two frames of the sequence, by the clock of its tape. */
  private source(clip: Clip, [from, to]: EdlEvent['record']): EdlEvent['source'] {
    const item = this.itemOf(clip);
    // A dissolve begins earlier in what has no frames before its first one, such as a photo: that shows the same for ever.
    const begin = Math.max(0, Math.min(...[from, to].map(curveOf(clip).at)) * fileSpeed(item));
    const drops = item ? tapeDrops(item, this.timebase, this.dropFrame) : this.dropFrame;
    const first = item ? tapeClock(asRecorded(item), begin, this.timebase, drops) : Math.round(begin);
    return [first, first + Math.round((to - from) * sourceSpeed(clip, item))].map((frames) => edlTimecode(frames, this.timebase, drops));
  }

  private write({ item, track, edit, source, record }: EdlEvent): void {
    const times = [...source, ...record.map((frames) => edlTimecode(frames, this.timebase, this.dropFrame))];
    const reel = this.reels.of(item);
    this.lines.push(`${padDigits(this.count, 3)}  ${[reel.padEnd(8), track.padEnd(5), edit.padEnd(8), ...times].join(' ')}`);
  }

  /** A clip at another speed says how many frames of its tape pass in a second, less than none backwards. Without that, lists are refused. */
  private writeSpeed(clip: Clip, { item, source }: EdlEvent): void {
    const speed = sourceSpeed(clip, item);
    if (speed === 1 && !clip.speed.reverse) return;
    const pace = `${clip.speed.reverse ? '-' : ''}${(speed * nominalFps(this.timebase)).toFixed(1).padStart(5, '0')}`;
    this.lines.push(`M2   ${this.reels.of(item).padEnd(14)}${pace.padStart(6)}${' '.repeat(16)}${source[0]!.replace(';', ':')}`);
  }

  private note(name: string, text: string | undefined): void {
    if (text) this.lines.push(`* ${name}: ${oneLine(text)}`);
  }
}

/** An edit decision list: the cuts of one video track and of some audio tracks, as text. */
export function writeEdl(project: Project, sequence: Sequence, options: EdlOptions = {}): string {
  const { settings } = sequence;
  const {
    title = sequence.name, videoTrackIndex = 0, audioTracks = [0], reelNameFrom = 'tape-name', includeTransitions = true, includeAudioEvents = true,
  } = options;
  const dropFrame = options.dropFrame === undefined ? dropsFrames(settings) : options.dropFrame && canDropFrames(settings.timebase);
  const events = new EventList(project, sequence, dropFrame, reelNameFrom);
  const rowOf = (track: Track) => ({ ...track, clips: clipsInARow(withoutDisabled(track).clips).map(atEvenSpeed) });
  const picture = sequence.videoTracks[videoTrackIndex];
  if (picture) {
    const row = rowOf(picture);
    events.add('V', segmentsOf(row.clips, includeTransitions ? fitTransitions(project, sequence, row).fitted : new Map()));
  }
  const sound = includeAudioEvents ? audioTracks.flatMap((index) => sequence.audioTracks[index] ?? []) : [];
  for (const [i, track] of sound.entries()) events.add(`A${i + 1}`, segmentsOf(rowOf(track).clips, new Map()));
  return [`TITLE: ${oneLine(title)}`, `FCM: ${dropFrame ? 'DROP FRAME' : 'NON-DROP FRAME'}`, ...events.lines, ''].join('\n');
}
