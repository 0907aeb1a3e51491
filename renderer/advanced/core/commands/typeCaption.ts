import { createStore } from '../../../model/store/store';
import { getState, set } from '../store/store';
import { findFrame } from '../workspace/layout';
import { revealPanel } from '../workspace/revealPanel';

/** The caption that somebody is about to type. Its field in the Captions panel takes the cursor, and forgets it here. */
export const typedCaption = createStore<{ cueId: string | null }>({ cueId: null });

/** Lets the next keys write a caption: anywhere else, the letters would cut the film. */
export function typeCaption(cueId: string): void {
  typedCaption.set({ cueId });
  set({ transcriptView: 'captions' });
  // The panel "Text" shows the same.
  revealPanel(findFrame(getState().layout, 'text')?.active === 'text' ? 'text' : 'captions');
}
