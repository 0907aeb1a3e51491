import type { Graphic, Responsive } from '../../../src/core/model/graphics';
import { titleScale } from '../../../src/core/model/titleScale';
import type { LayerBox } from './layerBounds';

type Size = Pick<Graphic, 'width' | 'height'>;

/**
 * The time at which a title's keyframes are read, at a frame of its clip. `madeFor` is the length of the title's item. With
 * an intro and an outro, keyframes within them keep their distance from the clip's start and end; those between stretch.
 */
export function keyframeTime({ responsiveTime }: Pick<Graphic, 'responsiveTime'>, frame: number, duration: number, madeFor = duration): number {
  const { introDuration: intro, outroDuration: outro } = responsiveTime;
  if (intro + outro <= 0 || madeFor === duration) return frame;
  const cutsIn = (length: number) => {
    const fit = Math.min(1, length / (intro + outro));
    return [0, intro * fit, length - outro * fit, length];
  };
  const [own, made] = [cutsIn(duration), cutsIn(madeFor)];
  const part = frame < own[1]! ? 0 : frame >= own[2]! ? 2 : 1;
  const [from, to, start, end] = [own[part]!, own[part + 1]!, made[part]!, made[part + 1]!];
  return to > from ? start + (frame - from) * ((end - start) / (to - from)) : start;
}

/**
 * One axis of a box in a frame of another shape than the title. `share`: the title's length along it over the frame's, both in
 * pixels of a 1080-line frame. Pinned at both sides a shape stretches; a text stays in the middle of its place.
 */
function pinnedAxis(start: number, length: number, share: number, atStart: boolean, atEnd: boolean, isText: boolean): [start: number, length: number] {
  // The type of a text is as large in every frame; a shape takes its share of it.
  const own = isText ? length * share : length;
  const [near, far] = [start * share, 1 - (1 - start - length) * share];
  if (atStart && atEnd) return isText ? [(near + far - own) / 2, own] : [near, Math.max(0, far - near)];
  if (atStart) return [near, own];
  return atEnd ? [far - own, own] : [start, length];
}

/** The lengths of a title over those of a frame of another shape, both in pixels of a 1080-line frame; nothing for a layer that isn't pinned there. */
function sharesOf({ pinTo }: Responsive, title: Size, frame: Size): [across: number, down: number] | undefined {
  if (pinTo !== 'frame' || title.width * frame.height === title.height * frame.width) return undefined;
  const unit = titleScale(frame.width, frame.height) / titleScale(title.width, title.height);
  return [title.width * unit / frame.width, title.height * unit / frame.height];
}

/** Where a layer stands in a frame of another shape: a side that is pinned keeps its distance from the frame's edge. */
export function pinnedBox(box: LayerBox, responsive: Responsive, title: Size, frame: Size, isText: boolean): LayerBox {
  const shares = sharesOf(responsive, title, frame);
  if (!shares) return box;
  const [x, width] = pinnedAxis(box.x, box.width, shares[0], responsive.pinLeft, responsive.pinRight, isText);
  const [y, height] = pinnedAxis(box.y, box.height, shares[1], responsive.pinTop, responsive.pinBottom, isText);
  return { x, y, width, height };
}

/** How far a layer goes in a frame of another shape, in fractions of it, for each fraction of the title that it is moved by. */
export function pinnedPace(responsive: Responsive, title: Size, frame: Size): [across: number, down: number] {
  const [across, down] = sharesOf(responsive, title, frame) ?? [1, 1];
  return [responsive.pinLeft || responsive.pinRight ? across : 1, responsive.pinTop || responsive.pinBottom ? down : 1];
}
