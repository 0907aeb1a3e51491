import { t } from '../../../../packages/app-core/i18n/translator';
import { CUT_OFF, failure } from '../../../../packages/app-core/media/programs';

/** The share that is encoded, from a line in which FFmpeg counts its frames; nothing from any other. */
export function parseFfmpegProgress(line: string, totalFrames: number): number | undefined {
  const [, frames] = /frame= *(\d+)/.exec(line) ?? [];
  return frames === undefined || totalFrames === 0 ? undefined : Math.min(1, Number(frames) / totalFrames);
}

/** The share of a sound that is encoded, from a line in which FFmpeg counts its time; nothing from any other. */
export function parseSoundProgress(line: string, totalSeconds: number): number | undefined {
  const [, hours, minutes, seconds] = /^size=.* time=(\d+):(\d+):([\d.]+)/.exec(line) ?? [];
  return hours === undefined ? undefined : Math.min(1, (Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) / totalSeconds);
}

const LINES_TOLD = 8;
/** What it says of every film: that pictures come slower than they could be taken, and how it understood the sound. */
const USUAL = /Thread message queue blocking|Guessed Channel Layout/;

/** Why an export failed, from its exit code and the last that FFmpeg said; nothing when it didn't. */
export function failureOf(code: number, said: readonly string[]): Error | undefined {
  if (code === 0 && !said.some((line) => CUT_OFF.test(line))) return undefined;
  const lines = said.filter((line) => !USUAL.test(line)).slice(-LINES_TOLD).join(' ');
  if (!lines) return new Error(t('{program} ended unexpectedly', { program: 'FFmpeg' }));
  return failure(t('ffmpeg exited with code {code}: {lines}', { code, lines }), said.join('\n'));
}
