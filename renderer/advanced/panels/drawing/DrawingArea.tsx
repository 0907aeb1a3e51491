/*
 * Lays an area over the picture that turns presses into new graphic layers. A tool that draws text
 * makes its layer at once and starts typing in it, or types into the text already under the
 * pointer. The others drag out a band, kept in local state in screen pixels, and make the layer
 * only when the drag ends. Both ways convert the box to the sequence's own pixels before
 * `createGraphicLayer` gets it.
 */
import { useState } from 'react';
import type { PointerEvent } from 'react';
import type { Movement } from '../../../ui';
import { useDrag } from '../../../ui';
import { typeInto } from '../../core/commands/addTitle';
import { activeSequence } from '../../core/store/edits';
import { revealPanel } from '../../core/workspace/revealPanel';
import type { DrawingTool, DrawnBox } from './drawLayer';
import { createGraphicLayer, drawsText } from './drawLayer';
import { typeUnder } from './layerUnder';
import type { PictureSize } from './pictureSize';

/** Of the frame: what a press without a movement makes. */
const USUAL_SHARE = 0.2;

/** Draws new layers while a tool for them is in the hand. */
export function DrawingArea({ tool, width, height }: PictureSize & { tool: DrawingTool }) {
  const startDrag = useDrag();
  const [band, setBand] = useState<DrawnBox | null>(null);
  const press = (event: PointerEvent<HTMLElement>) => {
    // Needs an active sequence: the area must not take presses without one.
    const { frameWidth, frameHeight } = activeSequence()!.settings;
    const area = event.currentTarget.getBoundingClientRect();
    const [left, top] = [event.clientX - area.left, event.clientY - area.top];
    // From pixels on the screen to pixels of the frame. With a picture 640 wide and a frame of
    // 1920, x = 100 becomes 300.
    const inFrame = (box: DrawnBox): DrawnBox => (
      { x: box.x * frameWidth / width, y: box.y * frameHeight / height, width: box.width * frameWidth / width, height: box.height * frameHeight / height }
    );
    if (drawsText(tool)) {
      if (event.button !== 0) return;
      event.stopPropagation();
      // The press itself would take the cursor back from the text.
      event.preventDefault();
      if (typeUnder(event)) return;
      const layerId = createGraphicLayer(tool, inFrame({ x: left, y: top, width: 0, height: 0 }));
      if (layerId) typeInto(layerId);
      return;
    }
    // The press may be any corner of the box, as width and height can't be negative. From (100,
    // 80) moved by (-30, 20) it is x 70, y 80, 30 wide and 20 high.
    const drawn = ({ dx, dy }: Pick<Movement, 'dx' | 'dy'>): DrawnBox =>
      ({ x: left + Math.min(0, dx), y: top + Math.min(0, dy), width: Math.abs(dx), height: Math.abs(dy) });
    startDrag(event, {
      onMove: (movement) => setBand(drawn(movement)),
      onEnd: (movement) => {
        setBand(null);
        // No movement means that the drag came to nothing: the band is gone and no layer is made.
        if (!movement) return;
        const box = drawn(movement);
        // Each side falls back by itself, so a press on a picture of 640 by 360 makes 128 by 72,
        // and a purely sideways drag keeps its width and gets the usual height.
        const isDrawn = createGraphicLayer(tool, inFrame({ ...box, width: box.width || width * USUAL_SHARE, height: box.height || height * USUAL_SHARE }));
        // Its colours are there.
        if (isDrawn) revealPanel('essential-graphics');
      },
    });
  };
  return (
    <div className={drawsText(tool) ? 'drawing-area is-text' : 'drawing-area'} onPointerDown={press}>
      {band && <i className={tool === 'ellipse' ? 'drawing-band is-round' : 'drawing-band'} style={{ left: band.x, top: band.y, width: band.width, height: band.height }} />}
    </div>
  );
}
