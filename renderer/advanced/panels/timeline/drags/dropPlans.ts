import { t } from '../../../../../packages/app-core/i18n/translator';
import type { Track } from '../../../../../src/core/model/sequence';
import { applyEffect } from '../../../../model/editing/applyEffect';
import type { SourcePlacement, SourceRequest } from '../../../../model/editing/sourceEdit';
import { clipSourceRange, dragToTimeline } from '../../../../model/editing/sourceEdit';
import { effectDefinition } from '../../../../model/effects/effects';
import type { EditContext } from '../../../../model/timeline/edit';
import { editResult } from '../../../../model/timeline/edit';
import { clipAt, isFree, nearestEditPoint, targetedAudioTracks } from '../../../../model/timeline/lookup';
import { snapPoint } from '../../../../model/timeline/snap';
import { applyTransition, usualLength } from '../../../../model/timeline/transitions';
import { placeTitleClip } from '../../../../model/titles/placeTitle';
import { graphicTemplateById } from '../../../../model/titles/templates';
import type { DragData } from '../../../../ui';
import { addGraphicsTemplate, addTitleLabel } from '../../../core/commands/addTitle';
import { sequenceFps } from '../../../core/commands/subjects';
import type { DraggedEffect, DragValues } from '../../../core/dragData';
import { usualScaling } from '../../../core/project/usualScaling';
import { getState } from '../../../core/store/store';
import type { TrackRow } from '../rows';
import type { Scene } from '../scene';
import { SNAP_PIXELS } from './clipPlans';
import type { Plan } from './plan';

/** Where something is dropped. */
export interface DropPlace {
  row: TrackRow;
  frame: number;
  /** Between what is there, in place of over it. */
  isInserting: boolean;
}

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

/** Puts an item down. On a track for sound it brings its sound alone. `isMarked`: the part that the source monitor marks. */
function planItem({ project, sequence, view }: Scene, itemId: string, isMarked: boolean, { row: { kind, track }, frame, isInserting }: DropPlace): Plan | undefined {
  if (!project.items[itemId]) return undefined;
  const { source } = getState();
  const { inPoint, outPoint, takeVideo, takeAudio } = isMarked ? source : { inPoint: null, outPoint: null, takeVideo: true, takeAudio: true };
  const snapped = snapPoint(sequence, frame, SNAP_PIXELS * view.scale);
  const at = snapped ?? frame;
  const placed = (context: EditContext, source: SourceRequest): SourcePlacement => {
    if (kind === 'audio') return { audioTrackIds: [track.id] };
    return { videoTrackId: track.id, ...!isInserting && soundBeside(context, source, track.id, at) };
  };
  const taken = { takeVideo: takeVideo && kind === 'video', takeAudio: takeAudio && (kind === 'audio' || takeVideo) };
  return {
    label: t('Drag to Timeline'),
    key: `${track.id} ${at} ${isInserting}`,
    snapped: at,
    puts: isInserting ? 'between' : 'over',
    edit(context) {
      const source = { itemId, inPoint, outPoint, ...taken, frameScaling: usualScaling(itemId) };
      return dragToTimeline(context, source, { at, mode: isInserting ? 'insert' : 'overwrite', ...placed(context, source) });
    },
  };
}

function planTransition({ id }: DraggedEffect, { row: { track }, frame }: DropPlace): Plan | undefined {
  const cutAt = nearestEditPoint(track, frame);
  if (cutAt === undefined) return undefined;
  const durationFrames = usualLength(getState().transitionDefaults, track.kind, sequenceFps());
  const request = { effectId: id, trackId: track.id, cutAt, durationFrames };
  return {
    label: track.kind === 'video' ? t('Apply Video Transition') : t('Apply Audio Transition'),
    key: `${track.id} ${cutAt}`,
    snapped: cutAt,
    edit: ({ sequence }: EditContext) => { applyTransition(sequence, request); },
  };
}

function planEffect({ id }: DraggedEffect, { row: { track }, frame }: DropPlace): Plan | undefined {
  const clip = clipAt(track, frame);
  return clip && {
    label: t('Apply {name}', { name: effectDefinition(id).name }), key: clip.id, takes: clip.id, edit: (context) => applyEffect(context, id, [clip.id]),
  };
}

/** Puts a title down, on this track or the nearest free one above it. */
function planTemplate({ sequence, view }: Scene, templateId: string, { row: { kind, track }, frame }: DropPlace): Plan | undefined {
  const template = graphicTemplateById(templateId);
  if (!template) return undefined;
  const at = snapPoint(sequence, frame, SNAP_PIXELS * view.scale) ?? frame;
  const trackId = kind === 'video' ? track.id : undefined;
  return {
    label: addTitleLabel(template.name),
    key: `${track.id} ${at}`,
    snapped: at,
    puts: 'over',
    edit: (context) => {
      const clip = placeTitleClip(context, template.name, { at, seconds: template.duration, trackId });
      return { ...editResult(template.name), created: clip ? [clip] : [] };
    },
    carryOut: () => addGraphicsTemplate(templateId, at, trackId),
  };
}

/** What a drag from another panel does at a place. Nothing where it can't land. */
export function planDrop(scene: Scene, { kind, value }: DragData<DragValues>, place: DropPlace): Plan | undefined {
  if (place.row.track.locked) return undefined;
  switch (kind) {
    case 'item': return planItem(scene, value, false, place);
    case 'source': return planItem(scene, value, true, place);
    case 'template': return planTemplate(scene, value, place);
    case 'effect': return value.kind === place.row.kind ? (value.transition ? planTransition : planEffect)(value, place) : undefined;
    default: return undefined;
  }
}
