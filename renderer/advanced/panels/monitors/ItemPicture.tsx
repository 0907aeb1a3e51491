import { shownProject } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import { sourceFilm } from '../../media/playback/sourceFilm';
import { FilmPicture } from './FilmPicture';

interface ItemPictureProps {
  itemId: string;
  /** Counted as in the source monitor. */
  frame: number;
  /** Pixels that it may have at most. */
  width: number;
  height: number;
  label: string;
}

/** One frame of an item, small. */
export function ItemPicture({ itemId, frame, width, height, label }: ItemPictureProps) {
  const project = useApp(shownProject);
  const item = project.items[itemId];
  if (!item) return null;
  const film = sourceFilm(project, item);
  const { frameWidth, frameHeight } = film.sequence.settings;
  const scale = Math.min(width / frameWidth, height / frameHeight);
  const side = (length: number) => Math.max(2, Math.round(length * scale));
  return <FilmPicture film={film} frame={frame} width={side(frameWidth)} height={side(frameHeight)} label={label} />;
}
