import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { usedItemIds } from '../../model/housekeeping/usedItems';
import type { MediaKind } from '../../model/media/media';
import { isStill } from '../../model/media/media';
import { isSoundOnly } from '../../model/simple/addItem';
import { sequencesIn } from '../../model/timeline/items';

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

let placed: { film?: Sequence; ids: ReadonlySet<string> } = { ids: new Set() };

/** The items that the film shows or plays, also in its scenes and merged clips: the same set for as long as they are the same. */
export function placedItemIds(project: Project): ReadonlySet<string> {
  const film = project.sequences[project.activeSequenceId ?? ''];
  if (film === placed.film) return placed.ids;
  const ids = usedItemIds(project, film ? sequencesIn(project, film.id) : []);
  const isSame = ids.size === placed.ids.size && [...ids].every((id) => placed.ids.has(id));
  placed = { film, ids: isSame ? placed.ids : ids };
  return placed.ids;
}
