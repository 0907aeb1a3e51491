import type { FrameGraph, LayerSide } from '../../../src/core/model/frameGraph';
import type { Rational } from '../../../src/core/time/rational';
import { createTransition } from '../timeline/transitions';

/** A frame of a sequence with a share of another one, as where a film dissolves from the one into the other. `rate`: of its frames. */
export function blendedGraph(first: FrameGraph, second: FrameGraph, share: number, rate?: Rational): FrameGraph {
  const [outgoingSide, incomingSide] = [first, second].map((nested): LayerSide => (
    { clipId: '', source: { itemId: '', sourceFrame: nested.frame, nested, rate }, effects: [], clipTime: 0, opacity: 1 }
  )) as [LayerSide, LayerSide];
  const instance = createTransition({
    id: '', effectId: 'cross-dissolve', trackId: '', kind: 'video', start: 0, duration: 1, alignment: 'center-at-cut', side: 'both', cutAt: 0,
  });
  return {
    ...first,
    layers: [{
      ...outgoingSide, trackId: '', trackIndex: 0, adjustmentEffects: [], adjustments: [], blendMode: 'normal', enabled: true,
      transition: { instance, progress: share, outgoingSide, incomingSide },
    }],
    captions: [],
  };
}
