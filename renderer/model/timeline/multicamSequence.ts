import { t } from '../../../packages/app-core/i18n/translator';
import { createClip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import type { ProjectItem } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { createSequence } from '../../../src/core/model/sequence';
import type { Rational } from '../../../src/core/time/rational';
import { convertFrames } from '../../../src/core/time/rational';
import { parseTimecode } from '../../../src/core/time/timecode';
import { itemOf } from '../time/shownClip';
import { sourceRate } from '../time/itemTime';
import type { EditContext } from './edit';
import { sequenceTimebase } from './edit';
import { addSequence, itemDurationFrames } from './items';
import { sequenceDuration } from './lookup';

export interface MulticamOptions {
  /** What aligns the cameras; "none" lets all start together. */
  syncPoint: 'timecode' | 'clip-marker' | 'audio' | 'none';
  ignoreHours?: boolean;
  /** Frames by item id, for "audio". */
  audioOffsets?: Record<string, number>;
  /** "camera-1": only the first camera is heard. */
  audio?: string;
}

/** Where the item's timecode begins, in frames of the timebase; 0 without a readable one. */
export function startTimecode(item: ProjectItem, timebase: Rational, ignoreHours = false): number {
  const text = item.interpret?.startTimecode ?? item.media?.startTimecode ?? '';
  const read = ignoreHours ? text.replace(/^\d+(?=([:;.]\d+){3}$)/, '00') : text;
  const rate = sourceRate(item, timebase);
  try {
    return convertFrames(parseTimecode(read, rate), rate, timebase);
  } catch {
    return 0;
  }
}

/** Where an item begins on the cameras' common time line. Cameras with a marker meet at it. */
export function syncPosition(item: ProjectItem, timebase: Rational, options: MulticamOptions): number {
  switch (options.syncPoint) {
    case 'timecode': return startTimecode(item, timebase, options.ignoreHours);
    case 'clip-marker': return -convertFrames(item.markers?.[0]?.start ?? 0, sourceRate(item, timebase), timebase);
    case 'audio': return options.audioOffsets?.[item.id] ?? 0;
    default: return 0;
  }
}

/** Stacks items as the cameras of one event, each on a track of its own, lined up in time. */
export function createMulticamSequence(
  context: EditContext,
  itemIds: readonly string[],
  options: MulticamOptions,
  name?: string,
): { sequence: Sequence; item: ProjectItem } {
  const { project } = context;
  const timebase = sequenceTimebase(context);
  const first = itemOf(project, itemIds[0])?.name ?? t('Camera');
  const sequence = createSequence(
    name ?? t('{name} Multicam', { name: first }),
    deepCopy(context.sequence.settings),
    itemIds.length,
    itemIds.length,
  );
  const cameras = itemIds.flatMap((id, track) => {
    const item = itemOf(project, id);
    return item ? [{ item, track, position: syncPosition(item, timebase, options) }] : [];
  });
  const earliest = Math.min(...cameras.map((camera) => camera.position));
  for (const { item, track, position } of cameras) {
    const duration = itemDurationFrames(project, item, timebase);
    const fields = { itemId: item.id, name: item.name, start: position - earliest, duration, sourceDuration: duration };
    sequence.videoTracks[track]!.clips.push(createClip({ ...fields, kind: 'video' }));
    sequence.audioTracks[track]!.clips.push(createClip({ ...fields, kind: 'audio' }));
  }
  if (options.audio === 'camera-1') for (const track of sequence.audioTracks.slice(1)) track.muted = true;
  sequence.multicamSourceId = sequence.id;
  return { sequence, item: addSequence(context, sequence, sequenceDuration(sequence)) };
}
