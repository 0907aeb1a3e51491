import { stat } from 'node:fs/promises';
import path from 'node:path';
import type { AudioStreamInfo, FieldOrder, MediaInfo, VideoStreamInfo } from '../../../src/core/model/media';
import { measuredRate } from '../../../src/core/time/measuredRate';
import type { Rational } from '../../../src/core/time/rational';
import { rational } from '../../../src/core/time/rational';
import { MessageError } from '../i18n/messageError';
import { markMessage } from '../i18n/translator';
import { inputArgs, partArgs, readAsWhole, readInParts } from './inputArgs';
import { seePhoto } from './photoCopies';
import { recordingsIn } from './recordings';
import { lastLine, run } from './run';
import type { MediaTools } from './tools';
import { DEFAULT_TOOLS } from './tools';

/** What ffprobe tells of a stream, as far as we read it. It writes many numbers as text, and "N/A" for unknown ones. */
interface ProbedStream {
  index: number;
  /** Its number in the file itself, such as "0x1e0". */
  id?: string;
  codec_type?: string;
  codec_name?: string;
  width?: number;
  height?: number;
  r_frame_rate?: string;
  avg_frame_rate?: string;
  sample_aspect_ratio?: string;
  field_order?: string;
  bits_per_raw_sample?: string;
  pix_fmt?: string;
  start_time?: string;
  duration?: string;
  color_primaries?: string;
  color_transfer?: string;
  channels?: number;
  sample_rate?: string;
  channel_layout?: string;
  disposition?: { attached_pic?: number; default?: number };
  side_data_list?: { rotation?: number }[];
  tags?: Record<string, string>;
}

interface ProbeReport {
  streams?: ProbedStream[];
  format?: { format_name?: string; start_time?: string; duration?: string; tags?: Record<string, string> };
}

/** Begins the names of FFmpeg's pixel formats that have alpha, at any depth. */
const WITH_ALPHA = /^(rgba|bgra|argb|abgr|gbrap|yuva|ayuv|vuya|ya|pal8)/;

/** Reads "30000/1001" or "25". */
export function parseRational(text: string | undefined, fallback: Rational): Rational {
  if (!text) return fallback;
  const [num, den] = text.split('/').map(Number);
  if (!num || !Number.isFinite(num)) return fallback;
  return rational(num, den && Number.isFinite(den) ? den : 1);
}

export function fieldOrderOf(value: string | undefined): FieldOrder {
  if (value === 'tt' || value === 'tb') return 'upper-first';
  if (value === 'bb' || value === 'bt') return 'lower-first';
  return 'progressive';
}

function numberOf(text: string | undefined): number | undefined {
  const value = Number(text);
  return text && Number.isFinite(value) ? value : undefined;
}

/** The picture on the sleeve of a song is no film. */
const isPicture = (stream: ProbedStream) =>
  stream.codec_type === 'video' && stream.codec_name !== 'mjpeg_cover' && !stream.disposition?.attached_pic;

/** The picture that a file shows: some cameras film two at once. The window shows the same. */
function pictureIn(streams: readonly ProbedStream[]): ProbedStream | undefined {
  const pictures = streams.filter(isPicture);
  return pictures.find(({ disposition }) => disposition?.default) ?? pictures[0];
}

/** Matroska keeps what is transparent in a picture of its own. Programs write that in letters of any size. */
const isTwofold = ({ tags = {} }: ProbedStream): boolean => Object.entries(tags).some(([name, value]) => /^alpha_mode$/i.test(name) && value === '1');

/** What FFmpeg calls the spatial sound of new phones: most can't name it, and none decodes it reliably. */
const SPATIAL: readonly string[] = ['unknown', 'apac'];

/** The streams of sound, without the spatial one that new phones add to the one that everybody hears. */
function soundsIn(streams: readonly ProbedStream[]): ProbedStream[] {
  const sounds = streams.filter((stream) => stream.codec_type === 'audio');
  const known = sounds.filter(({ codec_name: codec = 'unknown' }) => !SPATIAL.includes(codec));
  return known.length > 0 ? known : sounds;
}

/** Seconds of sound before the first picture that only its encoder needs: such a file begins with the picture. */
export const SOUND_AHEAD = 0.1;

