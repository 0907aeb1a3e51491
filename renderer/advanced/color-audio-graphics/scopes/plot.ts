import type { ScopeOptions, ScopePresetId } from '../../core/state/color';
import { computeHistogram } from './histogram';
import type { ScopePart } from './layout';
import { scopeParts } from './layout';
import type { LumaStats, MeasuredPixels } from './lumaStats';
import { lumaStats } from './lumaStats';
import type { ScopeImage } from './scopeImage';
import { renderVectorscope } from './vectorscope';
import { renderParade, renderWaveform } from './waveform';

export interface ScopeView {
  preset: ScopePresetId;
  options: ScopeOptions;
  /** Of the area, in pixels of the page. */
  width: number;
  height: number;
  /** Pixels of the screen for each pixel of the page. */
  density: number;
}

export interface ScopePlot {
  picture: ImageData;
  stats: LumaStats;
}

/** Of a byte. */
const LEVELS = 256;

/** A part's trace, as fine as what was measured: finer, it would be torn into lines. It is drawn larger or smaller, smoothly. */
function traceOf({ kind, mode }: Exclude<ScopePart, { kind: 'histogram' }>, pixels: MeasuredPixels, options: ScopeOptions): ScopeImage {
  switch (kind) {
    case 'waveform': return renderWaveform(pixels, mode, { width: Math.max(32, pixels.width), height: LEVELS }, options);
    case 'parade': return renderParade(pixels, mode, { width: Math.max(96, 3 * pixels.width), height: LEVELS }, options);
    case 'vectorscope': return renderVectorscope(pixels, mode, LEVELS, options);
  }
}

const LINES = { red: 'rgb(255 50 50 / .9)', green: 'rgb(50 255 50 / .9)', blue: 'rgb(80 120 255 / .9)', luma: 'rgb(220 220 220 / .7)' };

function drawHistogram(context: OffscreenCanvasRenderingContext2D, { x, y, width, height, mode }: ScopePart, pixels: MeasuredPixels, options: ScopeOptions): void {
  const histogram = computeHistogram(pixels, undefined, options);
  for (const channel of mode === 'luma' ? ['luma'] as const : ['red', 'green', 'blue', 'luma'] as const) {
    const counts = histogram[channel];
    context.beginPath();
    counts.forEach((count, bin) => context.lineTo(x + bin / (counts.length - 1) * width, y + height * (1 - count / Math.max(1, histogram.max))));
    context.strokeStyle = LINES[channel];
    context.stroke();
  }
}

/** What the scopes of a view are drawn on. */
function surfaceOf({ width, height, density }: ScopeView): OffscreenCanvasRenderingContext2D {
  const surface = new OffscreenCanvas(Math.max(1, Math.round(width * density)), Math.max(1, Math.round(height * density)));
  const context = surface.getContext('2d', { willReadFrequently: true })!;
  context.scale(density, density);
  context.imageSmoothingQuality = 'high';
  return context;
}

/** An even colour is a single point: its glow makes it seen. */
function drawGlow(context: OffscreenCanvasRenderingContext2D, trace: OffscreenCanvas, { x, y, width, height }: ScopePart, view: ScopeView): void {
  // Blurring takes longer than all other drawing: once is enough for the three layers.
  const glow = surfaceOf(view);
  glow.filter = 'blur(1px)';
  glow.drawImage(trace, x, y, width, height);
  context.save();
  context.resetTransform();
  context.globalCompositeOperation = 'destination-over';
  for (let layer = 0; layer < 3; layer++) context.drawImage(glow.canvas, 0, 0);
  context.restore();
}

/** The traces of a preset's scopes, to be laid over their lines, and how bright the frame is. */
export function plotScopes(pixels: MeasuredPixels, view: ScopeView): ScopePlot {
  const { preset, options, width, height } = view;
  const context = surfaceOf(view);
  for (const part of scopeParts(preset, width, height)) {
    if (part.kind === 'histogram') {
      drawHistogram(context, part, pixels, options);
    } else {
      const trace = traceOf(part, pixels, options);
      const drawn = new OffscreenCanvas(trace.width, trace.height);
      drawn.getContext('2d', { willReadFrequently: true })!.putImageData(new ImageData(trace.data, trace.width, trace.height), 0, 0);
      context.drawImage(drawn, part.x, part.y, part.width, part.height);
      if (part.kind === 'vectorscope') drawGlow(context, drawn, part, view);
    }
  }
  const { canvas } = context;
  return { picture: context.getImageData(0, 0, canvas.width, canvas.height), stats: lumaStats(pixels, options.colorspace) };
}
