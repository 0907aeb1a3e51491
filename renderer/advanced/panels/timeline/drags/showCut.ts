import type { Sequence } from '../../../../../src/core/model/sequence';
import { matchedFrame } from '../../../../model/frameGraph/matchedFrame';
import { itemHasVideo } from '../../../../model/housekeeping/sourceItem';
import { getState, set } from '../../../core/store/store';
import type { SeenCut } from './plan';

/** Lets the program monitor show what a hand makes of a cut; nothing once it lets go. */
export function showCut(after?: Sequence, seen?: SeenCut): void {
  const { project, heldCut } = getState();
  const frames = seen && after ? seen.frames.map(({ label, clip, frame }) => {
    const picture = clip && matchedFrame({ project, sequence: after }, clip, frame);
    return { label, name: clip?.name ?? '', picture: picture && itemHasVideo(project.items[picture.itemId]!) ? picture : undefined };
  }) : [];
  const held = seen && frames.some(({ picture }) => picture) ? { frames, moved: seen.moved } : null;
  if (held !== heldCut) set({ heldCut: held });
}
