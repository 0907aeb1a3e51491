import { existsSync } from 'node:fs';
import path from 'node:path';

/** Paths of the two programs, or bare names to look up on PATH. */
export interface MediaTools {
  ffmpeg: string;
  ffprobe: string;
}

/** The programs this process uses. There is one record, so that a change reaches everyone. */
export const DEFAULT_TOOLS: MediaTools = { ffmpeg: 'ffmpeg', ffprobe: 'ffprobe' };

function setMediaTools(tools: MediaTools): void {
  Object.assign(DEFAULT_TOOLS, tools);
}

/** Finds the programs of an FFmpeg folder: in its `bin`, else beside the folder. */
export function toolsIn(folder: string, platform: NodeJS.Platform = process.platform): MediaTools {
  const ending = platform === 'win32' ? '.exe' : '';
  const inBin = (name: string) => path.join(folder, 'bin', name + ending);
  const above = path.dirname(folder);
  const ffmpegInBin = existsSync(inBin('ffmpeg'));
  return {
    ffmpeg: ffmpegInBin ? inBin('ffmpeg') : path.join(above, `ffmpeg${ending}`),
    ffprobe: existsSync(inBin('ffprobe')) ? inBin('ffprobe') : path.join(ffmpegInBin ? folder : above, `ffprobe${ending}`),
  };
}

/** Where the programs find their shared libraries before they look among the system's. */
let libraries: string | undefined;

/** Uses the programs and shared libraries of an FFmpeg folder from now on. */
export function useMediaToolsIn(folder: string): void {
  if (process.platform !== 'win32') libraries = path.join(folder, 'lib');
  setMediaTools(toolsIn(folder));
}

/** What a program finds in its environment. No other than FFmpeg's may load FFmpeg's libraries. */
export function environmentOf(command: string): NodeJS.ProcessEnv {
  if (!libraries || (command !== DEFAULT_TOOLS.ffmpeg && command !== DEFAULT_TOOLS.ffprobe)) return process.env;
  return { ...process.env, LD_LIBRARY_PATH: [libraries, process.env.LD_LIBRARY_PATH].filter(Boolean).join(':') };
}
