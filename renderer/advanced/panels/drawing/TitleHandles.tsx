/*
 * Lets layers of titles be selected, moved and scaled directly on the picture. `TitleArea` takes
 * presses anywhere on it, while `TitleHandles` draws frames round the selected layers, with
 * corners for scaling and arrow keys for moving. Both read the selection in the store and not each
 * other, so what one selects the other frames. Movements are turned into shares of the picture
 * first, and `followed` makes previews and one commit from them.
 */
import type { KeyboardEvent, PointerEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { GraphicLayer } from '../../../../src/core/model/graphics';
import { placedClip } from '../../../model/timeline/lookup';
import type { TitleInFrame } from '../../../model/titles/layersInFrame';
import { moveInFrame, scaleInFrame } from '../../../model/titles/layersInFrame';
import { findLayer } from '../../../model/titles/layerTree';
import { layerValueAt } from '../../../model/titles/layerValues';
import type { Movement } from '../../../ui';
import { arrowMovement, useDrag } from '../../../ui';
import { editTitle } from '../../core/commands/addTitle';
import { useDeleteLayers } from '../../core/commands/deleteLayers';
import { editedTitle, editedTitleClip, titleFrame, titleTime } from '../../core/commands/subjects';
import type { ProjectEdit } from '../../core/store/edits';
import { activeOf, activeSequence, followed, shownProject } from '../../core/store/edits';
import { setSelection } from '../../core/store/selection';
import { getState } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import type { Point } from '../../media/tracking/follow';
import { layerUnder, openUnder } from './layerUnder';
import type { PictureSize } from './pictureSize';
import { movedBy, pictureLying } from './places';
import type { SeenLayer } from './seenLayers';
import { seenLayers } from './seenLayers';

/** Pixels: less is a press, not a movement. */
const LEAST_MOVE = 3;

/** Percent. */
const SCALES = { least: 1, most: 1000 };

/** What is edited, as it lies at the playhead. */
function edited() {
  const { project, playhead } = getState();
  // Needs a title being edited in an active sequence. The callers see to it: they come here only
  // with layers selected or handles on the picture.
  const [clip, sequence, graphicId] = [editedTitleClip()!, activeSequence()!, editedTitle()];
  const shown: TitleInFrame = { title: project.graphics[graphicId]!, frame: titleFrame()!, time: titleTime() };
  return { graphicId, shown, lying: pictureLying({ project, sequence, clip }, playhead - clip.start) };
}

/** A step on layers of the edited title, by their ids. */
const layerEdit = (graphicId: string, ids: readonly string[], edit: (layer: GraphicLayer) => void): ProjectEdit => ({ graphics }) => {
  const graphic = graphics[graphicId];
  // Ids that no longer lead to a layer drop out, and with none left the edit reports that it
  // changed nothing.
  const layers = graphic ? ids.flatMap((id) => findLayer(graphic, id) ?? []) : [];
  layers.forEach(edit);
  return layers.length > 0;
};

/** Moves the selected layers by a part of the frame. */
function movement(): ReturnType<typeof followed<Point>> {
  // Read once when the movement starts, so its previews and its commit share one time and one
  // placing of the clip.
  const { graphicId, shown, lying } = edited();
  const { layerIds } = getState().selection;
  return followed(t('Position'), (by: Point) => layerEdit(graphicId, layerIds, (layer) => moveInFrame(layer, movedBy(lying, by), shown)));
}

/** Scales a layer from one of its corners, while the one across stays where it is. */
function scaling(id: string, fixed: Point): ReturnType<typeof followed<number>> {
  const { graphicId, shown, lying } = edited();
  return followed(t('Scale'), (wanted: number) => layerEdit(graphicId, [id], (layer) => {
    const [sx, sy] = layerValueAt(layer, 'scale', shown.time);
    // One factor serves both directions, so the proportions stay, and it is limited until neither
    // leaves the range. A layer scaled 50 by 200 can grow at most 1000 / 200 = 5 times and shrink
    // to 1 / 50 = 0.02: a wanted 8 becomes 5.
    const factor = Math.min(SCALES.most / Math.max(sx, sy), Math.max(SCALES.least / Math.min(sx, sy), wanted));
    scaleInFrame(layer, factor, lying.fromFrame(fixed), shown);
  }));
}

/** Selects what is pressed on the picture. With Shift it joins what is selected, or leaves it. */
function selectUnder(event: PointerEvent<Element>): boolean {
  const under = layerUnder(event);
  const { layerIds } = getState().selection;
  if (!under) {
    if (layerIds.length > 0) setSelection({ layerIds: [] });
    return false;
  }
  const { clip, graphic, layer: { topId, id } } = under;
  const isEdited = editedTitleClip()?.id === clip.id && editedTitle() === graphic.id;
  // A layer may be selected by its own id or by that of the topmost one holding it, so both count,
  // and Shift removes both.
  const isSelected = isEdited && (layerIds.includes(topId) || layerIds.includes(id));
  // Shift works only within the title being edited; on another title the press goes over to that
  // one. A plain press on something selected changes nothing, so that several layers can be
  // dragged together by any of them.
  if (event.shiftKey && isEdited) setSelection({ layerIds: isSelected ? layerIds.filter((other) => other !== topId && other !== id) : [...layerIds, topId] });
  else if (!isSelected) editTitle(clip.id, graphic.id, topId);
  return true;
}

/** Selects and moves the layers of titles, and has text typed into them. */
export function TitleArea({ width, height }: PictureSize) {
  const startDrag = useDrag();
  const press = (event: PointerEvent<HTMLElement>) => {
    // The order matters: `selectUnder` changes the selection that `movement` then reads. A Shift
    // press can leave it empty although something was hit, and then there is nothing to move.
    if (event.button !== 0 || !selectUnder(event) || getState().selection.layerIds.length === 0) return;
    const { onPreview, onCommit } = movement();
    const isMove = ({ dx, dy }: Movement) => Math.hypot(dx, dy) >= LEAST_MOVE;
    // Stays true once the pointer has gone far enough, so a layer can also be brought back close
    // to its start. A way of (2, 2) is about 2.8 and still a press, (3, 0) is a movement.
    let moves = false;
    startDrag(event, {
      onMove: (moved) => {
        moves ||= isMove(moved);
        if (moves) onPreview([moved.dx / width, moved.dy / height]);
      },
      onEnd: (moved) => {
        if (moved && moves) onCommit([moved.dx / width, moved.dy / height]);
        else if (moves) onPreview(null);
      },
    });
  };
  return <div className="drawing-area is-title" onPointerDown={press} onDoubleClick={openUnder} />;
}

/** What is selected of the edited title, as it is seen at the playhead. */
function useSelectedLayers(): SeenLayer[] {
  const project = useApp(shownProject);
  const playhead = useApp((state) => state.playhead);
  const layerIds = useApp(({ selection }) => selection.layerIds);
  const graphicId = useApp(editedTitle);
  const clipId = useApp((state) => editedTitleClip(state)?.id);
  const sequence = activeOf(project);
  // Without a clip both stay undefined, which the check below catches.
  const { clip, track } = (sequence && placedClip(sequence, clipId ?? '')) ?? {};
  const graphic = project.graphics[graphicId];
  // Handles are for what can be seen and changed: the clip enabled, its track neither hidden nor
  // locked, and the playhead on it, its end not included.
  if (!clip?.enabled || track?.hidden || track?.locked || !graphic || playhead < clip.start || playhead >= clip.start + clip.duration) return [];
  return seenLayers(project, sequence!, clip, graphic, playhead).filter(({ id, topId }) => layerIds.includes(id) || layerIds.includes(topId));
}

/** Frames around the selected layers. A single one has corners by which it is scaled. */
export function TitleHandles({ width, height }: PictureSize) {
  const startDrag = useDrag();
  const layers = useSelectedLayers();
  // Stands before the early return below, since hooks have to run in every render, also with
  // nothing selected.
  useDeleteLayers('program-monitor');
  const onScreen = ([x, y]: Point): Point => [x * width, y * height];
  const scale = (event: PointerEvent<SVGElement>, id: string, fixed: Point) => {
    const picture = event.currentTarget.ownerSVGElement!.getBoundingClientRect();
    const [fx, fy] = onScreen(fixed);
    const distance = (x: number, y: number) => Math.hypot(x - picture.left - fx, y - picture.top - fy);
    // Falls back to 1 when the press is exactly on the fixed corner, as the distance is divided by
    // later.
    const from = distance(event.clientX, event.clientY) || 1;
    const { onPreview, onCommit } = scaling(id, fixed);
    startDrag(event, {
      // The scale is the distance now over that at the press: taken 100 pixels from the fixed
      // corner and pulled to 150, the layer becomes 1.5 times as large.
      onMove: ({ x, y }) => onPreview(distance(x, y) / from),
      onEnd: (moved) => {
        if (moved && (moved.dx || moved.dy)) onCommit(distance(moved.x, moved.y) / from);
        else onPreview(null);
      },
    });
  };
  const moveByKey = (event: KeyboardEvent) => {
    const by = arrowMovement(event);
    // Each key press is a movement of its own, committed at once without a preview. Keys that
    // aren't arrows give no movement and pass.
    if (by) movement().onCommit([by.dx / width, by.dy / height]);
  };
  if (layers.length === 0) return null;
  const [first] = layers;
  return (
    <svg className="drawing-marks" width={width} height={height}>
      <g role="group" tabIndex={0} aria-label={t('Place on the picture, moved by the arrow keys')} onKeyDown={moveByKey}>
        {layers.map(({ id, corners }) => <polygon key={id} className="drawing-frame" points={corners.map(onScreen).join(' ')} />)}
        {layers.length === 1 && first!.corners.map((corner, i) => {
          const [x, y] = onScreen(corner);
          // The corner two further on is the one across, and it stays fixed: pulling 1 holds 3,
          // and pulling 3 holds (3 + 2) % 4 = 1.
          return <circle key={i} className="drawing-corner" cx={x} cy={y} r={5} onPointerDown={(event) => scale(event, first!.id, first!.corners[(i + 2) % 4]!)} />;
        })}
      </g>
    </svg>
  );
}
