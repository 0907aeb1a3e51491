import { t } from '../../../packages/app-core/i18n/translator';
import type { MediaInfo } from '../../../src/core/model/media';
import { secondsToFrames } from '../../../src/core/time/rational';
import { baseName, openMediaUrl } from '../../bridge/files';
import { invokeMain } from '../../bridge/invoke';
import { copyPhoto } from '../../bridge/mediaJob';
import { isForeignPhoto, kindOf } from '../../model/media/media';
import { MediaReader } from './mediaReader';
import { photoSize } from './photo';

/** What a file holds, and the copy by which alone it can be seen. */
export interface MediaFile {
  media: MediaInfo;
  proxyPath?: string;
}

/** Files that whoever reads many looks into at the same time. */
export const FILES_AT_ONCE = 6;

const probe = (path: string): Promise<MediaInfo> => invokeMain('sx:media.probe', [path]);

/** Seconds below which a silent picture is a photo. */
const MOMENT = 0.05;

/** Pictures that could move, as GIFs, last as long as their only frame when they don't. */
function isPhoto({ path, video, audio, durationSeconds }: MediaInfo): boolean {
  if (!video || audio.length > 0) return false;
  return durationSeconds < MOMENT || (kindOf(path) === 'photo' && secondsToFrames(durationSeconds, video.frameRate) <= 1);
}

/** By which the file is found again after it moved. Without it only that search suffers. */
async function fingerprintOf(path: string): Promise<Partial<MediaInfo>> {
  const [fingerprint] = await invokeMain<(string | null)[]>('media:fingerprint', [path]).catch(() => []);
  return fingerprint ? { fingerprint, sizeBytes: Number.parseInt(fingerprint, 10) } : {};
}

const nothingInside = (): Error => new Error(t('There is neither picture nor sound in it.'));

async function readPhoto(media: MediaInfo): Promise<MediaInfo> {
  const { rotation: _, ...video } = media.video!;
  const size = await photoSize(await openMediaUrl(media.path));
  // FFmpeg takes whatever ends on a photo for one, also a web page that was saved in its place.
  if (size.width === 0) throw nothingInside();
  return { ...media, still: true, decodable: true, video: { ...video, ...size } };
}

async function readFilm(media: MediaInfo): Promise<MediaInfo> {
  const reader = await MediaReader.open(await openMediaUrl(media.path));
  reader.dispose();
  return { ...media, still: false, decodable: reader.facts.decodable };
}

/** Makes the copy by which alone a photo can be seen, and answers where it is. */
export async function copyForeignPhoto(path: string): Promise<string> {
  const folder = await invokeMain<string>('project:proxyDir');
  return (await copyPhoto(path, `${folder}/${baseName(path)}.movri-proxy.jpg`)).output;
}

/** A photo that FFmpeg can't read either is described by its copy. */
async function readPhotoByCopy(path: string): Promise<MediaFile> {
  const proxyPath = await copyForeignPhoto(path);
  const copy = await readPhoto(await probe(proxyPath));
  return { media: { ...copy, path, fileName: baseName(path), container: 'heif', ...await fingerprintOf(path) }, proxyPath };
}

/** Looks into a file for an item. Fails with the reason when there is no media in it. */
export async function readMediaFile(path: string): Promise<MediaFile> {
  if (isForeignPhoto(path)) return readPhotoByCopy(path);
  const found = await probe(path);
  if (!found.video && found.audio.length === 0) throw nothingInside();
  const [media, fingerprint] = await Promise.all([isPhoto(found) ? readPhoto(found) : readFilm(found), fingerprintOf(path)]);
  return { media: { ...media, ...fingerprint } };
}

/** What each file holds; nothing of those that can't be read. */
export async function readMediaFiles(paths: readonly string[]): Promise<Map<string, MediaFile | undefined>> {
  const files = new Map<string, MediaFile | undefined>();
  for (let i = 0; i < paths.length; i += FILES_AT_ONCE) {
    await Promise.all(paths.slice(i, i + FILES_AT_ONCE).map(async (path) => files.set(path, await readMediaFile(path).catch(() => undefined))));
  }
  return files;
}
