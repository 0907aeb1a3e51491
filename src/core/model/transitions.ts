import type { StoredParam } from './animation';
import type { ParamDef } from './params';

export type GainCurve = 'constant-gain' | 'constant-power' | 'exponential';

/** A catalogue entry: joins two pictures or two sounds. */
export interface TransitionDef {
  id: string;
  name: string;
  /** The English family name, translated where it is shown. */
  category: string;
  kind: 'video' | 'audio';
  params: readonly ParamDef[];
  /** Video: body of the shader function `applyTransition`. */
  glsl?: string;
  note?: string;
  /** False: the definition has no such parameters. */
  supportsBorder?: boolean;
  supportsAntiAlias?: boolean;
  supportsReverse?: boolean;
  /** Audio only. */
  gainCurve?: GainCurve;
  /** Can't be used here; its note says why. */
  unavailable?: boolean;
}

export type TransitionAlignment = 'center-at-cut' | 'start-at-cut' | 'end-at-cut' | 'custom';

/** A transition at a cut of one track. Positions and lengths are frames of the sequence. */
export interface Transition {
  id: string;
  effectId: string;
  trackId: string;
  kind: 'video' | 'audio';
  start: number;
  duration: number;
  alignment: TransitionAlignment;
  /** Which clips met at the cut when it was placed. */
  side: 'both' | 'outgoing' | 'incoming';
  params: Record<string, StoredParam>;
  cutAt: number;
  /** Percent of the effect reached at the span's start and end. */
  startSlider: number;
  endSlider: number;
  showActualSources: boolean;
  borderWidth: number;
  borderColor: string;
  antiAliasQuality: 'off' | 'low' | 'medium' | 'high';
  reverse: boolean;
  /** Simple editor: the id of the clip before the cut. */
  movriOut?: string;
  /** Simple editor: its length before a clip became too short for that, and the one that it got. */
  movriShortened?: { from: number; to: number };
}
