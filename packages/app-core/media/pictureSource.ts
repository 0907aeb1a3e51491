import { MessageError } from '../i18n/messageError';
import { markMessage } from '../i18n/translator';
import type { MediaInfo, VideoStreamInfo } from '../../../src/core/model/media';
import { HD_LINES } from '../../../src/core/model/media';
import { inputArgs } from './inputArgs';
import { SOUND_AHEAD } from './probe';
import { lastLine, run } from './run';
import type { MediaTools } from './tools';
import { DEFAULT_TOOLS } from './tools';

/** How a time in a file is found. */
export interface FilmClock {
  path: string;
  /** Seconds on FFmpeg's clock for the file at which it begins: time 0 for everybody else. */
  beginning: number;
  /** Seconds before a time at which decoding has to begin: see {@link leadInOf}. */
  leadIn: number;
}

/** What FFmpeg has to be told of a file so that it shows exactly the frame that is asked for, in its own colours. */
export interface PictureSource extends FilmClock {
  video: VideoStreamInfo;
  /** Seconds after the file's beginning at which FFmpeg's clock begins when it reads this picture alone: 0 for most files. */
  late: number;
  /**
   * Not every picture has a time of its own. FFmpeg guesses those behind the place where it enters the film, takes the next true
   * time for a new clock, and would show all that follows some frames off.
   */
  keepsClock: boolean;
  /** Recorders and broadcasts go on with pictures of another size. FFmpeg would begin to count them anew, and stand still for as long. */
  changesSize: boolean;
  /** Its colours are stored as in HD, and FFmpeg has to be told. */
  hasHdColors: boolean;
}

interface ProbedPart {
  best_effort_timestamp_time?: string;
  color_space?: string;
  pts_time?: string;
  dts_time?: string;
  flags?: string;
}

interface ProbedStarts {
  format?: { start_time?: string };
  streams?: { index: number; start_time?: string }[];
}

interface ProbedPicture {
  format?: { start_time?: string };
  streams?: { start_time?: string; color_space?: string; pix_fmt?: string }[];
  frames?: ProbedPart[];
  packets?: ProbedPart[];
}

/** Some entries of the picture's first packets. */
async function probePicture({ path, video }: MediaInfo, packets: number, entries: string, tools: MediaTools): Promise<ProbedPicture> {
  const { code, stdout, stderr } = await run(tools.ffprobe, [
    '-v', 'error', '-select_streams', String(video!.index), '-read_intervals', `%+#${packets}`, '-show_entries', entries,
    '-print_format', 'json', ...inputArgs(path),
  ]);
  if (code !== 0) throw new Error(lastLine(stderr));
  return JSON.parse(stdout.toString()) as ProbedPicture;
}

/** Films without an index, by FFmpeg's names. */
const WITHOUT_INDEX = /^mpeg(ts)?$/;
/** Packets that show how far key frames lie apart. */
const MEASURED_PACKETS = 600;
/** Seconds by which FFmpeg may miss a place in a film without an index. */
const MISSED = 0.7;

/** Films that FFmpeg enters by the order in which their pictures are stored. */
const IN_STORED_ORDER = /^mov/;
/** Codecs that may store a picture before others that are shown earlier. */
const REORDERING: readonly string[] = ['h264', 'hevc', 'mpeg1video', 'mpeg2video', 'mpeg4', 'vc1'];
/** Packets that show how far ahead pictures are stored. */
const ORDERED_PACKETS = 48;

/**
 * Seconds by which a film's pictures are stored before they are shown, less half a frame. Entered at the key frame that is stored
 * before a time, it would lack the picture of that time where the key frame is shown later.
 */
async function storedAhead(info: MediaInfo, tools: MediaTools): Promise<number> {
  const { codec, frameRate: { num, den } } = info.video!;
  if (!IN_STORED_ORDER.test(info.container) || !REORDERING.includes(codec)) return 0;
  const { packets = [] } = await probePicture(info, ORDERED_PACKETS, 'packet=pts_time,dts_time', tools);
  const ahead = packets.map(({ pts_time: shown, dts_time: stored }) => Number(shown) - Number(stored) - den / num / 2);
  return Math.max(0, ...ahead.filter(Number.isFinite));
}

