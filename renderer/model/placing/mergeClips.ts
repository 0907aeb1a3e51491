import { t } from '../../../packages/app-core/i18n/translator';
import { createClip } from '../../../src/core/model/clip';
import { newId } from '../../../src/core/model/ids';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { createSequence, defaultSequenceSettings } from '../../../src/core/model/sequence';
import { settingsLike } from '../housekeeping/sequenceSettings';
import { itemHasAudio, requireItem } from '../housekeeping/sourceItem';
import { channelFields } from '../media/channels';
import { syncPositions } from '../reshaping/multicamSequence';
import type { EditContext, EditResult } from '../timeline/edit';
import { editResult } from '../timeline/edit';
import { addItemToBin, itemDurationFrames, itemStartFrame } from '../timeline/items';

export interface MergeOptions {
  /** Absent: the source's name and "Merged". */
  name?: string;
  /** What lines the sounds up with the picture; absent: their beginnings. */
  point?: 'clip-start' | 'timecode' | 'clip-marker';
  /** The picture comes without the sound of its own file. */
  removeAudioFromAV?: boolean;
}

/** The picture of an item at its own size and rate, with its sound and that of others beside it. */
function mergedSequence(project: Project, name: string, source: ProjectItem, others: readonly ProjectItem[], options: MergeOptions): Sequence {
  const settings = settingsLike(project, source) ?? defaultSequenceSettings();
  const { timebase } = settings;
  const sounds = [...options.removeAudioFromAV ? [] : [source], ...others].filter(itemHasAudio);
  const sequence = createSequence(name, settings, 1, Math.max(1, sounds.length));
  const { point = 'clip-start' } = options;
  const positions = syncPositions(project, [source, ...others], timebase, { syncPoint: point === 'clip-start' ? 'in-points' : point });
  const positionOf = (item: ProjectItem) => positions[others.indexOf(item) + 1]!;
  const length = Math.max(1, itemDurationFrames(project, source, timebase));
  const clipOf = (item: ProjectItem, kind: 'video' | 'audio') => {
    const first = itemStartFrame(item, timebase);
    const sourceDuration = first + itemDurationFrames(project, item, timebase);
    const later = positionOf(item) - positionOf(source);
    const [start, inPoint] = [Math.max(0, later), first + Math.max(0, -later)];
    const duration = Math.min(sourceDuration - inPoint, length - start);
    return duration > 0 ? [createClip({ itemId: item.id, name: item.name, kind, start, inPoint, duration, sourceDuration, ...kind === 'audio' && channelFields(item) })] : [];
  };
  sequence.videoTracks[0]!.clips = clipOf(source, 'video');
  for (const [i, item] of sounds.entries()) sequence.audioTracks[i]!.clips = clipOf(item, 'audio');
  return sequence;
}

/** Makes one item of a picture and the sounds that were recorded apart from it. */
export function mergeClips(
  context: EditContext, sourceItemId: string, itemIds: readonly string[], options: MergeOptions = {},
): { item: ProjectItem; result: EditResult } {
  const { project } = context;
  const source = requireItem(context, sourceItemId);
  const { name = t('{name} Merged', { name: source.name }) } = options;
  const others = itemIds.map((id) => requireItem(context, id));
  const sequence = mergedSequence(project, name, source, others, options);
  project.sequences[sequence.id] = sequence;
  const { media, durationFrames, frameRate, parentId } = source;
  const item: ProjectItem = {
    id: newId('merged'), kind: 'merged', name, parentId, sourceItemId, mergedFrom: [sourceItemId, ...itemIds], sequenceId: sequence.id, createdAt: Date.now(),
    ...media && { media }, ...durationFrames !== undefined && { durationFrames }, ...frameRate && { frameRate },
  };
  addItemToBin(context, item, parentId ?? undefined);
  const heard = new Set(sequence.audioTracks.flatMap(({ clips }) => clips.map(({ itemId }) => itemId)));
  const unheard = others.filter((other) => itemHasAudio(other) && !heard.has(other.id)).map((other) => other.name);
  const result = editResult(t('Merge Clips'));
  if (unheard.length > 0) result.warnings = [t('These lie before or after the picture and aren’t heard: {value}', { value: unheard.join(', ') })];
  return { item, result };
}
