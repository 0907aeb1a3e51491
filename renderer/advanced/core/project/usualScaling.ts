import type { FrameScaling } from '../../../../src/core/model/clip';
import { activeSequence } from '../store/edits';
import { getState } from '../store/store';

/** How the person wants new pictures of an item to lie in the frame. Nothing: whole, as ever. */
export function usualScaling(itemId: string): FrameScaling | undefined {
  const { project: { items, sequences }, prefs: { general, media } } = getState();
  const [nested, frame] = [sequences[items[itemId]?.sequenceId ?? '']?.settings, activeSequence()?.settings];
  const isLarger = nested && frame && (nested.frameWidth > frame.frameWidth || nested.frameHeight > frame.frameHeight);
  if (isLarger && !media.scaleLargerSequencesToFrameSize) return 'none';
  if (general.defaultScaleToFrameSize || media.defaultMediaScaling === 'scale-to-frame-size') return 'scale-to-frame';
  return media.defaultMediaScaling === 'set-to-frame-size' ? 'set-to-frame' : undefined;
}
