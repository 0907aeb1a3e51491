import type { Clip } from '../../../../src/core/model/clip';
import type { Graphic, GraphicLayer } from '../../../../src/core/model/graphics';
import type { Project } from '../../../../src/core/model/project';
import { squareSize } from '../../frameGraph/frameShape';
import { drawnLayers } from '../../titles/layerTree';
import { pinnedPace } from '../../titles/responsive';
import { seqOf } from '../lanes';
import { growLayers, placeLayer } from './placeLayer';
import { primaryLayerOf, textDoc } from './simpleGraphic';
import type { StickerProps } from './simpleSticker';
import { getSticker, setSticker } from './simpleSticker';
import { getText, setText } from './simpleText';
import type { SimpleAnimation, SimpleTextProps } from './textPresets';

/** Where a title or a sticker stands, and how large it is. */
export type TitlePlace = Pick<SimpleTextProps, 'x' | 'y' | 'scale'>;

export const getTitle = (project: Project, clip: Clip): SimpleTextProps | StickerProps | null => getText(project, clip) ?? getSticker(project, clip);

export function setTitle(project: Project, clip: Clip, part: Partial<TitlePlace & SimpleAnimation>): void {
  if (getText(project, clip)) setText(project, clip, part);
  else setSticker(project, clip, part);
}

const layerPace = (project: Project, graphic: Graphic, { responsive }: GraphicLayer) => pinnedPace(responsive, graphic, squareSize(seqOf(project).settings));

/** How far a title goes in its film's frame, in fractions of it, for each fraction by which its place changes. */
export function paceOf(project: Project, clip: Clip): [across: number, down: number] {
  const graphic = textDoc(project, clip);
  const layer = graphic && primaryLayerOf(graphic);
  return layer ? layerPace(project, graphic, layer) : [1, 1];
}

/** Moves or resizes a title with all that it shows: what lies around its text, or its sticker, goes along and grows around the same place. */
export function moveTitle(project: Project, clip: Clip, part: Partial<TitlePlace>): void {
  const graphic = textDoc(project, clip);
  const main = graphic && primaryLayerOf(graphic);
  if (!main) return;
  const [[fromX, fromY], [size]] = [main.position, main.scale];
  setTitle(project, clip, part);
  const [across, down] = layerPace(project, graphic, main);
  const [dx, dy] = [(main.position[0] - fromX) * across, (main.position[1] - fromY) * down];
  const isOther = ({ id }: GraphicLayer) => id !== main.id;
  // It may be a group, or lie in one.
  const others = drawnLayers(graphic.layers.filter(isOther)).filter(isOther);
  for (const layer of others) {
    const [ownAcross, ownDown] = layerPace(project, graphic, layer);
    placeLayer(layer, [layer.position[0] + dx / ownAcross, layer.position[1] + dy / ownDown]);
  }
  growLayers(others, main.position, main.scale[0] / size);
}
