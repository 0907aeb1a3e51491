import { t } from '../../../packages/app-core/i18n/translator';
import type { ParamValue } from '../../../src/core/model/animation';
import { newId } from '../../../src/core/model/ids';
import { isAnimatedParam } from '../../../src/core/model/keyframes';
import type { ChannelLayout, Sequence, Submix, Track } from '../../../src/core/model/sequence';
import { createTrack } from '../../../src/core/model/sequence';
import { forReading } from './reading';

export type TrackPlacement = 'before-first' | 'after-last';

/** How many tracks to add; absent is none. */
export interface TrackAddRequest {
  video?: number;
  audio?: number;
  submix?: number;
  /** Absent: after the last. */
  videoPlacement?: TrackPlacement;
  audioPlacement?: TrackPlacement;
  /** Absent: stereo. */
  audioChannelLayout?: ChannelLayout;
}

/** Counts the tracks of one kind anew. Names that a person gave stay. */
export function renumberTracks(tracks: readonly Track[], kind: 'video' | 'audio'): void {
  for (const [index, track] of tracks.entries()) {
    track.index = index;
    if (/^[VA]\d+$/.test(track.name)) track.name = `${kind === 'video' ? 'V' : 'A'}${index + 1}`;
  }
}

/**
 * Lets track mattes name the tracks that they named before: they count them from 1. `from` and `to` hold the ids of those tracks,
 * then and now; one that isn't known keeps its number. A matte whose track has gone names none.
 */
export function keepMattes(tracks: readonly Pick<Track, 'clips'>[], from: readonly (string | undefined)[], to: readonly string[]): void {
  const renumbered = (value: ParamValue): ParamValue => {
    const number = Math.max(1, Math.round(Number(value)));
    const id = from[number - 1];
    const now = id === undefined ? number : (to.indexOf(id) + 1 || to.length + 1);
    return now === number ? value : now;
  };
  for (const { clips } of tracks) {
    for (const [i, { effects }] of forReading(clips).entries()) {
      for (const [k, { effectId, params: { matte } }] of effects.entries()) {
        if (effectId !== 'track-matte-key' || matte === undefined) continue;
        clips[i]!.effects[k]!.params.matte = isAnimatedParam(matte)
          ? { ...matte, value: renumbered(matte.value), keyframes: matte.keyframes.map((key) => ({ ...key, value: renumbered(key.value) })) }
          : renumbered(matte);
      }
    }
  }
}

const idsOf = (tracks: readonly Track[]) => tracks.map(({ id }) => id);

function addTracksOf(
  tracks: Track[],
  kind: 'video' | 'audio',
  count = 0,
  place?: TrackPlacement,
  fields?: Partial<Track>,
): void {
  if (count === 0) return;
  const added = Array.from({ length: count }, (_, i) =>
    createTrack(kind, tracks.length + i, { targeted: false, ...fields }));
  const before = idsOf(tracks);
  if (place === 'before-first') tracks.unshift(...added);
  else tracks.push(...added);
  renumberTracks(tracks, kind);
  keepMattes(tracks, before, idsOf(tracks));
}

function createSubmix(number: number): Submix {
  return {
    id: newId('submix'),
    name: t('Submix {value}', { value: number }),
    channelLayout: 'stereo',
    volumeDb: 0,
    pan: 0,
    muted: false,
    solo: false,
    inserts: [],
    sends: [],
    outputId: null,
    automationMode: 'read',
  };
}

export function addTracks(sequence: Sequence, request: TrackAddRequest): void {
  const { audioChannelLayout: channelLayout = 'stereo' } = request;
  addTracksOf(sequence.videoTracks, 'video', request.video, request.videoPlacement);
  addTracksOf(sequence.audioTracks, 'audio', request.audio, request.audioPlacement, { channelLayout });
  for (let i = 0; i < (request.submix ?? 0); i++) sequence.submixes.push(createSubmix(sequence.submixes.length + 1));
}

/** The tracks go with their clips or captions. */
export function deleteTracks(sequence: Sequence, ids: readonly string[]): void {
  const stays = ({ id }: { id: string }) => !ids.includes(id);
  const before = idsOf(sequence.videoTracks);
  sequence.videoTracks = sequence.videoTracks.filter(stays);
  sequence.audioTracks = sequence.audioTracks.filter(stays);
  sequence.captionTracks = sequence.captionTracks.filter(stays);
  renumberTracks(sequence.videoTracks, 'video');
  renumberTracks(sequence.audioTracks, 'audio');
  keepMattes(sequence.videoTracks, before, idsOf(sequence.videoTracks));
}
