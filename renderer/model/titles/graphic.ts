import { t } from '../../../packages/app-core/i18n/translator';
import type { Graphic, GraphicLayer, GraphicLayerKind } from '../../../src/core/model/graphics';
import { defaultAppearance, defaultResponsive, defaultRoll, defaultTextStyle } from '../../../src/core/model/graphics';
import { newId } from '../../../src/core/model/ids';

export const FONT_STYLES = [
  'Thin', 'Light', 'Regular', 'Medium', 'SemiBold', 'Bold', 'Black', 'Italic', 'Bold Italic',
] as const;

export const isTextKind = (kind: GraphicLayerKind) => kind === 'text' || kind === 'vertical-text';

export function createGraphic(name: string, width = 1920, height = 1080): Graphic {
  return {
    id: newId('gfx'),
    name,
    layers: [],
    responsiveTime: { introDuration: 0, outroDuration: 0 },
    roll: defaultRoll(),
    width,
    height,
  };
}

function defaultLayerName(kind: GraphicLayerKind): string {
  switch (kind) {
    case 'text':
    case 'vertical-text': return t('New Text Layer');
    case 'rectangle': return t('Rectangle');
    case 'ellipse': return t('Ellipse');
    case 'polygon': return t('Polygon');
    case 'group': return t('Group{layer}', { layer: null });
    default: return t('Layer');
  }
}

export function createLayer(kind: GraphicLayerKind, fields: Partial<GraphicLayer> = {}): GraphicLayer {
  const orientation = kind === 'vertical-text' ? 'vertical' : 'horizontal';
  return {
    id: newId('layer'),
    kind,
    name: defaultLayerName(kind),
    visible: true,
    ...(isTextKind(kind) && { text: t('Text'), textStyle: { ...defaultTextStyle(), orientation } }),
    appearance: defaultAppearance(),
    position: [0.5, 0.5],
    anchor: [0.5, 0.5],
    scale: [100, 100],
    lockAspect: true,
    rotation: 0,
    opacity: 100,
    size: [0.3, 0.2],
    cornerRadius: 0,
    polygonSides: 5,
    responsive: defaultResponsive(),
    ...(kind === 'group' && { children: [] }),
    ...fields,
  };
}

/** A new layer around the place where it stands. A text would only begin there, and run out of an upright frame. */
export const centred = (layer: GraphicLayer): GraphicLayer =>
  (layer.textStyle ? { ...layer, textStyle: { ...layer.textStyle, align: 'center' } } : layer);
