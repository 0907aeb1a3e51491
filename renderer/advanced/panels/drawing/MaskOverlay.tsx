/*
 * Draws the masks of the clip in focus over the picture as SVG and lets the pointer reshape them.
 * `MaskOverlay` finds the clip and how each effect's masks lie at the playhead, and a `MaskShape`
 * for each mask turns presses into edits. Two sets of points must be kept apart: the stored ones,
 * which edits change, and those of the current time, which are drawn and may be offset from them.
 * Drags preview through `followed` and commit once at the end.
 */
import type { MouseEvent, PointerEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Mask } from '../../../../src/core/model/effects';
import { drawnMasks, findMask } from '../../../model/effects/effects';
import { clipEnd, findClip, placedClip } from '../../../model/timeline/lookup';
import { maskOffsetAt, maskPointsAt } from '../../../render/masks/mask';
import { classes, useDrag } from '../../../ui';
import { useTaken } from '../../controls';
import type { ProjectEdit } from '../../core/store/edits';
import { activeOf, followed, mutate, shownProject } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import type { Point } from '../../media/tracking/follow';
import { withoutPoint, withPointAt } from './maskPoints';
import type { PictureSize } from './pictureSize';
import type { Lying } from './places';
import { masksLying, movedBy } from './places';

/** Pixels across a handle. */
const HANDLE = 10;

/** Gives a mask other points, or takes it away without any. It is found by its ids: it may be gone. */
const pointsEdit = (clipId: string, effectId: string, maskId: string, points?: Point[]): ProjectEdit => (_, sequence) => {
  const clip = sequence && findClip(sequence, clipId);
  const found = clip && findMask(clip, effectId, maskId);
  // Returning false tells that nothing was changed.
  if (!found) return false;
  const { effect, mask } = found;
  if (points) mask.points = points;
  else effect.masks = effect.masks?.filter(({ id }) => id !== maskId);
  return true;
};

interface ShapeProps extends PictureSize {
  clipId: string;
  effectId: string;
  mask: Mask;
  /** Frames from the clip's start. */
  time: number;
  lying: Lying;
}

function MaskShape({ clipId, effectId, mask, time, lying, width, height }: ShapeProps) {
  const startDrag = useDrag();
  const { id, name, kind, points, inverted } = mask;
  const edited = (changed?: Point[]) => pointsEdit(clipId, effectId, id, changed);
  // Only a `bezier` can lose single points. Undefined stands for "no points left to give", which
  // the callers below read differently: deleting takes the whole mask, while an Alt press becomes
  // a plain drag.
  const withoutGrip = (i: number) => (kind === 'bezier' ? withoutPoint(points, i) : undefined);
  const [, take] = useTaken<number | 'mask'>((taken) => {
    const fewer = taken === 'mask' ? undefined : withoutGrip(taken);
    mutate(fewer ? t('Edit Mask') : t('Delete Mask'), edited(fewer));
  });
  const seen = maskPointsAt(mask, time);
  const onScreen = (place: Point): Point => {
    const [x, y] = lying.toFrame(place);
    return [x * width, y * height];
  };

  /** Moves one point, or all. */
  const drag = (event: PointerEvent<SVGElement>, only?: number) => {
    // `??` and not `||`, as the point at 0 is a point too and not the whole mask.
    if (event.button === 0) take(only ?? 'mask');
    const { onPreview, onCommit } = followed(t('Edit Mask'), edited);
    // Reckons from the stored points as they were at the press, with the whole way since then, so
    // that previews don't add up. `movedBy` turns the way on the screen into the mask's own
    // directions: 64 pixels of a picture 640 wide go in as 0.1.
    const moved = ({ dx, dy }: { dx: number; dy: number }) => {
      const [x, y] = movedBy(lying, [dx / width, dy / height]);
      return points.map((point, i): Point => (only === undefined || only === i ? [point[0] + x, point[1] + y] : point));
    };
    startDrag(event, {
      onMove: (movement) => onPreview(moved(movement)),
      onEnd: (movement) => {
        // A press that ends where it began commits nothing, and clears the preview instead.
        if (movement && (movement.dx || movement.dy)) onCommit(moved(movement));
        else onPreview(null);
      },
    });
  };
  const pressHandle = (event: PointerEvent<SVGElement>, i: number) => {
    const fewer = event.altKey && event.button === 0 ? withoutGrip(i) : undefined;
    if (!fewer) {
      drag(event, i);
      return;
    }
    // `drag` isn't called on this path, so the press has to be kept from what lies around the mask
    // here.
    event.stopPropagation();
    mutate(t('Edit Mask'), edited(fewer));
  };
  const addPoint = ({ currentTarget, clientX, clientY }: MouseEvent<SVGElement>) => {
    if (kind !== 'bezier') return;
    const picture = currentTarget.ownerSVGElement!.getBoundingClientRect();
    // The way back from the pointer: to a share of the picture, then to the mask's own place. The
    // offset at this time has to come off as well, since stored points don't include it. Seen at
    // 0.5 with an offset of 0.1, the new point is stored at 0.4; otherwise it would appear beside
    // the pointer.
    const [x, y] = lying.fromFrame([(clientX - picture.left) / width, (clientY - picture.top) / height]);
    const [dx, dy] = maskOffsetAt(mask, time);
    mutate(t('Edit Mask'), edited(withPointAt(points, [x - dx, y - dy])));
  };

  const shape = {
    className: classes('drawing-mask', inverted && 'is-inverted'),
    onPointerDown: (event: PointerEvent<SVGElement>) => drag(event), onDoubleClick: addPoint,
  };
  // The fallbacks keep a box with too few points drawable: with one point both corners coincide.
  const [first = [0, 0], second = first] = seen;
  // A box or an ellipse is held by its two corners alone. The grips are drawn after the shape, so
  // they lie on top and get the press first.
  const grips = kind === 'bezier' ? seen : seen.slice(0, 2);
  const drawn = (props: React.SVGProps<SVGElement>) => (kind === 'bezier'
    ? <polygon {...props as React.SVGProps<SVGPolygonElement>} points={seen.map(onScreen).join(' ')} />
    : <BoxShape {...props as React.SVGProps<SVGPathElement>} isRound={kind === 'ellipse'} corners={[first, second]} onScreen={onScreen} />);
  return (
    <g role="group" aria-label={name}>
      {drawn({ className: 'drawing-mask-edge' })}
      {drawn(shape)}
      {grips.map((point, i) => {
        const [x, y] = onScreen(point);
        return (
          <rect
            key={i} className="drawing-grip" x={x - HANDLE / 2} y={y - HANDLE / 2} width={HANDLE} height={HANDLE}
            onPointerDown={(event) => pressHandle(event, i)}
          />
        );
      })}
    </g>
  );
}

