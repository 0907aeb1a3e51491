import { t } from '../../../packages/app-core/i18n/translator';
import { createClip } from '../../../src/core/model/clip';
import { deepCopy } from '../../../src/core/model/copy';
import { newId } from '../../../src/core/model/ids';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { createSequence } from '../../../src/core/model/sequence';
import type { Rational } from '../../../src/core/time/rational';
import { convertFrames } from '../../../src/core/time/rational';
import { channelFields } from '../media/channels';
import { sourceRate } from '../time/itemTime';
import { clocksOf, isSoundAlone, startText } from '../time/itemTimecode';
import type { EditContext } from '../timeline/edit';
import { sequenceTimebase } from '../timeline/edit';
import { addSequence, itemDurationFrames, itemStartFrame } from '../timeline/items';
import { sequenceDuration } from '../timeline/lookup';
import { itemOf } from '../timeline/shownClip';

export interface MulticamOptions {
  /** What aligns the cameras: they start or end together, or something in them meets. */
  syncPoint: 'in-points' | 'out-points' | 'timecode' | 'clip-marker' | 'audio';
  ignoreHours?: boolean;
  /** Frames by item id, for "audio". */
  audioOffsets?: Record<string, number>;
  /** "recordings": only what has no picture is heard; "camera-1": the first camera that has sound; "switch-audio": the one that is seen. */
  audio?: string;
  /** What the tracks are called after. Absent: as in any sequence. */
  cameraNames?: 'auto' | 'clip-names' | 'timecode';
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
  const cameras = items.filter((item) => !isSoundAlone(item)).length;
  const sequence = createSequence(
    name ?? t('{name} Multicam', { name: first }),
    deepCopy(context.sequence.settings),
    cameras,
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
  if (options.audio === 'recordings') for (const track of sequence.audioTracks.slice(0, cameras)) track.muted = true;
  if (options.audio === 'camera-1') {
    // A drone has no sound.
    const heard = sequence.audioTracks.findIndex(({ clips }) => clips.length > 0);
    for (const track of sequence.audioTracks.slice(heard + 1)) track.muted = true;
  }
  if (options.audio === 'switch-audio') sequence.switchesSound = true;
  sequence.multicamSourceId = sequence.id;
  return { sequence, item: addSequence(context, sequence, sequenceDuration(sequence)) };
}
