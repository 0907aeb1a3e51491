/*
 * Divides an area into the scopes of a preset and says where each trace lies, in pixels from the
 * area's top left corner. A preset is a function of the whole area, which insets or squares it, or
 * splits it into quarters first. Drawing the lines and plotting the traces both rely on these
 * boxes, so the two match only when given the same preset and size.
 */
import type { ScopePresetId } from '../../core/state/color';
import type { VectorscopeMode } from './vectorscope';
import type { ParadeMode, WaveformMode } from './waveform';

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** One scope of a preset: what it draws, and where its trace lies. */
export type ScopePart = Box & { lines?: 'labelled' | 'plain'; targets?: boolean } & (
  | { kind: 'waveform'; mode: WaveformMode }
  | { kind: 'parade'; mode: ParadeMode }
  | { kind: 'vectorscope'; mode: VectorscopeMode }
  | { kind: 'histogram'; mode: 'all' | 'luma' }
);

/** Pixels around a trace. Labels of levels stand at its left. */
const EDGE = { label: 34, side: 8, end: 14 };

/**
 * Never gives a negative size. An area of 300 by 200 with a start of 34 leaves 258 by 172 at (34,
 * 14); one narrower than both margins gets width 0 and is dropped by `scopeParts`.
 */
const inside = ({ x, y, width, height }: Box, start = EDGE.side): Box =>
  ({ x: x + start, y: y + EDGE.end, width: Math.max(0, width - start - EDGE.side), height: Math.max(0, height - 2 * EDGE.end) });

/**
 * Centred along the longer side: 300 by 200 gives a square of 200 at (50, 0).
 */
function square({ x, y, width, height }: Box): Box {
  const side = Math.min(width, height);
  return { x: x + (width - side) / 2, y: y + (height - side) / 2, width: side, height: side };
}

const PRESETS: Record<ScopePresetId, (all: Box) => ScopePart[]> = {
  'vectorscope-yuv': (all) => [{ kind: 'vectorscope', mode: 'yuv', targets: true, lines: 'plain', ...square(all) }],
  'vectorscope-hls': (all) => [{ kind: 'vectorscope', mode: 'hls', lines: 'plain', ...square(all) }],
  histogram: (all) => [{ kind: 'histogram', mode: 'all', lines: 'plain', ...inside(all) }],
  'parade-rgb': (all) => [{ kind: 'parade', mode: 'rgb', lines: 'labelled', ...inside(all, EDGE.label) }],
  'parade-yuv': (all) => [{ kind: 'parade', mode: 'yuv', lines: 'labelled', ...inside(all, EDGE.label) }],
  'waveform-rgb': (all) => [{ kind: 'waveform', mode: 'rgb', lines: 'labelled', ...inside(all, EDGE.label) }],
  'waveform-luma': (all) => [{ kind: 'waveform', mode: 'luma', lines: 'labelled', ...inside(all, EDGE.label) }],
  'waveform-yc': (all) => [{ kind: 'waveform', mode: 'yc', lines: 'labelled', ...inside(all, EDGE.label) }],
  'waveform-yc-no-chroma': (all) => [{ kind: 'waveform', mode: 'yc-no-chroma', lines: 'labelled', ...inside(all, EDGE.label) }],
  'all-scopes-rgb': (all) => quarters(all, 'rgb', 'rgb'),
  'all-scopes-yuv': (all) => quarters(all, 'luma', 'yuv'),
};

/**
 * Only the waveform has labels here, so only it gets the wide left margin. In an area 80 wide a
 * quarter has 40: the waveform is left with nothing and disappears, while the parade still has 24.
 */
function quarters({ x, y, width, height }: Box, waveform: WaveformMode, parade: ParadeMode): ScopePart[] {
  const quarter = (column: number, row: number): Box => ({ x: x + column * width / 2, y: y + row * height / 2, width: width / 2, height: height / 2 });
  return [
    { kind: 'waveform', mode: waveform, lines: 'labelled', ...inside(quarter(0, 0), EDGE.label) },
    { kind: 'parade', mode: parade, ...inside(quarter(1, 0)) },
    { kind: 'vectorscope', mode: 'yuv', ...square(quarter(0, 1)) },
    { kind: 'histogram', mode: 'luma', ...inside(quarter(1, 1)) },
  ];
}

/** The scopes of a preset in an area of so many pixels. An unknown preset has none. */
export const scopeParts = (preset: ScopePresetId, width: number, height: number): ScopePart[] =>
  (Object.hasOwn(PRESETS, preset) ? PRESETS[preset]({ x: 0, y: 0, width, height }) : []).filter((part) => part.width > 0 && part.height > 0);
