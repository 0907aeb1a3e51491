import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Track } from '../../../../../src/core/model/sequence';
import { itemHasAudio, itemHasVideo } from '../../../../model/housekeeping/sourceItem';
import type { SourcePlacement, SourceRequest } from '../../../../model/placing/sourceEdit';
import { clipSourceRange, dragToTimeline } from '../../../../model/placing/sourceEdit';
import type { EditContext, EditResult } from '../../../../model/timeline/edit';
import { editResult } from '../../../../model/timeline/edit';
import { clipEnd, isFree, targetedAudioTracks } from '../../../../model/timeline/lookup';
import { trackEdit } from '../../../../model/timeline/plainTracks';
import { addTracks } from '../../../../model/timeline/tracks';
import { usualScaling } from '../../../core/project/usualScaling';

/** Where the first clip begins of what is put down. */
export interface Landing {
  /** One that the sequence doesn't have is made for sounds. */
  track: Pick<Track, 'id' | 'kind'>;
  at: number;
  /** Between what is there, in place of over it. */
  isInserting: boolean;
}

/**
 * Where the sound goes of what is put over a picture that it doesn't replace, such as the second camera of an event: where the
 * targeted tracks sound already, to the first free one, or else to a new one.
 */
function soundBeside(context: EditContext, sources: readonly SourceRequest[], { track, at, isInserting }: Landing): Pick<SourcePlacement, 'audioTrackIds'> {
  const { project, sequence } = context;
  const sounds = ({ itemId, takeVideo, takeAudio }: SourceRequest) => takeVideo && takeAudio && itemHasAudio(project.items[itemId]!);
  if (isInserting || track.id === sequence.videoTracks[0]?.id || !sources.some(sounds)) return {};
  const end = sources.reduce((next, source) => next + clipSourceRange(context, source).length, at);
  const isFreeThere = (other: Track) => isFree(other, at, end);
  if (targetedAudioTracks(sequence).every(isFreeThere)) return {};
  const takesIt = (other: Track) => !other.locked && !other.muted && isFreeThere(other);
  if (!sequence.audioTracks.some(takesIt)) addTracks(sequence, { audio: 1 });
  return { audioTrackIds: [sequence.audioTracks.find(takesIt)!.id] };
}

/** Puts an item down, its sound on the tracks for it. */
function putDown(
  context: EditContext, { takeVideo, takeAudio, ...source }: SourceRequest, { track: { kind }, at, isInserting }: Landing, tracks: SourcePlacement,
): EditResult {
  const request: SourceRequest = {
    ...source, takeVideo: takeVideo && kind === 'video', takeAudio: takeAudio && (kind === 'audio' || takeVideo), frameScaling: usualScaling(source.itemId),
  };
  return dragToTimeline(context, request, { at, mode: isInserting ? 'insert' : 'overwrite', ...tracks });
}

const putEach = trackEdit((context: EditContext, sources: readonly SourceRequest[], { at, ...landing }: Landing, tracks: SourcePlacement): EditResult => {
  let next = at;
  const results = sources.map((source) => {
    const result = putDown(context, source, { ...landing, at: next }, tracks);
    next = Math.max(next, ...result.created.map(clipEnd));
    return result;
  });
  return {
    label: t('Drag to Timeline'),
    created: results.flatMap(({ created }) => created),
    removed: results.flatMap(({ removed }) => removed),
    warnings: results.flatMap(({ warnings }) => warnings ?? []),
  };
});

/** Puts items down one after the other. On a track for sound they bring their sound alone, and the person is told. */
export function putInOrder(context: EditContext, sources: readonly SourceRequest[], landing: Landing): EditResult {
  const { id, kind } = landing.track;
  if (kind === 'video') return putEach(context, sources, landing, { videoTrackId: id, ...soundBeside(context, sources, landing) });
  const { items } = context.project;
  if (sources.every(({ itemId }) => !itemHasAudio(items[itemId]!))) {
    return { ...editResult(t('Drag to Timeline')), warnings: [t('This has no sound. Pictures go on the tracks marked “V”.')] };
  }
  const { audioTracks } = context.sequence;
  const isNew = !audioTracks.some((track) => track.id === id);
  if (isNew) addTracks(context.sequence, { audio: 1 });
  const result = putEach(context, sources, landing, { audioTrackIds: [isNew ? audioTracks.at(-1)!.id : id] });
  const lacksPicture = result.created.length > 0 && sources.some(({ itemId, takeVideo }) => takeVideo && itemHasVideo(items[itemId]!));
  return lacksPicture ? { ...result, warnings: [t('Only the sound was put down. Pictures go on the tracks marked “V”.')] } : result;
}
