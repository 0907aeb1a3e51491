import type { Clip } from '../../../src/core/model/clip';
import type { Track } from '../../../src/core/model/sequence';
import { evenPosition } from '../time/speedRamp';
import { clipsBeside, overlap } from './lookup';

/** Where the clip's source would stand at the film's beginning, counted as before it was rendered. */
export const sourceAtStart = (clip: Clip): number => evenPosition(clip, 0) + (clip.renderedShift ?? 0);

export const footageOf = ({ renderedFrom, itemId }: Clip): string | undefined => renderedFrom ?? itemId;

export const runTogether = ({ speed }: Clip, other: Clip): boolean => speed.rate === other.speed.rate && speed.reverse === other.speed.reverse;

/** How many frames of their sources lie between clips that run together. */
export const distance = (one: Clip, other: Clip): number => sourceAtStart(one) - sourceAtStart(other);

/** Whether clips are pieces of one recording, and in step. */
export const areOneTake = (one: Clip, other: Clip): boolean =>
  Boolean(one.itemId && one.linkId && other.linkId) && footageOf(one) === footageOf(other) && runTogether(one, other) && Math.abs(distance(one, other)) < 0.5;

/**
 * The sounds that were cut off alone, as to lower them or around a cough, each with the picture that it is still heard with: the first piece
 * of it above them. They have links of their own, so that they can be taken without it. `near`: only those beside these clips are looked for.
 */
export function soundsCutOff(tracks: readonly Pick<Track, 'kind' | 'clips'>[], near?: readonly Clip[]): { sound: Clip; picture: Clip }[] {
  const pictures = tracks.filter(({ kind }) => kind === 'video');
  const shots = new Map<string, Clip[]>();
  for (const { clips } of pictures) for (const { linkId } of clips) if (linkId) shots.set(linkId, []);
  const alone: Clip[] = [];
  for (const { clips } of tracks) for (const clip of clips) if (clip.linkId) (shots.get(clip.linkId) ?? alone).push(clip);
  return alone.filter((sound) => !near || near.some((clip) => overlap(clip, sound))).flatMap((sound) => {
    // A recorder's is known by the rest of it.
    const picture = clipsBeside(pictures, sound).find(({ linkId }) => linkId && shots.get(linkId)!.some((own) => areOneTake(own, sound)));
    return picture ? { sound, picture } : [];
  });
}
