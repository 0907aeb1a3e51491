import { spawn } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';

/** A display of its own that nobody sees, such as ":100". End its process after use. */
export async function openScreen(width: number, height: number): Promise<{ display: string; process: ChildProcess }> {
  // Without "-noreset" it begins anew when its last window has gone, and refuses a window that opens just then.
  const screen = spawn('Xvfb', ['-displayfd', '3', '-noreset', '-screen', '0', `${width}x${height}x24`, '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const [number] = await once(screen.stdio[3]!, 'data') as [Buffer];
  return { display: `:${number.toString().trim()}`, process: screen };
}
