import { t } from '../../../packages/app-core/i18n/translator';
import { newId } from '../../../src/core/model/ids';
import type { AudioStreamInfo, MediaInfo, VideoStreamInfo } from '../../../src/core/model/media';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { rational, secondsToFrames } from '../../../src/core/time/rational';
import { addItemToBin } from '../timeline/items';

/** Frames per second by which imported items count. */
const FPS = 30;

/** What the media reader finds in a file. */
export interface MediaFacts {
  /** Seconds. */
  duration: number;
  hasVideo: boolean;
  hasAudio: boolean;
  /** Pixels as shown; 0 without a picture. */
  width: number;
  height: number;
  /** Frames per second. */
  frameRate: number;
  videoCodec: string | null;
  audioCodec: string | null;
  /** Hz; 0 without sound. */
  sampleRate: number;
  channels: number;
  /** All tracks of sound in the file's order: recordings of games have one for each voice. */
  sounds: Pick<AudioStreamInfo, 'codec' | 'channels' | 'sampleRate'>[];
  /** Whether the window can decode every track. */
  decodable: boolean;
}

/** Whether the window can decode all that an item's file holds. It knows nothing of tracks in formats foreign to it. */
export const canDecodeAll = ({ video, audio }: MediaInfo, found: MediaFacts): boolean =>
  found.decodable && (found.hasVideo || !video) && (found.hasAudio || audio.length === 0);

/** How an import looks into files. */
export interface MediaSource {
  /** Rejects for a file that can't be read, with a reason for the person. */
  readFacts(path: string): Promise<MediaFacts>;
  /** By which moved files are found again; null for one that can't be read. */
  fingerprints(paths: string[]): Promise<(string | null)[]>;
}

export interface ImportResult {
  added: ProjectItem[];
  failed: { path: string; reason: string }[];
}

export type MediaKind = 'photo' | 'audio' | 'video';

const PHOTO = /\.(jpe?g|jfif|png|webp|gif|bmp|tiff?|jp2|dpx|exr|tga|psd|hei[cf]|avif)$/i;
const SOUND = /\.(mp3|m4a|aac|wav|flac|ogg|opus|wma|aiff?)$/i;
const FOREIGN_PHOTO = /\.hei[cf]$/i;

/** What a file's ending promises. Whatever is unknown is offered to the media reader as a video. */
export function kindOf(path: string): MediaKind {
  if (PHOTO.test(path)) return 'photo';
  return SOUND.test(path) ? 'audio' : 'video';
}

/** Whether a file is a photo that can only be seen by a copy. */
export const isForeignPhoto = (path: string): boolean => FOREIGN_PHOTO.test(path);

/** Whether an item is a still picture. Photos from the advanced editor are told by their file's ending. */
export const isStill = (item: ProjectItem | undefined): boolean =>
  !!item?.media && (item.media.still ?? kindOf(item.media.path) === 'photo');

/** The seconds of an item's file at which its picture is looked for: a moving picture may stand still in a film. */
export const pictureSeconds = (item: ProjectItem | undefined, seconds: number): number => (isStill(item) ? 0 : seconds);

const PHOTO_SECONDS = 5;
const STREAM = { pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false } as const;

function photoInfo(path: string): Partial<MediaInfo> {
  const video: VideoStreamInfo = {
    ...STREAM, index: 0, codec: 'image', width: 0, height: 0, frameRate: rational(FPS), durationSeconds: PHOTO_SECONDS,
  };
  return { container: 'image', durationSeconds: PHOTO_SECONDS, still: true, decodable: !isForeignPhoto(path), video };
}

/** The cover picture of a song makes it no video. */
function fileInfo(path: string, facts: MediaFacts): Partial<MediaInfo> {
  const { duration: durationSeconds, decodable, width, height } = facts;
  const info: Partial<MediaInfo> = { durationSeconds, decodable };
  if (facts.hasVideo && kindOf(path) !== 'audio') {
    const frameRate = rational(Math.round((facts.frameRate || FPS) * 1000), 1000);
    info.video = { ...STREAM, index: 0, codec: facts.videoCodec ?? '', width, height, frameRate, durationSeconds };
  }
  info.audio = facts.sounds.map((sound, i) => ({ ...sound, index: i + 1, layout: sound.channels === 1 ? 'mono' : 'stereo', durationSeconds }));
  return info;
}

