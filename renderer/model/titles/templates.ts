import { lazyTable } from '../../../packages/app-core/i18n/lazyTable';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Graphic, GraphicLayer } from '../../../src/core/model/graphics';
import { defaultTextStyle } from '../../../src/core/model/graphics';
import { titleScale } from '../../../src/core/model/titleScale';
import { createGraphic, createLayer } from './graphic';

/** A title to begin with. */
export interface GraphicTemplate {
  id: string;
  name: string;
  category: string;
  /** Seconds. */
  duration: number;
  /** New layers for a frame of this size, the first in front. */
  build: (width: number, height: number) => GraphicLayer[];
  roll?: Partial<Graphic['roll']>;
}

/** `fontSize`: a share of a frame of 1080 lines. With an anchor, the lines are centred on it. */
function templateTextLayer(text: string, { fontSize, anchor, ...fields }: Partial<GraphicLayer> & { fontSize: number }): GraphicLayer {
  return createLayer('text', {
    text,
    name: text.slice(0, 24),
    textStyle: { ...defaultTextStyle(), fontSize: Math.round(1080 * fontSize), align: anchor ? 'center' : 'left' },
    ...anchor && { anchor },
    ...fields,
  });
}

/** Without an anchor the shape begins at its position. */
const templateShapeLayer = (kind: 'rectangle' | 'ellipse', fields: Partial<GraphicLayer>): GraphicLayer => createLayer(kind, { anchor: [0, 0], ...fields });

function withSolidFill(layer: GraphicLayer, fillColor: string, opacity = 100): GraphicLayer {
  Object.assign(layer.appearance, { fillEnabled: true, fillKind: 'solid', fillColor });
  layer.opacity = opacity;
  return layer;
}

const CENTRED: [number, number] = [0.5, 0.5];
/** The height of a line, given in pixels of a frame of 1080 lines, as a fraction of this frame. */
const lineHeight = (pixels: number, width: number, height: number): number => pixels * titleScale(width, height) / height;

export const graphicTemplates = lazyTable((): GraphicTemplate[] => [
  {
    id: 'lower-third-clean', name: t('Lower Third — Clean'), category: t('Lower Thirds'), duration: 5,
    build: (width, height) => [
      templateTextLayer(t('Name Surname'), { fontSize: 0.055, name: t('Name'), position: [0.08, 0.78] }),
      templateTextLayer(t('Role · Organisation'), { fontSize: 0.03, name: t('Role'), position: [0.08, 0.85] }),
      withSolidFill(templateShapeLayer('rectangle', { name: t('Rule'), position: [0.08, 0.87], size: [0.22, lineHeight(3, width, height)] }), '#c8723a'),
    ],
  },
  {
    id: 'lower-third-bar', name: t('Lower Third — Bar'), category: t('Lower Thirds'), duration: 5,
    build: () => [
      templateTextLayer(t('Name Surname'), { fontSize: 0.05, name: t('Name'), position: [0.09, 0.78] }),
      templateTextLayer(t('Role · Organisation'), { fontSize: 0.028, name: t('Role'), position: [0.09, 0.845] }),
      withSolidFill(templateShapeLayer('rectangle', { name: t('Bar'), position: [0.06, 0.74], size: [0.42, 0.14], cornerRadius: 4 }), '#141518', 82),
    ],
  },
  {
    id: 'title-centered', name: t('Title — Centered'), category: t('Titles'), duration: 4,
    build: (width, height) => [
      templateTextLayer(t('TITLE'), { fontSize: 0.12, name: t('Title'), position: [0.5, 0.46], anchor: CENTRED }),
      withSolidFill(templateShapeLayer('rectangle', { name: t('Rule'), position: [0.5, 0.56], size: [0.14, lineHeight(2, width, height)], anchor: CENTRED }), '#ffffff', 70),
    ],
  },
  {
    id: 'title-kicker', name: t('Title — Kicker'), category: t('Titles'), duration: 4,
    build: () => [
      templateTextLayer(t('CHAPTER ONE'), { fontSize: 0.03, name: t('Kicker'), position: [0.5, 0.4], anchor: CENTRED }),
      templateTextLayer(t('The Headline'), { fontSize: 0.1, name: t('Headline'), position: [0.5, 0.48], anchor: CENTRED }),
    ],
  },
  {
    id: 'subtitle-box', name: t('Subtitle Box'), category: t('Captions'), duration: 3,
    build: () => [
      templateTextLayer(t('Subtitle line goes here'), { fontSize: 0.038, name: t('Subtitle'), position: [0.5, 0.88], anchor: CENTRED }),
      withSolidFill(templateShapeLayer('rectangle', { name: t('Box'), position: [0.5, 0.88], size: [0.6, 0.09], cornerRadius: 3, anchor: CENTRED }), '#000000', 65),
    ],
  },
  {
    id: 'credits-roll', name: t('Credits — Roll'), category: t('Credits'), duration: 20,
    // It stands below the frame: to start a frame lower still would leave a third of its time empty.
    roll: { mode: 'roll', startOffscreen: false, endOffscreen: true },
    build: () => {
      const name = t('Name Surname');
      const lines = [t('Directed by'), name, '', t('Produced by'), name, '', t('Edited by'), name];
      return [templateTextLayer(lines.join('\n'), { fontSize: 0.045, name: t('Credits'), position: [0.5, 1.05], anchor: [0.5, 0] })];
    },
  },
  {
    id: 'callout-arrow', name: t('Callout — Arrow'), category: t('Callouts'), duration: 4,
    build: (width, height) => [
      withSolidFill(templateShapeLayer('ellipse', { name: t('Ring'), position: [0.62, 0.4], size: [0.1, 0.1 * width / height], anchor: CENTRED }), '#c8723a', 40),
      withSolidFill(templateShapeLayer('rectangle', { name: t('Leader'), position: [0.68, 0.46], size: [0.12, lineHeight(2, width, height)], rotation: 28 }), '#ffffff'),
      templateTextLayer(t('Look here'), { fontSize: 0.035, name: t('Label'), position: [0.8, 0.5] }),
    ],
  },
  {
    id: 'social-handle', name: t('Social Handle'), category: t('Social'), duration: 6,
    build: () => [
      templateTextLayer(t('@handle'), { fontSize: 0.034, name: t('Handle'), position: [0.09, 0.115] }),
      withSolidFill(templateShapeLayer('rectangle', { name: t('Pill'), position: [0.06, 0.08], size: [0.2, 0.07], cornerRadius: 999 }), '#141518', 78),
    ],
  },
]);

export const graphicTemplateById = (id: string): GraphicTemplate | undefined => graphicTemplates.find((template) => template.id === id);

/** A new title for a frame of this size. */
export function graphicFromTemplate({ name, build, roll }: GraphicTemplate, width: number, height: number): Graphic {
  const graphic = createGraphic(name, width, height);
  return { ...graphic, layers: build(width, height), roll: { ...graphic.roll, ...roll } };
}
