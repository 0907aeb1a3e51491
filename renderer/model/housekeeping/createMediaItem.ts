import { newId } from '../../../src/core/model/ids';
import type { MediaInfo } from '../../../src/core/model/media';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Rational } from '../../../src/core/time/rational';
import { rational, secondsToFrames } from '../../../src/core/time/rational';
import { itemName, playedFramesOf } from '../media/media';

/** What a file doesn't say. */
export interface UnsaidFacts {
  /** By which photos and sounds count. */
  rate: Rational;
  photoSeconds: number;
}

const USUAL: UnsaidFacts = { rate: rational(25), photoSeconds: 5 };

/** An item for a file, to be filed in a bin. */
export function createMediaItem(
  { settings: { labelDefaults } }: Project, given: MediaInfo, parentId: string, { rate, photoSeconds } = USUAL,
): ProjectItem {
  const media = given.still && given.video ? { ...given, video: { ...given.video, frameRate: rate } } : given;
  const frameRate = media.video?.frameRate ?? rate;
  const frames = playedFramesOf(media) ?? Math.max(1, secondsToFrames(media.durationSeconds, frameRate));
  return {
    id: newId('item'),
    kind: 'media',
    name: itemName(media.fileName),
    parentId,
    media,
    frameRate,
    durationFrames: media.still ? secondsToFrames(photoSeconds, frameRate) : frames,
    label: media.video ? labelDefaults.media : labelDefaults.audio,
    createdAt: Date.now(),
  };
}
