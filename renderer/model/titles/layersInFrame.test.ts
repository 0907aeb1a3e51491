import { expect, test } from 'vitest';
import type { GraphicLayerKind, Responsive } from '../../../src/core/model/graphics';
import { createGraphic, createLayer } from './graphic';
import { moveInFrame, scaleInFrame } from './layersInFrame';
import { layoutGraphic } from './layout';

const UPRIGHT = { width: 1080, height: 1920 };

const PINS: [name: string, pins: Partial<Responsive>][] = [
  ['nowhere', { pinTo: 'none', pinLeft: true }],
  ['at the left and at the bottom', { pinLeft: true, pinBottom: true }],
  ['at the right', { pinRight: true }],
];

test.each(PINS.flatMap(([where, pins]) => (['text', 'rectangle'] as GraphicLayerKind[]).map((kind) => [kind, where, pins] as const)))(
  'a %s that is pinned %s follows the hand in a frame of another shape', (kind, _, pins) => {
    const graphic = createGraphic('Wide');
    const layer = createLayer(kind, { text: 'Name', position: [0.3, 0.6], size: [0.2, 0.1], anchor: [0.5, 0.5] });
    Object.assign(layer.responsive, { pinTo: 'frame', ...pins });
    graphic.layers = [layer];
    const shown = { title: graphic, frame: UPRIGHT, time: 0 };
    const boxNow = () => layoutGraphic(graphic, 0, 100, { frameSize: UPRIGHT })[0]!;
    const before = boxNow();
    moveInFrame(layer, [0.1, -0.2], shown);
    const moved = boxNow();
    expect([moved.x - before.x, moved.y - before.y]).toEqual([expect.closeTo(0.1), expect.closeTo(-0.2)]);
    scaleInFrame(layer, 2, [moved.x, moved.y], shown);
    const larger = boxNow();
    expect([larger.x, larger.y, larger.width]).toEqual([expect.closeTo(moved.x), expect.closeTo(moved.y), expect.closeTo(2 * moved.width)]);
  });
