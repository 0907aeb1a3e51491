import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

/** Planar samples in the order in which files store them. */
function interleave(channels: readonly Float32Array[]): Buffer {
  const frames = new Float32Array((channels[0]?.length ?? 0) * channels.length);
  channels.forEach((samples, channel) => {
    for (const [i, sample] of samples.entries()) frames[i * channels.length + channel] = sample;
  });
  return Buffer.from(frames.buffer);
}

/**
 * Runs an FFmpeg filter graph over sounds of 48 kHz, given as [0], [1] and so on, and returns what it wrote to its log
 * and, with `read`, the first channel of its output.
 */
export function runFilter(
  graph: string,
  inputs: readonly (readonly Float32Array[])[],
  { read = true } = {},
): { samples: Float32Array; log: string } {
  const folder = mkdtempSync(path.join(tmpdir(), 'sound-'));
  try {
    const files = inputs.flatMap((channels, i) => {
      const file = path.join(folder, `${i}.raw`);
      writeFileSync(file, interleave(channels));
      return ['-f', 'f32le', '-ar', '48000', '-ac', String(channels.length), '-i', file];
    });
    const output = read ? ['-ac', '1', '-f', 'f32le', '-'] : ['-f', 'null', '-'];
    const run = spawnSync('ffmpeg', ['-hide_banner', '-nostats', ...files, '-filter_complex', graph, ...output], {
      maxBuffer: 2 ** 28,
    });
    const log = run.stderr.toString();
    if (run.status !== 0) throw new Error(`FFmpeg failed: ${log}`);
    return { samples: new Float32Array(new Uint8Array(run.stdout).buffer), log };
  } finally {
    rmSync(folder, { recursive: true });
  }
}
