import type { Params } from '../../app-core/helper/messages';
import { isRecord } from '../../app-core/helper/messages';
import { numberIn, pathIn } from '../checks';

export interface RecordingSpec {
  /** Pixels of the desktop. */
  left: number;
  top: number;
  width: number;
  height: number;
  fps: number;
  cursor: boolean;
  systemAudio: boolean;
  microphone: string | null;
  output: string;
  encoder: 'libx264' | 'libvpx-vp9';
  /** The encoder's constant quality; less is better. */
  quality: number;
}

export function readRecordingSpec({ spec }: Params): RecordingSpec {
  if (!isRecord(spec) || !isRecord(spec.source)) throw new Error('no recording');
  const { source, encoder, microphone } = spec;
  if (encoder !== 'libx264' && encoder !== 'libvpx-vp9') throw new Error(`no such video encoder: ${String(encoder)}`);
  const pixels = (value: unknown, least: number) => Math.round(numberIn(value, least, 100_000, least));
  return {
    left: pixels(source.left, 0), top: pixels(source.top, 0),
    // Colours are stored for two pixels at a time.
    width: pixels(source.width, 2) & ~1, height: pixels(source.height, 2) & ~1,
    fps: numberIn(spec.fps, 1, 120, 30),
    cursor: spec.cursor !== false,
    systemAudio: spec.systemAudio === true,
    microphone: typeof microphone === 'string' && microphone ? microphone : null,
    output: pathIn(spec.output, 'output'),
    encoder,
    quality: numberIn(spec.quality, 0, 63, 23),
  };
}

/** FFmpeg's arguments for one uninterrupted stretch of the screen, with sound from some sources. */
export function captureArgs(spec: RecordingSpec, display: string, sounds: readonly string[], file: string): string[] {
  const { left, top, width, height, fps, cursor, encoder, quality } = spec;
  // What comes is known: pictures and sound are taken from the first moment, without a look ahead.
  const live = (waiting: number) => ['-thread_queue_size', String(waiting), '-probesize', '32', '-analyzeduration', '0'];
  // Sound starts when its device answers: it keeps its place beside the picture.
  const inputs = sounds.flatMap((sound) => [...live(1024), '-isync', '0', '-f', 'pulse', '-i', sound]);
  // Gaps between pieces of sound, and before the first, are filled with silence. A resampler that begins later would do that anew.
  const steady = sounds.map((_, index) => `[${index + 1}:a]aresample=async=1000:first_pts=0:flags=res[s${index}]`);
  const mixed = `${sounds.map((_, index) => `[s${index}]`).join('')}amix=inputs=${sounds.length}:normalize=0[sound]`;
  // In one graph, both are read alike: sound that waits for the pictures inside the encoder would be missing at the end.
  const streams = sounds.length > 0
    ? ['-filter_complex', ['[0:v]null[picture]', ...steady, mixed].join(';'), '-map', '[picture]', '-map', '[sound]']
    : ['-map', '0:v'];
  const h264 = encoder === 'libx264';
  return [
    '-v', 'error', '-y', '-progress', 'pipe:1', '-stats_period', '0.1',
    // Pictures that still wait for a slow encoder at the end are lost, and each takes megabytes. Those left out look like the ones before.
    ...live(8), '-f', 'x11grab', '-framerate', String(fps), '-video_size', `${width}x${height}`, '-draw_mouse', cursor ? '1' : '0',
    '-i', `${display}+${left},${top}`, ...inputs,
    ...streams, '-pix_fmt', 'yuv420p', '-g', String(Math.round(2 * fps)), '-c:v', encoder, '-crf', String(quality),
    ...h264 ? ['-preset', 'veryfast'] : ['-b:v', '0', '-deadline', 'realtime', '-cpu-used', '8', '-row-mt', '1'],
    ...sounds.length > 0 ? ['-c:a', h264 ? 'aac' : 'libopus', '-b:a', '160k'] : [],
    // Written in fragments and at once, a film that was cut off by a crash still plays. A head written before the first
    // pictures couldn't say when they begin: each stretch would show them later beside its sound.
    ...h264 ? ['-movflags', '+frag_keyframe+delay_moov+default_base_moof'] : [], '-flush_packets', '1',
    file,
  ];
}
