import { t } from '../../../packages/app-core/i18n/translator';
import { createClip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import { newId } from '../../../src/core/model/ids';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { createSequence } from '../../../src/core/model/sequence';
import type { Rational } from '../../../src/core/time/rational';
import { convertFrames, framesToSeconds, timecodePace } from '../../../src/core/time/rational';
import { parseFramesAs, parseTimecode, timecodeOfDay } from '../../../src/core/time/timecode';
import { channelFields } from '../media/channels';
import { itemOf } from '../time/shownClip';
import { sourceRate } from '../time/itemTime';
import type { EditContext } from './edit';
import { sequenceTimebase } from './edit';
import { addSequence, itemDurationFrames, itemStartFrame } from './items';
import { sequenceDuration } from './lookup';

export interface MulticamOptions {
  /** What aligns the cameras: they start or end together, or something in them meets. */
  syncPoint: 'in-points' | 'out-points' | 'timecode' | 'clip-marker' | 'audio';
  ignoreHours?: boolean;
  /** Frames by item id, for "audio". */
  audioOffsets?: Record<string, number>;
  /** "camera-1": only the first camera that has sound is heard; "switch-audio": the one that is seen. */
  audio?: string;
  /** What the tracks are called after. Absent: as in any sequence. */
  cameraNames?: 'auto' | 'clip-names' | 'timecode';
}

/** The timecode at which an item begins, as it is written; empty without one. */
export const startText = ({ interpret, media }: ProjectItem): string => interpret?.startTimecode ?? media?.startTimecode ?? '';

/** Frames of a start that is written as timecode or, as of sound recorders, with thousandths of a second. */
const parseStart = (text: string, rate: Rational): number =>
  (/:\d+\.\d{3}$/.test(text) ? parseFramesAs(text, rate, 'ms') : parseTimecode(text, rate));

/** The timecode of one of the item's frames. */
export function timecodeAt(item: ProjectItem, frame: number, rate: Rational): string {
  const start = startText(item);
  try {
    return timecodeOfDay((start ? parseStart(start, rate) : 0) + frame, rate, start.includes(';'));
  } catch {
    return start;
  }
}

/** Hours after midnight in which a recording that belongs to others of the evening may begin. */
const NIGHT = 6;

/** Where the item's timecode begins, in frames of the timebase; undefined without a readable one. */
function clockOf(item: ProjectItem, timebase: Rational, ignoreHours = false): number | undefined {
  const text = startText(item);
  if (!text) return undefined;
  const read = ignoreHours ? text.replace(/^\d+(?=([:;.]\d+){3}$)/, '00') : text;
  const rate = sourceRate(item, timebase);
  try {
    return convertFrames(parseStart(read, rate), rate, timebase);
  } catch {
    return undefined;
  }
}

/** The same, from midnight on without one. */
export const startTimecode = (item: ProjectItem, timebase: Rational, ignoreHours = false): number => clockOf(item, timebase, ignoreHours) ?? 0;

/** The frames after which an item's timecode begins anew. */
export const dayOf = (item: ProjectItem, timebase: Rational): number =>
  startTimecode({ ...item, interpret: { ...item.interpret, startTimecode: startText(item).replace(/\d/g, '0').replace(/^0+/, '24') } }, timebase);

/** Such as a recorder's take. */
const isSoundAlone = ({ media }: ProjectItem): boolean => media !== undefined && !media.video;

/** Where an item's timecode begins, as lists show it: that of a sound recorder as a camera of the rate would count it. */
export const shownStart = (item: ProjectItem, rate: Rational): string =>
  (startText(item) && isSoundAlone(item) ? timecodeAt(item, 0, rate) : startText(item));

/**
 * Where the timecodes of recordings that belong together begin, in frames of the timebase. Timecode of NTSC rates falls behind
 * other clocks, by a minute until the afternoon: those of different paces agree where the first begins. A sound recorder runs
 * like the first camera.
 */
export function clocksOf(items: readonly (ProjectItem | undefined)[], timebase: Rational, ignoreHours?: boolean): (number | undefined)[] {
  const clocks = items.map((item) => item && clockOf(item, timebase, ignoreHours));
  const camera = items.find((item, i) => item && clocks[i] !== undefined && !isSoundAlone(item));
  const paces = items.map((item) => {
    const counted = item && isSoundAlone(item) ? camera ?? item : item;
    return !counted || startText(counted).includes(';') ? 1 : timecodePace(sourceRate(counted, timebase));
  });
  const first = clocks.findIndex((clock) => clock !== undefined);
  const shown = first < 0 ? 0 : clocks[first]! / paces[first]!;
  const together = clocks.map((clock, i) => (clock === undefined ? undefined : clock - Math.round(shown * (paces[i]! - 1))));
  const latest = Math.max(...together.map((clock = 0) => clock));
  const isOfNight = (clock: number) => framesToSeconds(latest - clock, timebase) > (24 - NIGHT) * 3600;
  return together.map((clock, i) => (clock !== undefined && isOfNight(clock) ? clock + dayOf(items[i]!, timebase) : clock));
}

/**
 * Where items begin on the cameras' common time line. Cameras with a marker meet at it. By timecode, what has none begins
 * with the first that has one.
 */
export function syncPositions(project: Project, items: readonly ProjectItem[], timebase: Rational, options: MulticamOptions): number[] {
  const clocks = clocksOf(items, timebase, options.ignoreHours);
  const first = clocks.find((clock) => clock !== undefined) ?? 0;
  return items.map((item, i) => {
    // Timecode, markers and sound tell where the whole file lies.
    const start = itemStartFrame(item, timebase);
    switch (options.syncPoint) {
      case 'in-points': return 0;
      case 'out-points': return -itemDurationFrames(project, item, timebase);
      case 'timecode': return start + (clocks[i] ?? first);
      case 'clip-marker': return start - convertFrames(item.markers?.[0]?.start ?? 0, sourceRate(item, timebase), timebase);
      case 'audio': return start + (options.audioOffsets?.[item.id] ?? 0);
    }
  });
}

function cameraName(item: ProjectItem, number: number, after: NonNullable<MulticamOptions['cameraNames']>): string {
  const name = { auto: '', 'clip-names': item.name, timecode: startText(item) }[after];
  return name || t('Camera {n}', { n: number });
}

/**
 * Stacks items as the cameras of one event, each on a track of its own, lined up in time. What has no picture is no camera to
 * switch to: its sound lies below theirs.
 */
export function createMulticamSequence(
  context: EditContext,
  itemIds: readonly string[],
  options: MulticamOptions,
  name?: string,
): { sequence: Sequence; item: ProjectItem } {
  const { project } = context;
  const timebase = sequenceTimebase(context);
  const first = itemOf(project, itemIds[0])?.name ?? t('Camera');
  const items = itemIds.flatMap((id) => itemOf(project, id) ?? []).sort((a, b) => Number(isSoundAlone(a)) - Number(isSoundAlone(b)));
  const sequence = createSequence(
    name ?? t('{name} Multicam', { name: first }),
    deepCopy(context.sequence.settings),
    items.filter((item) => !isSoundAlone(item)).length,
    items.length,
  );
  const positions = syncPositions(project, items, timebase, options);
  const earliest = Math.min(...positions);
  for (const [track, item] of items.entries()) {
    const duration = itemDurationFrames(project, item, timebase);
    const inPoint = itemStartFrame(item, timebase);
    const fields = { itemId: item.id, name: item.name, start: positions[track]! - earliest, duration, inPoint, sourceDuration: inPoint + duration };
    const isHeard = item.media?.audio.length !== 0;
    // A camera that is moved or taken out afterwards takes its sound along.
    const link = !isSoundAlone(item) && isHeard && { linkId: newId('link') };
    for (const camera of [sequence.videoTracks[track], sequence.audioTracks[track]!]) {
      if (!camera) continue;
      if (camera.kind === 'video' || isHeard) camera.clips.push(createClip({ ...fields, ...link, kind: camera.kind, ...camera.kind === 'audio' && channelFields(item) }));
      if (options.cameraNames) camera.name = cameraName(item, track + 1, options.cameraNames);
    }
  }
  if (options.audio === 'camera-1') {
    // A drone has no sound.
    const heard = sequence.audioTracks.findIndex(({ clips }) => clips.length > 0);
    for (const track of sequence.audioTracks.slice(heard + 1)) track.muted = true;
  }
  if (options.audio === 'switch-audio') sequence.switchesSound = true;
  sequence.multicamSourceId = sequence.id;
  return { sequence, item: addSequence(context, sequence, sequenceDuration(sequence)) };
}
