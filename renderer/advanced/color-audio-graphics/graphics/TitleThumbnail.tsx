import { useEffect, useEffectEvent, useRef } from 'react';
import type { Graphic } from '../../../../src/core/model/graphics';
import { defaultRoll } from '../../../../src/core/model/graphics';
import { unionOf } from '../../../model/titles/layerBounds';
import { layoutGraphic } from '../../../model/titles/layout';
import { pictureFiles, pictureSource } from '../../../model/titles/pictures';
import { prepareCanvas } from '../../../render/overlay/canvas';
import { loadFonts } from '../../../render/overlay/fonts';
import { drawItems } from '../../../render/overlay/graphic';
import { itemBox } from '../../../render/overlay/itemBox';
import { projectFrames } from '../../media/files';

/** Frames after which most titles have come in. */
const LATER = 30;
/** What a title may fill of its card, and how much larger than in the frame it is shown there at most. */
const SHARE = 0.86;
const LARGEST = 3;

/** Draws a title as large as fits, so that its words can be read. */
function drawTitle(canvas: HTMLCanvasElement, graphic: Graphic): void {
  const [width, height] = [canvas.clientWidth, canvas.clientHeight].map((side) => Math.round(side * devicePixelRatio)) as [number, number];
  const context = prepareCanvas(canvas, width, height);
  const fit = Math.min(width / graphic.width, height / graphic.height);
  const frame = [graphic.width * fit, graphic.height * fit] as const;
  const items = layoutGraphic({ ...graphic, roll: defaultRoll() }, LATER, 2 * LATER);
  if (items.length === 0) return;
  const box = unionOf(items.map((item) => itemBox(item, ...frame)).map(({ x, y, w, h }) => ({ x, y, width: w, height: h })));
  const zoom = Math.min(LARGEST, (SHARE * width) / box.width, (SHARE * height) / box.height);
  context.setTransform(1, 0, 0, 1, width / 2 - (box.x + box.width / 2) * zoom, height / 2 - (box.y + box.height / 2) * zoom);
  drawItems(context, items, frame[0] * zoom, frame[1] * zoom, (path) => projectFrames.frameFor(pictureSource(path)));
  context.resetTransform();
}

/** Pixels of a card, as fine as screens show it: a logo in a title needs no more. */
const LOGO = { width: 480, height: 270 };

/** What a title looks like. */
export function TitleThumbnail({ graphicOf }: { graphicOf: () => Graphic }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const draw = useEffectEvent(() => { if (canvas.current) drawTitle(canvas.current, graphicOf()); });
  const load = useEffectEvent(() => Promise.all([loadFonts(), ...pictureFiles(graphicOf()).map((path) => projectFrames.still(path, LOGO))]));
  useEffect(() => { void load().then(() => draw()); }, []);
  return <canvas ref={canvas} className="gfx-card__picture" />;
}
