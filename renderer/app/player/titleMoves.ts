import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { placeInPicture } from '../../model/frameGraph/placement';
import type { TitlePlace } from '../../model/simple/titles/simpleTitle';
import { getTitle, moveTitle, paceOf } from '../../model/simple/titles/simpleTitle';
import type { Drag, Movement } from '../../ui';
import type { ClipChange } from '../editing/clipSteps';
import { commitOnClip, onClip } from '../editing/clipSteps';
import { simpleStore } from '../store/simpleStore';
import { lyingAt } from './drawnTitles';
import { previewEdit } from './preview';

/** In fractions of the picture, both ways together: less is a press, not a move. */
const LEAST_MOVE = 0.002;

/** Shows a change on the picture without making it; null shows the film as it is. */
export const previewTitle = ({ id }: Clip, change: ClipChange | null) => previewEdit(change && onClip(id, change));

/** Ends a preview with a step of the history, or with none. */
export function finishTitle(clip: Clip, label: string, change: ClipChange | undefined): void {
  previewTitle(clip, null);
  if (change) commitOnClip(clip.id, label, change);
}

export const placed = (part: Partial<TitlePlace>): ClipChange => (changed, film) => moveTitle(film, changed, part);

/** Pixels on the screen. */
type Size = Pick<DOMRect, 'width' | 'height'>;
type Way = Pick<Movement, 'dx' | 'dy'>;

/** Takes a title or sticker along on a picture of that size, also where the advanced editor made it smaller or turned it as a whole. */
export function moverOf(project: Project, clip: Clip, { width, height }: Size): (way: Way) => ClipChange {
  const { x, y } = getTitle(project, clip)!;
  const [across, down] = paceOf(project, clip);
  const lying = lyingAt(project, clip, simpleStore.get().playhead);
  const [fromX, fromY] = placeInPicture(lying, [0, 0]);
  return ({ dx, dy }) => {
    const [toX, toY] = placeInPicture(lying, [dx / width, dy / height]);
    return placed({ x: x + (toX - fromX) / across, y: y + (toY - fromY) / down });
  };
}

/** A drag that moves a title or sticker, once it is at least so many pixels long. */
export function titleDrag(project: Project, clip: Clip, picture: Size, leastPixels = 0): Drag {
  const moved = moverOf(project, clip, picture);
  const isMove = ({ dx, dy }: Way) =>
    Math.hypot(dx, dy) >= leastPixels && Math.abs(dx / picture.width) + Math.abs(dy / picture.height) > LEAST_MOVE;
  return {
    onMove: (way) => previewTitle(clip, isMove(way) ? moved(way) : null),
    onEnd: (way) => finishTitle(clip, t('Move'), way && isMove(way) ? moved(way) : undefined),
  };
}
