import type { MediaInfo } from '../../../src/core/model/media';
import type { Project } from '../../../src/core/model/project';
import { framesOf, isStill } from '../media/media';
import { sourceRate } from '../time/itemTime';
import { allTracks } from '../timeline/lookup';
import { onPlainTracks } from '../timeline/plainTracks';
import { forReading } from '../timeline/reading';
import { itemSourceFrames } from './sourceItem';

/**
 * Gives an item the facts of a file: its length, and to its clips what they can take of it. A photo keeps its length, a
 * subclip its range. Called for whatever changes an item's file, or the rate at which it is read.
 */
export function setItemMedia(project: Project, itemId: string, media: MediaInfo): void {
  const item = project.items[itemId];
  if (!item) return;
  item.media = media;
  delete item.offline;
  if (!isStill(item) && item.kind !== 'subclip') {
    const frames = framesOf(media);
    if (frames === undefined) {
      delete item.durationFrames;
    } else {
      // Read at another rate, it has as many frames and another length.
      item.frameRate = sourceRate(item, media.video!.frameRate);
      item.durationFrames = frames;
    }
  }
  for (const sequence of Object.values(project.sequences)) {
    if (!allTracks(forReading(sequence)).some(({ clips }) => clips.some((clip) => clip.itemId === itemId))) continue;
    const sourceDuration = itemSourceFrames(project, item, sequence.settings.timebase);
    onPlainTracks(sequence, (plain) => {
      for (const clip of allTracks(plain).flatMap(({ clips }) => clips)) {
        if (clip.itemId !== itemId) continue;
        if (sourceDuration === undefined) delete clip.sourceDuration;
        else clip.sourceDuration = sourceDuration;
      }
    });
  }
}
