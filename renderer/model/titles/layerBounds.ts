import type { Graphic, GraphicLayer } from '../../../src/core/model/graphics';
import { defaultTextStyle } from '../../../src/core/model/graphics';
import { titleScale } from '../../../src/core/model/titleScale';
import { isTextKind } from './graphic';

/** Fractions of the graphic. */
export interface LayerBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Where a layer stands. Text is reckoned by its number of characters, so that no surface is needed to measure it. */
export function layerBounds(layer: GraphicLayer, graphic: Pick<Graphic, 'width' | 'height'>): LayerBox {
  const [scaleX, scaleY] = [layer.scale[0] / 100, layer.scale[layer.lockAspect ? 0 : 1] / 100];
  const [ownWidth, ownHeight] = isTextKind(layer.kind) ? textSize(layer, graphic) : layer.size ?? [0.3, 0.2];
  const width = ownWidth * scaleX;
  const height = ownHeight * scaleY;
  return { x: layer.position[0] - width * layer.anchor[0], y: layer.position[1] - height * layer.anchor[1], width, height };
}

function textSize({ text = '', textStyle }: GraphicLayer, { width, height }: Pick<Graphic, 'width' | 'height'>) {
  const style = textStyle ?? defaultTextStyle();
  const lines = text.split('\n');
  const longest = Math.max(1, ...lines.map((line) => [...line].length));
  const along = longest * (style.fontSize * 0.52 + style.tracking / 100) * titleScale(width, height);
  const across = lines.length * (style.fontSize * 1.2 + style.leading) * titleScale(width, height);
  return style.orientation === 'vertical' ? [across / width, along / height] as const : [along / width, across / height] as const;
}

/** The smallest box around all of them. */
export function unionOf(boxes: readonly LayerBox[]): LayerBox {
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  const right = Math.max(...boxes.map((box) => box.x + box.width));
  const bottom = Math.max(...boxes.map((box) => box.y + box.height));
  return { x, y, width: right - x, height: bottom - y };
}
