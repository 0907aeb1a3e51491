/**
 * What a person's file may turn out to be, by FFmpeg's names. Playlists and the like aren't among them: they would bring in
 * whatever files or addresses their text names.
 */
const FORMATS = [
  // Films.
  'mov', 'matroska', 'webm', 'avi', 'mpegts', 'mpeg', 'mpegvideo', 'asf', 'asf_o', 'flv', 'ogg', 'mxf', 'gxf', 'dv', 'nut', 'wtv', 'rm', 'ivf',
  'h261', 'h263', 'h264', 'hevc', 'm4v', 'mjpeg', 'vc1', 'vc1test', 'av1', 'obu', 'dnxhd', 'dirac', 'yuv4mpegpipe',
  // Sound.
  'wav', 'w64', 'mp3', 'aac', 'flac', 'aiff', 'caf', 'au', 'ac3', 'eac3', 'dts', 'dtshd', 'truehd', 'mlp', 'amr', 'amrnb', 'amrwb', 'ape', 'wv',
  'tta', 'tak', 'mpc', 'mpc8', 'oma', 'voc', 'dsf', 'shn', 'loas', 'gsm',
  // Pictures, told by their content.
  'gif', 'apng', 'jpeg_pipe', 'png_pipe', 'webp_pipe', 'bmp_pipe', 'tiff_pipe', 'dpx_pipe', 'exr_pipe', 'j2k_pipe', 'psd_pipe', 'sgi_pipe',
].join();

/** By their ending, FFmpeg takes these for one of many: "Photo %d.jpg" would show "Photo 1.jpg". */
const PICTURE = /\.(jpe?g|png|webp|bmp|tiff?|jp2|dpx|exr|tga|psd)$/i;
export const isPicture = (file: string): boolean => PICTURE.test(file);

/** Pictures that FFmpeg can't read, by the copy that it reads in their place. */
const copies = new Map<string, string>();
export const readFrom = (file: string, copy: string): unknown => copies.set(file, copy);
export const readAsItself = (file: string): unknown => copies.delete(file);

/** A part of a file, in bytes. `to`: 0 for the file's end. */
export interface FilePart {
  from: number;
  to: number;
}

const partOf = (file: string, { from, to }: FilePart): string => `subfile,,start,${from},end,${to},,:file:${file}`;

/** Opens a part of a film as if it were a file of its own. */
export const partArgs = (file: string, part: FilePart): string[] =>
  ['-protocol_whitelist', 'file,subfile', '-format_whitelist', FORMATS, '-i', partOf(file, part)];

/** Files that are read as several films, one after the other, by the list that tells FFmpeg so. */
const lists = new Map<string, string>();

/** `streams`: those that all parts have, by the numbers that the file itself gives them. */
export function readInParts(file: string, parts: readonly (FilePart & { seconds: number })[], streams: readonly string[]): void {
  const lines = [
    'ffconcat version 1.0',
    ...streams.flatMap((id) => ['stream', `exact_stream_id ${id}`]),
    ...parts.flatMap((part) => [`file '${partOf(file, part).replaceAll("'", "'\\''")}'`, `duration ${part.seconds.toFixed(6)}`]),
  ];
  lists.set(file, `data:text/plain;base64,${Buffer.from(lines.join('\n')).toString('base64')}`);
}

export const readAsWhole = (file: string): unknown => lists.delete(file);

/**
 * The arguments by which FFmpeg and ffprobe open a file that comes from outside. Neither its name nor its content chooses a
 * protocol, and no other file is read. Options for the input, such as a time to start at, go before.
 */
export function inputArgs(file: string): string[] {
  const list = lists.get(file);
  if (list) return ['-protocol_whitelist', 'file,subfile,data', '-format_whitelist', `${FORMATS},concat`, '-f', 'concat', '-safe', '0', '-i', list];
  const format = isPicture(file) ? ['-f', 'image2pipe'] : ['-format_whitelist', FORMATS];
  return ['-protocol_whitelist', 'file', ...format, '-i', `file:${copies.get(file) ?? file}`];
}
