import type { Clip } from '../../../src/core/model/clip';
import { pieceStart } from '../time/clipSpeed';
import { overlap } from './lookup';

/** Where the clip's source would stand at the film's beginning, counted as before it was rendered. */
export const sourceAtStart = (clip: Clip): number => pieceStart(clip, -clip.start, 0) + (clip.renderedShift ?? 0);

export const footageOf = ({ renderedFrom, itemId }: Clip): string | undefined => renderedFrom ?? itemId;

export const runTogether = ({ speed }: Clip, other: Clip): boolean => speed.rate === other.speed.rate && speed.reverse === other.speed.reverse;

/** How many frames of their sources lie between clips that run together. */
export const distance = (one: Clip, other: Clip): number => sourceAtStart(one) - sourceAtStart(other);

/** Whether clips are pieces of one recording, and in step. */
export const areOneTake = (one: Clip, other: Clip): boolean =>
  Boolean(one.itemId && one.linkId && other.linkId) && footageOf(one) === footageOf(other) && runTogether(one, other) && Math.abs(distance(one, other)) < 0.5;

/**
 * The sounds that were cut off alone, as to lower them or around a cough, each with the picture that it is still heard with: the first piece
 * of it above them. They have links of their own, so that they can be taken without it. `near`: those of other clips aren't looked for.
 */
export function soundsCutOff(clips: readonly Clip[], near = clips): { sound: Clip; picture: Clip }[] {
  const pictures = clips.filter(({ kind, linkId }) => kind !== 'audio' && linkId);
  const links = new Set(pictures.map(({ linkId }) => linkId));
  const sounds = clips.filter(({ kind, linkId }) => kind === 'audio' && linkId && !links.has(linkId));
  return sounds.filter((sound) => near.some((clip) => overlap(clip, sound))).flatMap((sound) => {
    // A recorder's is known by the rest of it.
    const picture = pictures.find((other) => overlap(other, sound) && clips.some((own) => own.linkId === other.linkId && areOneTake(own, sound)));
    return picture ? { sound, picture } : [];
  });
}