/** Seconds from the file's beginning to the end of a picture, which may begin later than the sound. */
function endOf({ start_time: start, duration }: ProbedStream, fileStart: string | undefined): number | undefined {
  const seconds = numberOf(duration);
  const late = (numberOf(start) ?? 0) - (numberOf(fileStart) ?? 0);
  return seconds === undefined || late < SOUND_AHEAD ? seconds : seconds + late;
}

function videoInfo(stream: ProbedStream, fileSeconds: number, fileStart: string | undefined): VideoStreamInfo {
  const format = stream.pix_fmt ?? '';
  const rotation = stream.side_data_list?.find((data) => data.rotation !== undefined)?.rotation;
  return {
    index: stream.index,
    codec: stream.codec_name ?? 'unknown',
    width: stream.width ?? 0,
    height: stream.height ?? 0,
    frameRate: parseRational(stream.r_frame_rate ?? stream.avg_frame_rate, rational(25)),
    pixelAspect: parseRational(stream.sample_aspect_ratio?.replace(':', '/'), rational(1)),
    // Only some files of DV tapes tell it, and all are filmed alike.
    fieldOrder: stream.codec_name === 'dvvideo' ? 'lower-first' : fieldOrderOf(stream.field_order),
    bitDepth: numberOf(stream.bits_per_raw_sample) ?? (format.includes('10') ? 10 : 8),
    hasAlpha: WITH_ALPHA.test(format) || isTwofold(stream),
    durationSeconds: endOf(stream, fileStart) ?? fileSeconds,
    ...stream.color_primaries && { colorPrimaries: stream.color_primaries },
    ...stream.color_transfer && { colorTransfer: stream.color_transfer },
    ...rotation !== undefined && { rotation },
  };
}

function audioInfo(stream: ProbedStream, fileSeconds: number): AudioStreamInfo {
  return {
    index: stream.index,
    codec: stream.codec_name ?? 'unknown',
    channels: stream.channels ?? 2,
    sampleRate: numberOf(stream.sample_rate) ?? 48000,
    layout: stream.channel_layout ?? (stream.channels === 1 ? 'mono' : 'stereo'),
    durationSeconds: numberOf(stream.duration) ?? fileSeconds,
  };
}

/** The clock at which a sound recorder began, which counts samples since midnight: "10:05:00.480". */
function recordedAt({ time_reference: samples }: Record<string, string>, rate: string | undefined): string | undefined {
  const seconds = Number(samples) / Number(rate);
  return seconds > 0 && seconds < 86_400 ? new Date(seconds * 1000).toISOString().slice(11, -1) : undefined;
}

interface ProbedPacket {
  stream_index?: number;
  pts_time?: string;
  dts_time?: string;
  duration_time?: string;
}

/** What stands in the packets of a file, or of a part of it. */
async function packetsOf(input: readonly string[], entries: string, options: readonly string[], tools: MediaTools): Promise<ProbedPacket[]> {
  const { stdout } = await run(tools.ffprobe, ['-v', 'error', ...options, '-show_entries', `packet=${entries}`, '-print_format', 'json=c=1', ...input]);
  return (JSON.parse(stdout.toString() || '{}') as { packets?: ProbedPacket[] }).packets ?? [];
}

/** Seconds within which a program stream names a picture's time again. */
const UNTIMED = 1;

/**
 * Seconds that the pictures of a program stream last. Such files, of camcorders and DVDs, leave out the times of small
 * pictures, and where the last ones have none, ffprobe reports a film that ends before them.
 */
async function secondsOfPictures(input: readonly string[], { index, start_time: start, duration }: ProbedStream, tools: MediaTools): Promise<number> {
  const reported = numberOf(duration) ?? 0;
  const near = Math.max(0, (numberOf(start) ?? 0) + reported - UNTIMED);
  const packets = await packetsOf(input, 'dts_time,duration_time', ['-select_streams', String(index), '-read_intervals', `%+#1,${near}%`], tools);
  const [first, last] = [packets[0], packets.at(-1)];
  return Math.max(reported, Number(last?.dts_time) + Number(last?.duration_time) - Number(first?.dts_time) || 0);
}

