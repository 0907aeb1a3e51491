import type { Clip } from '../../../src/core/model/clip';
import type { Track } from '../../../src/core/model/sequence';
import { clipEnd, nearestTo } from './lookup';
import { cameraChanges } from './multicamAngles';
import { forReading } from './reading';

/** Where a clip begins, where another camera is seen in it, and where it ends: all that looks like a cut is one. */
export const editPointsOf = (clip: Clip): number[] => [clip.start, ...cameraChanges(clip), clipEnd(clip)];

/** Those of all clips, each once, ascending. */
export const editPoints = (track: Track): number[] => [...new Set(forReading(track.clips).flatMap(editPointsOf))].sort((a, b) => a - b);

/** Of two equally near ones the earlier. */
export const nearestEditPoint = (track: Track, frame: number): number | undefined => nearestTo(frame, editPoints(track));
