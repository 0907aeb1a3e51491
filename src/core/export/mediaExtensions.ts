/** Endings of the files that people bring, by what they hold, without their dot. */
export const FILM_ENDINGS = ['mp4', 'mov', 'mkv', 'mxf', 'avi', 'webm', 'm4v', 'mts', 'm2ts', 'ts', 'wmv', 'mpg', 'mpeg', 'vob', '3gp'] as const;
export const SOUND_ENDINGS = ['wav', 'mp3', 'aac', 'flac', 'aif', 'aiff', 'm4a', 'ogg', 'opus', 'wma'] as const;
export const PHOTO_ENDINGS = ['png', 'jpg', 'jpeg', 'jfif', 'tif', 'tiff', 'jp2', 'gif', 'webp', 'heic', 'bmp'] as const;
/** Endings of files that are captions. */
export const captionImportExtensions = ['srt', 'vtt', 'scc', 'mcc', 'stl', 'ttml', 'dfxp'] as const;
/**
 * Endings of files that may be captions, where a person brings them for it: Timed Text also ends in .xml, as do the notes that cameras
 * write beside their films.
 */
export const CAPTION_ENDINGS: readonly string[] = [...captionImportExtensions, 'xml'];

/** Endings of media files, without their dot. Those of every export format are among them. */
export const MEDIA_EXTENSIONS: ReadonlySet<string> = new Set([
  'mp4', 'mov', 'mkv', 'avi', 'mxf', 'm4v', 'webm', 'wmv', 'flv', 'mts', 'm2ts', 'ts', 'vob', '3gp', 'r3d', 'braw', 'dng', 'mpg', 'mpeg', 'm2v',
  'dv', 'ogv', 'wav', 'aif', 'aiff', 'mp3', 'aac', 'm4a', 'flac', 'ogg', 'opus', 'wma', 'png', 'jpg', 'jpeg', 'jfif', 'tif', 'tiff', 'jp2', 'exr', 'dpx', 'gif',
  'bmp', 'tga', 'webp', 'psd',
]);

/** A name without the ending of a media file. "Day 1.2" keeps its number. */
export function stripExtension(name: string): string {
  const ending = /\.([a-z0-9]{1,5})$/i.exec(name)?.[1]?.toLowerCase();
  return ending !== undefined && MEDIA_EXTENSIONS.has(ending) ? name.slice(0, -ending.length - 1) : name;
}