/** Frames a second that only slow motion has. */
const FAST = 120;
/** Packets that tell a rate. */
const MEASURED = 120;

/** The rate told of a recording without a steady one, as browsers and phones make them, is that of the clock which times its frames. */
function isTimedByClock({ r_frame_rate: told, avg_frame_rate: average }: ProbedStream): boolean {
  const [rate, usual] = [told, average].map((text) => parseRational(text, rational(0))).map(({ num, den }) => num / den) as [number, number];
  return rate >= FAST && rate > 1.5 * usual;
}

/**
 * Whether the rate told may be an average: that of a screen recording which lacks frames, once a program has copied it without encoding
 * it anew. Cameras have whole rates, or 1000/1001 of them.
 */
function isPerhapsAverage({ r_frame_rate: told }: ProbedStream): boolean {
  const { num, den } = parseRational(told, rational(0));
  return [1, 1.001].every((share) => Math.abs(num / den * share - Math.round(num / den * share)) > 0.01);
}

/** Frames a second of a recording whose told rate is in doubt: as told, unless frames are missing. */
async function rateOfFrames(input: readonly string[], stream: ProbedStream, tools: MediaTools): Promise<string | undefined> {
  const packets = await packetsOf(input, 'pts_time', ['-select_streams', String(stream.index), '-read_intervals', `%+#${MEASURED}`], tools);
  const times = packets.flatMap(({ pts_time: time }) => numberOf(time) ?? []);
  const measured = measuredRate(times, 0);
  if (measured > 0) return String(measured);
  if (!isTimedByClock(stream)) return stream.r_frame_rate;
  const average = Math.round((times.length - 1) / (Math.max(...times) - Math.min(...times)));
  return average > 0 && Number.isFinite(average) ? String(average) : undefined;
}

/**
 * Whether the length told may be the moment of the end, as some programs write it into Matroska files. It is the same where those begin at
 * 0, unlike a part of a live broadcast.
 */
const isPerhapsMoment = ({ format_name: name = '', start_time: start }: NonNullable<ProbeReport['format']>): boolean =>
  name.startsWith('matroska') && (numberOf(start) ?? 0) > SOUND_AHEAD;

/** Pictures have no length. */
const PICTURE = /_pipe$|^image2/;

/** Seconds before the end that a file tells, within which each of its streams has something. */
const NEAR_END = 2;

/**
 * Finds out how long a recording lasts that doesn't say so: those of browsers, and whatever was sent on while it was made. It
 * is read to its end, from near the one that it tells, if any.
 */
async function measureLength(input: readonly string[], { streams = [], format = {} }: ProbeReport, tools: MediaTools): Promise<void> {
  const ends = new Map<number | undefined, number>();
  const from = Math.max(0, (numberOf(format.start_time) ?? 0) + (numberOf(format.duration) ?? 0) - NEAR_END);
  const packets = await packetsOf(input, 'stream_index,pts_time,dts_time,duration_time', from > 0 ? ['-read_intervals', `${from}%`] : [], tools);
  for (const { stream_index: index, pts_time: shown, dts_time: read, duration_time: duration } of packets) {
    const { r_frame_rate: rate } = streams.find((stream) => stream.index === index) ?? {};
    const { num, den } = parseRational(rate, rational(25));
    // Bare streams without a container name no times.
    const before = ends.get(index) ?? 0;
    const end = (numberOf(shown) ?? numberOf(read) ?? before) + (numberOf(duration) ?? den / num);
    ends.set(index, Math.max(before, end));
  }
  const lengthOf = (end: number, start: string | undefined) => (end - (numberOf(start) ?? 0)).toFixed(6);
  for (const stream of streams) if (ends.has(stream.index)) stream.duration = lengthOf(ends.get(stream.index)!, stream.start_time);
  if (ends.size === 0) return;
  format.duration = lengthOf(Math.max(...ends.values()), format.start_time);
  for (const stream of streams) if (Number(stream.duration) > Number(format.duration)) stream.duration = format.duration;
}

