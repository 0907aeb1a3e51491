/*
 * Answers the helper's media requests by name. Probing, thumbnails and questions about the engine
 * run their programs within the call, while conversions are handed to the job functions, which are
 * asked about them in later calls. Paths and numbers from a request pass through `pathIn` and
 * `numberIn` before FFmpeg gets them.
 */
import { MessageError } from '../app-core/i18n/messageError';
import { markMessage } from '../app-core/i18n/translator';
import { ffmpegVersion, hardwareSupport } from '../app-core/media/abilities';
import { inputArgs } from '../app-core/media/inputArgs';
import { probeMedia } from '../app-core/media/probe';
import { lastLine, run } from '../app-core/media/run';
import { DEFAULT_TOOLS } from '../app-core/media/tools';
import type { Params } from '../app-core/helper/messages';
import { numberIn, pathIn } from './checks';
import { cancelJob, closeJob, jobStatus, startJob } from './jobs';
import type { MadeFile } from './mediaJob';
import { makeMedia, readMediaJobSpec } from './mediaJob';
import type { Method } from './server';

/** The encoders that this program knows how to use, best first for each codec. */
const ENCODERS = [
  { codec: 'h264', name: 'libx264' }, { codec: 'vp9', name: 'libvpx-vp9' }, { codec: 'gif', name: 'gif' },
  { codec: 'aac', name: 'aac' }, { codec: 'opus', name: 'libopus' }, { codec: 'mp3', name: 'libmp3lame' },
] as const;
/**
 * A codec missing here is tried with a picture, so a new sound codec has to be added in both
 * lists.
 */
const SOUND: ReadonlySet<string> = new Set(['aac', 'opus', 'mp3']);

/** A build may list an encoder that does not run: each encodes a moment of nothing. */
async function works(codec: string, name: string): Promise<boolean> {
  // The results go to the null muxer, so trying an encoder writes no file.
  const [source, option] = SOUND.has(codec) ? ['anullsrc=d=0.1', '-c:a'] : ['color=s=256x256:d=0.1', '-c:v'];
  return (await run(DEFAULT_TOOLS.ffmpeg, ['-v', 'error', '-f', 'lavfi', '-i', source!, option!, name, '-f', 'null', '-'])).code === 0;
}

/**
 * The encoders are tried side by side, yet `Promise.all` keeps the order of the list, so the best
 * still comes first. Each call tries them anew.
 */
async function capabilities() {
  return { encoders: await Promise.all(ENCODERS.map(async ({ codec, name }) => ({ codec, name, ok: await works(codec, name) }))) };
}

/** A small JPEG of the picture at a time, as a data URL. */
async function thumbnail(params: Params): Promise<{ image: string }> {
  const file = pathIn(params.path, 'path');
  const seconds = numberIn(params.seconds, 0, 1e7, 0);
  const height = Math.round(numberIn(params.height, 16, 2160, 108));
  // With `-ss` before the input, FFmpeg jumps to the time instead of decoding all that precedes
  // it.
  const { code, stdout, stderr } = await run(DEFAULT_TOOLS.ffmpeg, [
    '-v', 'error', '-nostdin', '-ss', String(seconds), ...inputArgs(file), '-frames:v', '1', '-vf', `scale=-1:${height}`,
    '-f', 'image2pipe', '-c:v', 'mjpeg', '-',
  ]);
  // Past the end of a film FFmpeg may succeed and write nothing, so empty output counts as a
  // failure too.
  if (code !== 0 || stdout.length === 0) throw lastLine(stderr) ? new Error(lastLine(stderr)) : new MessageError(markMessage('There is no picture at that time'));
  return { image: `data:image/jpeg;base64,${stdout.toString('base64')}` };
}

export const MEDIA_METHODS: Readonly<Record<string, Method>> = {
  'media.probe': (params) => probeMedia(pathIn(params.path, 'path')),
  'media.thumbnail': thumbnail,
  'media.engine': async () => ({ version: await ffmpegVersion(), ...DEFAULT_TOOLS, hardware: await hardwareSupport() }),
  'media.capabilities': capabilities,
  'media.job.start': (params) => {
    // Read before the job starts, so a bad spec fails this call and leaves no job behind.
    const spec = readMediaJobSpec(params);
    return startJob((control) => makeMedia(spec, control));
  },
  'media.job.status': (params) => {
    // The made file's fields are laid beside the status. Until there is a result, spreading
    // undefined adds nothing.
    const { result, ...status } = jobStatus(params);
    return { ...status, ...result as MadeFile | undefined };
  },
  'media.job.cancel': cancelJob,
  'media.job.close': closeJob,
};