/**
 * Films without an index are entered anywhere between two key frames and show nothing before the second, so decoding has
 * to begin earlier than that. In others it is enough to begin with a key frame that is shown before.
 */
async function leadInOf(info: MediaInfo, tools: MediaTools): Promise<number> {
  if (!WITHOUT_INDEX.test(info.container)) return storedAhead(info, tools);
  const { packets = [] } = await probePicture(info, MEASURED_PACKETS, 'packet=pts_time,dts_time,flags', tools);
  // Many a key frame of a tape has no time at which it is shown.
  const timed = packets.map(({ pts_time: shown, dts_time: stored, flags }) => ({ time: Number(shown ?? stored), isKey: flags?.startsWith('K') }))
    .filter(({ time }) => time >= 0);
  const places = [...timed.filter(({ isKey }) => isKey).map(({ time }) => time), Math.max(0, ...timed.map(({ time }) => time))];
  return MISSED + Math.max(0, ...places.slice(1).map((time, i) => time - places[i]!));
}

/**
 * Seconds after a file's beginning at which FFmpeg's clock begins when it reads one stream alone, by the stream's number. Only
 * films without an index have any: in others the clock begins with the file.
 */
export async function lateStreams({ container, path }: MediaInfo, tools = DEFAULT_TOOLS): Promise<ReadonlyMap<number, number>> {
  if (!WITHOUT_INDEX.test(container)) return new Map();
  const { code, stdout, stderr } = await run(tools.ffprobe, [
    '-v', 'error', '-show_entries', 'format=start_time:stream=index,start_time', '-print_format', 'json', ...inputArgs(path),
  ]);
  if (code !== 0) throw new Error(lastLine(stderr));
  const { format, streams = [] } = JSON.parse(stdout.toString()) as ProbedStarts;
  return new Map(streams.map(({ index, start_time: start }) => [index, Math.max(0, Number(start) - Number(format?.start_time)) || 0]));
}

/** Packets after which every decoder has given its first frame. */
const FIRST_PACKETS = 8;

/** Codecs whose key frames hold their palette, such as that of long recordings of old games. */
const OWN_PALETTE: readonly string[] = ['zmbv', 'png'];

/** Looks at the first frames of a file with a picture. */
export async function pictureSource(info: MediaInfo, tools = DEFAULT_TOOLS): Promise<PictureSource> {
  const { path, video } = info;
  if (!video) throw new MessageError(markMessage('{name} has no picture'), { name: info.fileName });
  const [{ format, streams: [stream] = [], frames: [first] = [] }, leadIn, late] = await Promise.all([
    probePicture(info, FIRST_PACKETS, 'format=start_time:stream=start_time,color_space,pix_fmt:frame=best_effort_timestamp_time,color_space', tools),
    leadInOf(info, tools),
    lateStreams(info, tools),
  ]);
  // A film that was trimmed without being encoded anew holds hidden pictures before its first one, which may come later than these packets.
  const begins = IN_STORED_ORDER.test(info.container) ? stream?.start_time : first?.best_effort_timestamp_time;
  const ahead = Number(begins) - Number(format?.start_time);
  const colors = first?.color_space ?? stream?.color_space;
  const isUntagged = !colors || colors === 'unknown';
  return {
    path,
    video,
    beginning: ahead > 0 && ahead < SOUND_AHEAD ? ahead : 0,
    // Other palettes come with the first picture alone: entered later, the film would be black.
    leadIn: stream?.pix_fmt === 'pal8' && !OWN_PALETTE.includes(video.codec) ? Infinity : leadIn,
    late: late.get(video.index) ?? 0,
    keepsClock: info.container === 'mpeg',
    changesSize: WITHOUT_INDEX.test(info.container),
    // FFmpeg takes all VP8 for television's, whatever its file says.
    hasHdColors: isUntagged ? video.height >= HD_LINES : video.codec === 'vp8' && stream?.color_space === 'bt709',
  };
}
