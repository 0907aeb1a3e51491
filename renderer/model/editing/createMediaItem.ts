import { newId } from '../../../src/core/model/ids';
import type { MediaInfo } from '../../../src/core/model/media';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { rational, secondsToFrames } from '../../../src/core/time/rational';
import { framesOf } from '../media/media';

/** Photos and sounds count by this rate. */
const OTHER_RATE = rational(25);
const PHOTO_SECONDS = 5;

/** An item for a file, to be filed in a bin. */
export function createMediaItem({ settings: { labelDefaults } }: Project, media: MediaInfo, parentId: string): ProjectItem {
  const frameRate = media.video?.frameRate ?? OTHER_RATE;
  const frames = framesOf(media) ?? Math.max(1, secondsToFrames(media.durationSeconds, frameRate));
  return {
    id: newId('item'),
    kind: 'media',
    name: media.fileName,
    parentId,
    media,
    frameRate,
    durationFrames: media.still ? secondsToFrames(PHOTO_SECONDS, frameRate) : frames,
    label: media.video ? labelDefaults.media : labelDefaults.audio,
    createdAt: Date.now(),
  };
}
