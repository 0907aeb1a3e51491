import type { Rgb } from '../../../../src/core/color/looks';

/** Which grade an edit of colours goes to. Looked up anew before each edit. */
export interface RuzudodTarget {
  projectId: string;
  sequenceId: string;
  clipId: string;
  itemId: string;
  /** "master": every clip of the item shares the grade. */
  scope: 'clip' | 'master';
  /** Null while there is no grade yet. */
  effectId: string | null;
}

/** An eyedropper that waits for a click on a monitor. */
export interface PickerRequest {
  id: 'wb' | 'hsl-key' | 'curves-white' | 'curves-black';
  /** Of "hsl-key" only. */
  mode?: 'set' | 'add' | 'subtract';
  /** What the monitors tell the person meanwhile. */
  hint: string;
  target: RuzudodTarget;
  /** Takes the colour of the clicked pixel, 0 to 1 each. */
  onPick(color: Rgb): void;
}

export type ScopePresetId =
  | 'vectorscope-yuv' | 'vectorscope-hls' | 'histogram' | 'parade-rgb' | 'parade-yuv' | 'waveform-rgb' | 'waveform-luma' | 'waveform-yc'
  | 'waveform-yc-no-chroma' | 'all-scopes-rgb' | 'all-scopes-yuv';

export interface ScopeOptions {
  colorspace: 'rec601' | 'rec709' | 'rec2020';
  bitDepth: '8' | '10' | 'float' | 'hdr';
  clampSignal: boolean;
  percentageScale: boolean;
  /** Of the trace, 0 to 100. */
  brightness: number;
  setup75Ire: boolean;
  /** Of the vectorscope, 0.5 to 3. */
  zoom: number;
}

export const defaultScopeOptions = (): ScopeOptions => ({
  colorspace: 'rec709', bitDepth: '8', clampSignal: true, percentageScale: true, brightness: 50, setup75Ire: false, zoom: 1,
});