interface BoxShapeProps extends React.SVGProps<SVGPathElement> {
  isRound: boolean;
  corners: [Point, Point];
  onScreen: (place: Point) => Point;
}

/** The box between two corners, or the ellipse in it, turned as the clip's picture is. */
function BoxShape({ isRound, corners: [[x1, y1], [x2, y2]], onScreen, ...shape }: BoxShapeProps) {
  // `u` and `v` run from 0 to 1 between the corners, so (0, 0) is the first corner and (1, 1) the
  // second.
  const at = (u: number, v: number) => onScreen([x1 + (x2 - x1) * u, y1 + (y2 - y1) * v]);
  const [origin, across, down] = [at(0, 0), at(1, 0), at(0, 1)];
  // Three places on the screen fix the whole turned and stretched box. With the origin at (10,
  // 20), across at (110, 20) and down at (10, 70), the matrix is 100 0 0 50 10 20, which takes (1,
  // 1) to (110, 70).
  const matrix = [across[0] - origin[0], across[1] - origin[1], down[0] - origin[0], down[1] - origin[1], ...origin];
  // Both paths fill the box from 0 to 1, so the same matrix fits either.
  const path = isRound ? 'M0 .5a.5 .5 0 1 0 1 0a.5 .5 0 1 0 -1 0z' : 'M0 0h1v1h-1z';
  return <path {...shape} d={path} transform={`matrix(${matrix.join(' ')})`} />;
}

/** The masks of the focused clip's effects, shaped on the picture that they limit. */
export function MaskOverlay(size: PictureSize) {
  const project = useApp(shownProject);
  const playhead = useApp((state) => state.playhead);
  const clipId = useApp(({ selection: { focusedClipId, clipIds } }) => focusedClipId ?? clipIds[0]);
  const sequence = activeOf(project);
  const placed = sequence && placedClip(sequence, clipId ?? '');
  if (!placed || placed.track.locked) return null;
  const { clip } = placed;
  // The end doesn't belong to the clip: one from 100 to 150 shows its masks at 149, not at 150.
  if (playhead < clip.start || playhead >= clipEnd(clip)) return null;
  const effects = clip.effects.filter((effect) => drawnMasks(effect).length > 0);
  if (effects.length === 0) return null;
  const time = playhead - clip.start;
  return (
    <svg className="drawing-marks" width={size.width} height={size.height}>
      {effects.map((effect) => {
        // Worked out once for an effect and shared by its masks.
        const lying = masksLying({ project, sequence, clip }, effect, time);
        return drawnMasks(effect).map((mask) => (
          <MaskShape key={mask.id} {...size} clipId={clip.id} effectId={effect.id} mask={mask} time={time} lying={lying} />
        ));
      })}
    </svg>
  );
}
