import { effectById } from '../../src/core/catalogue/effectRegistry';
import { getTransition } from '../../src/core/catalogue/transitionRegistry';
import type { EffectInstance } from '../../src/core/model/effects';
import { createEffectInstance } from '../../src/core/model/effects';
import type { DecodedFrame, FrameGraph, FrameLayer, FrameSource } from '../../src/core/model/frameGraph';
import { defaultParamValues } from '../../src/core/model/params';
import { createProject } from '../../src/core/model/project';
import type { Transition } from '../../src/core/model/transitions';
import { GpuCompositor } from '../render/compositor';
import { SoftwareRenderer } from '../render/software/softwareRenderer';

interface PictureFigure {
  name: string;
  /** Drawn and finished, at 1920 × 1080. */
  framesPerSecond: number;
  /** What it should reach where the processor draws. */
  target: number;
}

interface SoftwareFigure {
  name: string;
  ms: number;
  target: number;
}

const WIDTH = 1920;
const HEIGHT = 1080;
const SECONDS = 1.5;

/** Frames as a decoder delivers them: moving bands in three colours. */
function decodedFrames(count: number): VideoFrame[] {
  return Array.from({ length: count }, (_, index) => {
    const planes = new Uint8Array(WIDTH * HEIGHT * 1.5);
    for (let row = 0; row < HEIGHT; row++) planes.fill(40 + (row + index * 9) % 180, row * WIDTH, (row + 1) * WIDTH);
    planes.fill(100 + index * 20, WIDTH * HEIGHT);
    return new VideoFrame(planes, { format: 'I420', codedWidth: WIDTH, codedHeight: HEIGHT, timestamp: 0 });
  });
}

function titlePicture(scale = 1): DecodedFrame {
  const image = new OffscreenCanvas(WIDTH * scale, HEIGHT * scale);
  const context = image.getContext('2d');
  if (context) {
    context.scale(scale, scale);
    context.font = '120px sans-serif';
    context.fillStyle = 'white';
    context.fillText('A day at the sea', 500, 900);
  }
  return { data: new Uint8Array(0), image, width: image.width, height: image.height, at: 0 };
}

function effect(id: string, values: Record<string, number | number[]>): EffectInstance {
  const definition = effectById(id);
  if (!definition) throw new Error(`no effect ${id}`);
  const instance = createEffectInstance(definition);
  Object.assign(instance.params, values);
  return instance;
}

const sourceOf = (itemId: string): FrameSource =>
  ({ itemId, path: itemId, sourceFrame: 0, width: WIDTH, height: HEIGHT });

const layer = (itemId: string, fields: Partial<FrameLayer> = {}): FrameLayer => ({
  clipId: itemId, trackId: itemId, trackIndex: 0, source: sourceOf(itemId), effects: [], adjustmentEffects: [],
  adjustments: [], opacity: 1, blendMode: 'normal', clipTime: 0, enabled: true, ...fields,
});

function dissolve(from: string, to: string): FrameLayer {
  const definition = getTransition('cross-dissolve');
  const side = (clipId: string) => ({ clipId, source: sourceOf(clipId), effects: [], clipTime: 0, opacity: 1 });
  const params = definition ? defaultParamValues(definition) : {};
  const instance = { effectId: 'cross-dissolve', params } as unknown as Transition;
  return layer(from, { transition: { instance, progress: 0.4, outgoingSide: side(from), incomingSide: side(to) } });
}

const small = (index: number) =>
  effect('motion', {
    scale: 30, position: [0.2 + index % 3 * 0.3, 0.2 + Math.floor(index / 3) * 0.3], anchorPoint: [0.5, 0.5],
  });

const gradedWithTitle = () => [
  layer('0', { effects: [effect('ruzudod', { exposure: 0.4, contrast: 10, temperature: 20 })] }),
  layer('title', { source: { itemId: 'title', sourceFrame: 0, generator: 'graphic' } }),
];

const SCENES: { name: string; target: number; layers: () => FrameLayer[] }[] = [
  { name: 'a plain clip', target: 60, layers: () => [layer('0')] },
  { name: 'a dissolve', target: 40, layers: () => [dissolve('0', '1')] },
  { name: 'a graded clip with a title', target: 25, layers: gradedWithTitle },
  {
    name: 'ten layers',
    target: 12,
    layers: () => [
      layer('0'),
      ...Array.from({ length: 9 }, (_, index) => layer(String(index % 4), { effects: [small(index)] })),
    ],
  },
];

/** How long the software renderer takes for a frame at half size. */
async function softwareFigure(image: VideoFrame): Promise<SoftwareFigure> {
  const renderer = new SoftwareRenderer();
  const clip: DecodedFrame = { data: new Uint8Array(0), image, width: WIDTH, height: HEIGHT, at: 0 };
  const title = titlePicture(0.5);
  const graph: FrameGraph = {
    frame: 0, width: WIDTH / 2, height: HEIGHT / 2, scale: 0.5, layers: gradedWithTitle(), captions: [], empty: false,
  };
  const times: number[] = [];
  for (let run = 0; run < 25; run++) {
    const start = performance.now();
    await renderer.render(graph, ({ itemId }) => (itemId === 'title' ? title : clip), { fps: 25 });
    times.push(performance.now() - start);
  }
  renderer.dispose();
  // The first ones wait for the compiler.
  const [ms = 0] = times.slice(4).sort((a, b) => a - b).slice(10);
  return { name: 'in software, half size: a graded clip with a title', ms, target: 60 };
}

/** How many new frames a second the compositor draws, and what the software renderer takes for one. */
export async function pictureFigures(): Promise<(PictureFigure | SoftwareFigure)[]> {
  const compositor = new GpuCompositor(new OffscreenCanvas(WIDTH, HEIGHT));
  const images = decodedFrames(4);
  const title = titlePicture();
  const project = createProject('');

  /** Draws a frame whose pictures were never seen before, and waits until it is there. */
  const drawOne = async (layers: FrameLayer[]) => {
    const pictures = new Map(images.map((image, index): [string, DecodedFrame] =>
      [String(index), { data: new Uint8Array(0), image, width: WIDTH, height: HEIGHT, at: 0 }]));
    const graph: FrameGraph = { frame: 0, width: WIDTH, height: HEIGHT, scale: 1, layers, captions: [], empty: false };
    const frameFor = ({ itemId }: FrameSource) => (itemId === 'title' ? title : pictures.get(itemId));
    await compositor.prepare(graph, { frameFor });
    compositor.render(graph, { project, frameFor, background: 'black' });
    if (compositor.lastError !== null) throw new Error(compositor.lastError);
    compositor.pickPixel(0, 0);
  };

  const figures: (PictureFigure | SoftwareFigure)[] = [];
  try {
    for (const { name, target, layers: layersOf } of SCENES) {
      const layers = layersOf();
      await drawOne(layers);
      const start = performance.now();
      let frames = 0;
      while (performance.now() - start < SECONDS * 1000) {
        await drawOne(layers);
        frames += 1;
      }
      figures.push({ name, target, framesPerSecond: frames * 1000 / (performance.now() - start) });
    }
    figures.push(await softwareFigure(images[0]!));
  } finally {
    for (const image of images) image.close();
    compositor.dispose();
  }
  return figures;
}
