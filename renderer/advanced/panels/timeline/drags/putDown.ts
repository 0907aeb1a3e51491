import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Track } from '../../../../../src/core/model/sequence';
import type { SourcePlacement, SourceRequest } from '../../../../model/editing/sourceEdit';
import { clipSourceRange, dragToTimeline } from '../../../../model/editing/sourceEdit';
import type { EditContext, EditResult } from '../../../../model/timeline/edit';
import { clipEnd, isFree, targetedAudioTracks } from '../../../../model/timeline/lookup';
import { trackEdit } from '../../../../model/timeline/plainTracks';
import { usualScaling } from '../../../core/project/usualScaling';

/**
 * Where the sound goes of what is put over a picture that it doesn't replace, such as the second camera of an event: to the first
 * free track, if the targeted ones sound there already.
 */
function soundBeside(context: EditContext, source: SourceRequest, videoTrackId: string, at: number): Pick<SourcePlacement, 'audioTrackIds'> {
  const { sequence } = context;
  const isFreeThere = (track: Track) => isFree(track, at, at + clipSourceRange(context, source).length);
  if (sequence.videoTracks[0]?.id === videoTrackId || targetedAudioTracks(sequence).every(isFreeThere)) return {};
  const free = sequence.audioTracks.find((track) => !track.locked && isFreeThere(track));
  return free ? { audioTrackIds: [free.id] } : {};
}

/** Where the first clip begins of what is put down. */
export interface Landing {
  track: Pick<Track, 'id' | 'kind'>;
  at: number;
  /** Between what is there, in place of over it. */
  isInserting: boolean;
}

/** Puts an item down. On a track for sound it brings its sound alone. */
export function putDown(
  context: EditContext, { takeVideo, takeAudio, ...source }: SourceRequest, { track: { id, kind }, at, isInserting }: Landing,
): EditResult {
  const request: SourceRequest = {
    ...source, takeVideo: takeVideo && kind === 'video', takeAudio: takeAudio && (kind === 'audio' || takeVideo), frameScaling: usualScaling(source.itemId),
  };
  const tracks = kind === 'audio' ? { audioTrackIds: [id] } : { videoTrackId: id, ...!isInserting && soundBeside(context, request, id, at) };
  return dragToTimeline(context, request, { at, mode: isInserting ? 'insert' : 'overwrite', ...tracks });
}

/** Puts items down one after the other. */
export const putInOrder = trackEdit((context: EditContext, sources: readonly SourceRequest[], { at, ...landing }: Landing): EditResult => {
  let next = at;
  const results = sources.map((source) => {
    const result = putDown(context, source, { ...landing, at: next });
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
