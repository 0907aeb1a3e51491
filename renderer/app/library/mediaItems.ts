import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { MediaKind } from '../../model/media/media';
import { isStill } from '../../model/media/media';
import { isSoundOnly } from '../../model/simple/addItem';
import { allTracks } from '../../model/timeline/lookup';

/** An item that stands for a file of the person's. */
export type MediaItem = ProjectItem & Required<Pick<ProjectItem, 'media'>>;

const isMediaItem = (item: ProjectItem): item is MediaItem => item.kind === 'media' && item.media !== undefined;

/** In the order in which they came into the project. */
export const mediaItemsOf = ({ items }: Pick<Project, 'items'>): MediaItem[] => Object.values(items).filter(isMediaItem);

/** What an item is, by what its file holds: a recorded voice lies in a file that may also hold a video. */
export function mediaKindOf(item: ProjectItem): MediaKind {
  if (isStill(item)) return 'photo';
  return isSoundOnly(item) ? 'audio' : 'video';
}

/** The items that the film shows or plays. */
export function placedItemIds({ sequences, activeSequenceId }: Pick<Project, 'sequences' | 'activeSequenceId'>): Set<string> {
  const film = sequences[activeSequenceId ?? ''];
  return new Set((film ? allTracks(film) : []).flatMap(({ clips }) => clips.flatMap(({ itemId }) => itemId ?? [])));
}
