/** What the advanced editor knows of the program and the computer under it. */
export interface HostInfo {
  name: string;
  version: string;
  /** As Node names them, such as "linux" and "x64". */
  platform: string;
  arch: string;
  /** Versions of the desktop shell, the browser engine that draws the window, and the script runtime; may be empty. */
  shell: string;
  engine: string;
  runtime: string;
  /** Installed memory. */
  memoryBytes: number;
  paths: { userData: string; documents: string; temp: string; scratch: string; cache: string };
  /** `license`: "GPL" or "LGPL"; empty when the build names neither. */
  ffmpeg: { version: string; license: string; encoders: string[]; hardware: { decoders: string[]; encoders: string[] } };
  gpu: Record<string, never>;
  launch: { mode: 'standalone' };
}
