import type { Clip } from '../../../src/core/model/clip';
import type { ProjectItem } from '../../../src/core/model/project';

/** Counted through all streams of its file; none known for what isn't read from one. */
export const fileChannelCount = ({ media }: Pick<ProjectItem, 'media'>): number => (media?.audio ?? []).reduce((sum, { channels }) => sum + channels, 0);

/** Whether a sound plays only channels that its file lacks: the first one is heard in place of each. */
export function lacksChannels({ channelMap = [] }: Clip, file: Pick<ProjectItem, 'media'>): boolean {
  const count = fileChannelCount(file);
  return count > 0 && channelMap.length > 0 && channelMap.every((channel) => channel >= count);
}

/**
 * Switches a sound off that would be heard as the first one of its file once more, and on again when that has its channels. What a person
 * switched off stays so.
 */
export function switchLacking(clip: Clip, isLacking: boolean): void {
  if (isLacking ? !clip.enabled : !clip.lacksSound) return;
  clip.enabled = !isLacking;
  if (isLacking) clip.lacksSound = true;
  else delete clip.lacksSound;
}

/**
 * The channels of each sound track of a file that has several, as a streamer's recording has the game, the microphone and the chat.
 * Nothing where each has one channel: those are a camera's inputs, which are heard in pairs.
 */
export function soundTracksOf({ media }: ProjectItem): number[][] | undefined {
  let next = 0;
  const tracks = (media?.audio ?? []).map(({ channels }) => Array.from({ length: channels }, () => next++));
  return tracks.length > 1 && tracks.some(({ length }) => length > 1) ? tracks : undefined;
}

/** The source channels that an item has. */
export const sourceChannels = (item: ProjectItem): number[] =>
  item.interpret?.channelMap ?? Array.from({ length: fileChannelCount(item) }, (_, channel) => channel);

/** Those that new clips of the item play, in order. */
export function itemChannels(item: ProjectItem): number[] {
  const channels = sourceChannels(item);
  return item.interpret?.audioChannels === 'mono' ? [channels[0] ?? 0] : channels;
}

/** Those that a sound plays which has all of the item; absent: those of its file, in order. */
export function joinedChannels(item: ProjectItem): number[] | undefined {
  const channels = itemChannels(item);
  const isWhole = channels.length === fileChannelCount(item) && channels.every((channel, i) => channel === i);
  return isWhole ? undefined : [...channels];
}

export const itemChannelCount = (item: ProjectItem): number => itemChannels(item).length;

/** What a sound says of its channels to play those of its item; nothing where these are its file's. */
export function channelFields(item: ProjectItem): Pick<Clip, 'channelMap'> {
  const channelMap = joinedChannels(item);
  return channelMap ? { channelMap } : {};
}

/** The sound tracks of an item's file that are heard apart: none where it has a single one, or plays channels of several at once. */
export const separateSounds = (item: ProjectItem): readonly number[][] => (joinedChannels(item) ? [] : soundTracksOf(item) ?? []);

/** The channels that several sounds beside each other play of an item: one each, or a whole sound track of a file that has several. */
export function channelsApart(item: ProjectItem): readonly number[][] {
  const sounds = separateSounds(item);
  return sounds.length > 0 ? sounds : itemChannels(item).map((channel) => [channel]);
}
