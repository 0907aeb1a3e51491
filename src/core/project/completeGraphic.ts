import type { Graphic, GraphicLayer } from '../model/graphics';
import { defaultAppearance, defaultResponsive, defaultRoll, defaultTextStyle } from '../model/graphics';

/** A stored record with what it lacks. JSON has null for what there is none of. */
function filled<Stored extends object>(stored: Stored | null | undefined, defaults: Partial<Stored>): Stored {
  const present = Object.entries(stored ?? {}).filter(([, value]) => value !== null);
  return { ...defaults, ...Object.fromEntries(present) } as Stored;
}

const completeLayer = (stored: GraphicLayer): GraphicLayer => {
  const layer = filled(stored, { visible: true, lockAspect: true, rotation: 0, opacity: 100, cornerRadius: 0 });
  return {
    ...layer,
    appearance: filled(layer.appearance, defaultAppearance()),
    responsive: filled(layer.responsive, defaultResponsive()),
    ...layer.textStyle && { textStyle: filled(layer.textStyle, defaultTextStyle()) },
    ...layer.children && { children: layer.children.map(completeLayer) },
  };
};

/** A stored title with everything that drawing it asks for. */
export const completeGraphic = (stored: Graphic): Graphic => {
  const graphic = filled(stored, { width: 1920, height: 1080 });
  return {
    ...graphic,
    layers: graphic.layers.map(completeLayer),
    responsiveTime: filled(graphic.responsiveTime, { introDuration: 0, outroDuration: 0 }),
    roll: filled(graphic.roll, defaultRoll()),
  };
};