/** What ffprobe tells of a file, or of a part of it, and how long that really is. */
async function reportOf(file: string, input: readonly string[], tools: MediaTools): Promise<ProbeReport> {
  const { code, stdout, stderr } = await run(tools.ffprobe, ['-v', 'error', '-print_format', 'json', '-show_format', '-show_streams', ...input]);
  if (code !== 0) {
    const reason = lastLine(stderr).replace(`file:${file}: `, '');
    throw new MessageError(markMessage('ffprobe failed for {name}: {reason}'), { name: path.basename(file), reason });
  }
  const report = JSON.parse(stdout.toString()) as ProbeReport;
  const { streams = [], format = {} } = report;
  // Only recordings of a program stream are read one after the other.
  if (format.format_name === 'concat') format.format_name = 'mpeg';
  const picture = pictureIn(streams);
  if (picture && (isTimedByClock(picture) || isPerhapsAverage(picture))) picture.r_frame_rate = await rateOfFrames(input, picture, tools);
  const isUntimed = [format, ...streams].every(({ duration }) => numberOf(duration) === undefined);
  // It is told at their beginning, which recorders write first: a film that was cut off tells none, or hours.
  const isDoubtful = format.format_name === 'avi' || isPerhapsMoment(format);
  if ((isUntimed || isDoubtful) && !PICTURE.test(format.format_name ?? 'image2')) await measureLength(input, report, tools);
  if (picture && format.format_name === 'mpeg') {
    const seconds = await secondsOfPictures(input, picture, tools);
    picture.duration = seconds.toFixed(6);
    const end = (numberOf(picture.start_time) ?? 0) + seconds;
    format.duration = Math.max(numberOf(format.duration) ?? 0, end - (numberOf(format.start_time) ?? 0)).toFixed(6);
  }
  return report;
}

/** Recordings that are looked into at once. */
const AT_ONCE = 8;

/** Has FFmpeg read all recordings in a file as one film. */
async function joinRecordings(file: string, tools: MediaTools): Promise<void> {
  // Each stands on a line of its own.
  const starts = /[\r\n]/.test(file) ? [0] : await recordingsIn(file);
  if (starts.length === 1) {
    readAsWhole(file);
    return;
  }
  const parts = starts.map((from, i) => ({ from, to: starts[i + 1] ?? 0 }));
  const reports: ProbeReport[] = [];
  for (let i = 0; i < parts.length; i += AT_ONCE) {
    reports.push(...await Promise.all(parts.slice(i, i + AT_ONCE).map((part) => reportOf(file, partArgs(file, part), tools))));
  }
  const heardOrSeen = reports[0]!.streams?.filter((stream) => stream.codec_type === 'audio' || isPicture(stream)) ?? [];
  readInParts(file, parts.map((part, i) => ({ ...part, seconds: Number(reports[i]!.format?.duration) })), heardOrSeen.map(({ id }) => id!));
}

/** What a media file holds, as ffprobe reports it. Fails with a sentence for the person when it can't be read. */
export async function probeMedia(file: string, tools = DEFAULT_TOOLS): Promise<MediaInfo> {
  const facts = await stat(file).catch(() => null);
  if (!facts) throw new MessageError(markMessage('File not found: {file}'), { file });
  // A file that can't be read, FFmpeg knows best to tell why.
  await joinRecordings(file, tools).catch(() => readAsWhole(file));
  await seePhoto(file);
  const { streams = [], format = {} } = await reportOf(file, inputArgs(file), tools);
  const picture = pictureIn(streams);
  const sound = soundsIn(streams);
  const durationSeconds = numberOf(format.duration) ?? numberOf(picture?.duration) ?? numberOf(sound[0]?.duration) ?? 0;
  const startTimecode = picture?.tags?.timecode ?? format.tags?.timecode ?? recordedAt(format.tags ?? {}, sound[0]?.sample_rate);
  return {
    path: file,
    fileName: path.basename(file),
    container: format.format_name ?? path.extname(file).slice(1),
    sizeBytes: facts.size,
    durationSeconds,
    ...picture && { video: videoInfo(picture, durationSeconds, format.start_time) },
    audio: sound.map((stream) => audioInfo(stream, durationSeconds)),
    ...startTimecode && { startTimecode },
    createdAt: format.tags?.creation_time ?? facts.birthtime.toISOString(),
  };
}
