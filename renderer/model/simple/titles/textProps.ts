import type { Graphic, GraphicLayer } from '../../../../src/core/model/graphics';
import { textLayerOf } from './simpleGraphic';
import type { SimpleTextProps } from './textPresets';
import { animationOf, TEXT_DEFAULTS } from './textPresets';

/** What the simple editor shows of a title, or of another text in it; nothing for one without a text. */
export function textPropsOf(graphic: Graphic, layer: GraphicLayer | undefined = textLayerOf(graphic)): SimpleTextProps | null {
  if (!layer) return null;
  const align = layer.textStyle?.align;
  return {
    ...animationOf(graphic),
    text: layer.text ?? '',
    font: layer.textStyle?.fontFamily ?? TEXT_DEFAULTS.font,
    size: layer.textStyle?.fontSize ?? TEXT_DEFAULTS.size,
    align: align === 'left' || align === 'right' ? align : TEXT_DEFAULTS.align,
    color: layer.appearance.fillColor,
    shadow: layer.appearance.shadowEnabled,
    background: layer.appearance.backgroundEnabled,
    x: layer.position[0],
    y: layer.position[1],
    scale: layer.scale[0],
  };
}