async function readItem(path: string, parentId: string, { readFacts }: MediaSource): Promise<ProjectItem> {
  const fileName = path.split(/[\\/]/).at(-1) ?? path;
  const info = kindOf(path) === 'photo' ? photoInfo(path) : fileInfo(path, await readFacts(path));
  const media: MediaInfo = {
    path,
    fileName,
    container: fileName.split('.').at(-1) ?? fileName,
    sizeBytes: 0,
    durationSeconds: 0,
    startTimecode: '00:00:00:00',
    audio: [],
    ...info,
  };
  return {
    id: newId('item'),
    kind: 'media',
    name: itemName(fileName),
    parentId,
    durationFrames: Math.max(1, Math.round(media.durationSeconds * FPS)),
    frameRate: rational(FPS),
    createdAt: Date.now(),
    media,
  };
}

/**
 * Tells the recording to which a microphone of a sound recorder belongs: its others lie in the same file, or in files that begin and end
 * with it. Nothing for films.
 */
export const recordingOf = (media: MediaInfo | undefined): string | undefined =>
  (media && !media.video ? `${media.durationSeconds} ${media.startTimecode}` : undefined);

/** Frames of a file's picture; nothing for a sound. */
export const framesOf = ({ video }: MediaInfo): number | undefined => video && Math.max(1, secondsToFrames(video.durationSeconds, video.frameRate));

/** What an item is called by its file. Files from a Mac may have accents apart from their letters; whoever searches types them together. */
export const itemName = (fileName: string): string => fileName.normalize();

/** Seconds for which sounds often go on behind the picture that they belong to. */
const USUAL_REST = 1;

/**
 * For how long a file plays, in frames of its picture; nothing for a sound. What is heard for longer than the usual rest was
 * recorded of a screen that stood still: such files have no frames until something moves again.
 */
export function playedFramesOf(media: MediaInfo): number | undefined {
  const { video, audio } = media;
  const heard = Math.max(0, ...audio.map(({ durationSeconds }) => durationSeconds));
  return video && heard > video.durationSeconds + USUAL_REST ? secondsToFrames(heard, video.frameRate) : framesOf(media);
}

/** The items of whole files, by path; of several the first. Subclips and merged clips play a part of their file, or more. */
export const itemsByPath = ({ items }: Pick<Project, 'items'>): Map<string, ProjectItem> =>
  new Map(Object.values(items).toReversed().flatMap((item) => (item.kind === 'media' && item.media ? [[item.media.path, item]] : [])));

/** Files that are looked into at once. */
const AT_ONCE = 4;

/**
 * Looks into the files that the project doesn't have yet and makes an item of each, in their order. The project may change
 * meanwhile: {@link addMedia} puts the items into it. It ends early once the files aren't wanted any more.
 */
export async function readMedia(project: Project, paths: readonly string[], source: MediaSource, isWanted = () => true): Promise<ImportResult> {
  const known = itemsByPath(project);
  const fresh = [...new Set(paths)].filter((path) => !known.has(path));
  const result: ImportResult = { added: [], failed: [] };
  for (let i = 0; i < fresh.length && isWanted(); i += AT_ONCE) {
    const files = fresh.slice(i, i + AT_ONCE);
    const items = await Promise.allSettled(files.map((path) => readItem(path, project.rootBinId, source)));
    for (const [n, item] of items.entries()) {
      if (item.status === 'fulfilled') result.added.push(item.value);
      else result.failed.push({ path: files[n]!, reason: item.reason instanceof Error ? item.reason.message : String(item.reason) });
    }
  }
  // Without fingerprints only the search for moved files suffers.
  const fingerprints = await source.fingerprints(result.added.map(({ media }) => media!.path)).catch(() => []);
  for (const [i, { media }] of result.added.entries()) {
    const fingerprint = fingerprints[i];
    if (fingerprint) Object.assign(media!, { fingerprint, sizeBytes: Number.parseInt(fingerprint, 10) });
  }
  // Photos come in without being opened. A copy that broke off often leaves them empty.
  const isEmpty = ({ media }: ProjectItem) => media?.fingerprint !== undefined && media.sizeBytes === 0;
  const reason = t('There is neither picture nor sound in it.');
  result.failed.push(...result.added.filter(isEmpty).map(({ media }) => ({ path: media!.path, reason })));
  result.added = result.added.filter((item) => !isEmpty(item));
  return result;
}

/** Files items in the root bin, without those whose file came in by another road meanwhile. Answers the new ones. */
export function addMedia(project: Project, items: readonly ProjectItem[]): ProjectItem[] {
  const known = itemsByPath(project);
  const added = items.filter(({ media }) => !known.has(media?.path ?? ''));
  for (const item of added) addItemToBin({ project }, item);
  return added;
}

/** Reads files into a project that nobody else holds. */
export async function importMedia(project: Project, paths: readonly string[], source: MediaSource): Promise<ImportResult> {
  const { added, failed } = await readMedia(project, paths, source);
  return { added: addMedia(project, added), failed };
}
