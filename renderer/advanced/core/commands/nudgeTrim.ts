import { clampTrimDelta, trimSourceFrames } from '../../../model/reshaping/trimCut';
import { activeSequence } from '../store/edits';
import { getState } from '../store/store';
import { updateTrimMode } from '../store/windows';

/** Moves the cut of trim mode, as far as clips on tracks that stay in step let it go. Answers whether one is being trimmed. */
export function nudgeTrim(frames: number): boolean {
  const { trimMode, project } = getState();
  const sequence = activeSequence();
  if (!trimMode || !sequence) return false;
  const delta = clampTrimDelta(sequence, { ...trimMode, delta: trimMode.delta + frames });
  updateTrimMode({ delta: trimSourceFrames(project, sequence, { ...trimMode, delta }).moved });
  return true;
}
