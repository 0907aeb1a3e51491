import { deepCopy } from '../../../src/core/model/copy';
import type { GraphicLayer, SavedTextStyle } from '../../../src/core/model/graphics';
import { defaultTextStyle } from '../../../src/core/model/graphics';
import { newId } from '../../../src/core/model/ids';
import type { Project } from '../../../src/core/model/project';
import { isTextKind } from './graphic';
import { flattenLayers } from './layerTree';

/** Links a layer to a style, whose size is now the one that was chosen for it. */
function follow(layer: GraphicLayer, styleId: string): void {
  layer.styleId = styleId;
  if (isTextKind(layer.kind)) delete layer.fullSize;
}

/** Keeps a layer's look in the project. The layer follows it from now on. */
export function saveTextStyle(project: Project, layer: GraphicLayer, name: string): SavedTextStyle {
  const style: SavedTextStyle = {
    id: newId('tstyle'),
    name,
    textStyle: deepCopy(layer.textStyle ?? defaultTextStyle()),
    appearance: deepCopy(layer.appearance),
  };
  project.textStyles[style.id] = style;
  follow(layer, style.id);
  return style;
}

export function applyTextStyle(project: Project, layer: GraphicLayer, styleId: string): void {
  const style = project.textStyles[styleId];
  if (!style) return;
  follow(layer, styleId);
  layer.textStyle = deepCopy(style.textStyle);
  layer.appearance = deepCopy(style.appearance);
}

/** Answers how many layers and saved styles changed. */
export function replaceFont(project: Project, from: string, to: string): number {
  const layers = Object.values(project.graphics).flatMap((graphic) => flattenLayers(graphic.layers));
  const styles = [...layers, ...Object.values(project.textStyles)]
    .flatMap(({ textStyle }) => (textStyle?.fontFamily === from ? textStyle : []));
  for (const style of styles) style.fontFamily = to;
  return styles.length;
}
