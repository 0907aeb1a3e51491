import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { firstInstalled, run } from './programs';

/** The desktop's clipboard, which works without a focused window. */

const onWayland = () => Boolean(process.env.WAYLAND_DISPLAY) && !process.env.DISPLAY;

function reader(type: string): [program: string, args: string[]] {
  return onWayland()
    ? [firstInstalled(['wl-paste'], ['wl-clipboard']), ['--no-newline', '--type', type]]
    : [firstInstalled(['xclip']), ['-selection', 'clipboard', '-out', '-target', type]];
}

/** Paths in a list of file addresses, one a line. Lines that are none are skipped. */
function pathsOfUriList(list: string): string[] {
  return list.split(/\r?\n/).flatMap((line) => {
    try {
      return line.startsWith('file://') ? [fileURLToPath(line)] : [];
    } catch {
      return [];
    }
  });
}

export async function readFiles(): Promise<string[]> {
  const [program, args] = reader('text/uri-list');
  const { code, output } = await run(program, args);
  return code === 0 ? pathsOfUriList(output) : [];
}

/** Puts a text on the clipboard. The program that holds it stays in the background until something else is copied. */
export function writeText(text: string): Promise<void> {
  const [program, args] = onWayland()
    ? [firstInstalled(['wl-copy'], ['wl-clipboard']), [] as string[]] as const
    : [firstInstalled(['xclip']), ['-selection', 'clipboard', '-in']] as const;
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'] });
    child.stdin.on('error', () => undefined).end(text);
    child.on('error', reject).on('exit', (code) => {
      if (code === 0) resolve();
      else reject(new Error(`${program} could not write to the clipboard.`));
    });
  });
}
