import type { CaptionTrack } from '../../../../src/core/model/captions';
import type { Sequence, Track } from '../../../../src/core/model/sequence';
import { CAPTION_ROW_HEIGHT } from './geometry';

interface Place {
  /** Pixels from the first row's upper edge. */
  top: number;
  height: number;
}

export interface TrackRow extends Place {
  kind: 'video' | 'audio';
  track: Track;
}

export interface CaptionRow extends Place {
  kind: 'caption';
  track: CaptionTrack;
}

export type Row = TrackRow | CaptionRow;

/** Worked out once for each sequence, which never changes. */
const known = new WeakMap<Sequence, readonly Row[]>();

/** From top to bottom: pictures with the highest track first, sounds, captions. */
export function rowsOf(sequence: Sequence): readonly Row[] {
  const rows = known.get(sequence) ?? placeRows(sequence);
  known.set(sequence, rows);
  return rows;
}

function placeRows({ videoTracks, audioTracks, captionTracks }: Sequence): Row[] {
  let top = 0;
  const place = (height: number): Place => {
    top += height;
    return { top: top - height, height };
  };
  return [
    ...[...videoTracks.toReversed(), ...audioTracks].map((track): Row => ({ kind: track.kind, track, ...place(track.height) })),
    ...captionTracks.map((track): Row => ({ kind: 'caption', track, ...place(CAPTION_ROW_HEIGHT) })),
  ];
}

export function rowsHeight(rows: readonly Row[]): number {
  const last = rows.at(-1);
  return last ? last.top + last.height : 0;
}

export const rowAt = (rows: readonly Row[], y: number): Row | undefined => rows.find(({ top, height }) => y >= top && y < top + height);
