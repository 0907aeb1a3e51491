import { trackGaps } from '../../../model/timeline/gaps';
import { expandSelection } from '../../../model/timeline/links';
import { editedTitleClip } from '../../core/commands/subjects';
import type { Selection } from '../../core/state/selection';
import { activeSequence } from '../../core/store/edits';
import { selectClips, selectCues, selectOnly } from '../../core/store/selection';
import { getState } from '../../core/store/store';
import type { Row } from './rows';

/** The clip with what is selected together with it. It comes last, and so gets the focus. */
export function withPartners(id: string): string[] {
  const sequence = activeSequence();
  return sequence?.linkedSelection ? expandSelection(sequence, [id]).toReversed() : [id];
}

/**
 * Selects a clip with its partners. What is selected stays while the clip is one of it, and with Shift, which adds to it. Alt takes a
 * clip alone, also out of a selection that holds what is linked to it.
 */
export function selectClip(id: string, { altKey, shiftKey }: { altKey: boolean; shiftKey: boolean } = { altKey: false, shiftKey: false }): void {
  const { clipIds, layerIds } = getState().selection;
  const partners = withPartners(id);
  const taken = altKey ? [id] : partners;
  const isTakenOut = altKey && partners.some((other) => other !== id && clipIds.includes(other));
  const kept = clipIds.includes(id) && !isTakenOut ? clipIds : taken;
  selectOnly({
    clipIds: shiftKey ? [...new Set([...clipIds, ...taken])] : kept,
    focusedClipId: id,
    // Layers stay selected as long as the clip of their title is: the picture shows no frames of what isn't meant, and Delete leaves it alone.
    layerIds: editedTitleClip()?.id === id ? layerIds : [],
  });
}

/** What the clips of a row leave free around a frame. */
export function gapAt({ kind, track }: Row, frame: number): Selection['gap'] {
  const range = kind === 'caption' ? undefined : trackGaps(track).find(([from, to]) => from <= frame && frame < to);
  return range ? { trackId: track.id, range } : null;
}

/** Selects what a button on the lanes stands for. */
export function choose(id: string, kind?: string): void {
  if (kind === 'clip') selectClip(id);
  else selectOnly({ [kind === 'cue' ? 'cueIds' : 'transitionIds']: [id] });
}

/** Adds a clip or a cue to what is selected, or takes it away. Answers the selection. */
export function gather(id: string, kind?: string): Selection {
  const { clipIds, cueIds } = getState().selection;
  const flip = (selected: readonly string[], ids: readonly string[]) => (
    selected.includes(id) ? selected.filter((other) => !ids.includes(other)) : [...selected, ...ids]
  );
  if (kind === 'clip') selectClips(flip(clipIds, withPartners(id)));
  else if (kind === 'cue') selectCues(...flip(cueIds, [id]));
  return getState().selection;
}
