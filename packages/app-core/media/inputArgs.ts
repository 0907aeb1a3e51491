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
const PICTURE = /\.(jpe?g|png|webp|bmp|tiff?|dpx|exr|tga|psd)$/i;

/**
 * The arguments by which FFmpeg and ffprobe open a file that comes from outside. Neither its name nor its content chooses a
 * protocol, and no other file is read. Options for the input, such as a time to start at, go before.
 */
export function inputArgs(file: string): string[] {
  const format = PICTURE.test(file) ? ['-f', 'image2pipe'] : ['-format_whitelist', FORMATS];
  return ['-protocol_whitelist', 'file', ...format, '-i', `file:${file}`];
}
