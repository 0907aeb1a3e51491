import type { KeyboardEvent, PointerEvent } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { seqOf } from '../../model/simple/lanes';
import { getTitle } from '../../model/simple/titles/simpleTitle';
import { clipEnd, findClip } from '../../model/timeline/lookup';
import type { Box } from '../../render/overlay/canvas';
import { arrowMovement, useDrag } from '../../ui';
import { titleBoxInFrame } from './drawnTitles';
import { usePreviewedFilm } from './preview';
import { finishTitle, moverOf, placed, previewTitle, titleDrag } from './titleMoves';

const SMALLEST = 0.1;
/** Pixels. Between the corners of a smaller frame, nobody could take hold of a small title to move it, nor read it. */
const LEAST_FRAME = 40;

function frameAround({ x, y, w, h }: Box) {
  const [width, height] = [Math.max(w, LEAST_FRAME), Math.max(h, LEAST_FRAME)];
  return { left: x - (width - w) / 2, top: y - (height - h) / 2, width, height };
}

interface HandlesProps {
  project: Project;
  clip: Clip;
  /** Of the film. */
  frame: number;
  /** Pixels of the picture on the screen. */
  width: number;
  height: number;
}

/** A frame around the selected title or sticker, by which it is moved and resized on the picture. */
export function PictureHandles({ project, clip, frame, width, height }: HandlesProps) {
  const startDrag = useDrag();
  const props = getTitle(project, clip);
  const shown = usePreviewedFilm(project);
  const shownClip = findClip(seqOf(shown), clip.id);
  const isThere = shownClip && frame >= shownClip.start && frame < clipEnd(shownClip);
  const box = isThere && titleBoxInFrame(shown, shownClip, frame, width, height);
  if (!props || !box) return null;

  const moveByKey = (event: KeyboardEvent) => {
    const movement = arrowMovement(event);
    if (movement) finishTitle(clip, t('Move'), moverOf(project, clip, { width, height })(movement));
  };
  const resize = (event: PointerEvent<HTMLElement>) => {
    const frameBox = event.currentTarget.parentElement!.getBoundingClientRect();
    const [x, y] = [frameBox.x + frameBox.width / 2, frameBox.y + frameBox.height / 2];
    const start = Math.hypot(event.clientX - x, event.clientY - y) || 1;
    const factorAt = (at: { x: number; y: number }) => Math.max(SMALLEST, Math.hypot(at.x - x, at.y - y) / start);
    const resized = (factor: number) => placed({ scale: Math.round(props.scale * factor) });
    startDrag(event, {
      onMove: (movement) => previewTitle(clip, resized(factorAt(movement))),
      onEnd: (movement) => finishTitle(clip, t('Resize'), movement ? resized(factorAt(movement)) : undefined),
    });
  };
  return (
    <div
      className="player-handles" role="group" aria-label={t('Place on the picture, moved by the arrow keys')} tabIndex={0}
      onPointerDown={(event) => startDrag(event, titleDrag(project, clip, { width, height }))} onKeyDown={moveByKey}
      style={frameAround(box)}
    >
      {[0, 1, 2, 3].map((corner) => <b key={corner} data-corner={corner} onPointerDown={resize} />)}
    </div>
  );
}
