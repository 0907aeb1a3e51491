import { mkdir } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { availableEncoders, ffmpegLicense, ffmpegVersion, hardwareSupport } from '../../../packages/app-core/media/abilities';
import type { HostInfo } from '../../core/host/hostInfo';
import type { MainContext } from '../context';
import type { HostService } from './hostRequests';

export const scratchIn = (userData: string): string => path.join(userData, 'Scratch');

/** Where the advanced editor's temporary files lie. Made whenever it is asked for. */
export async function scratchFolder({ folders }: Pick<MainContext, 'folders'>): Promise<string> {
  const folder = scratchIn(folders.userData);
  await mkdir(folder, { recursive: true });
  return folder;
}

async function ffmpegFacts(): Promise<HostInfo['ffmpeg']> {
  try {
    const [version, license, encoders, hardware] = await Promise.all([ffmpegVersion(), ffmpegLicense(), availableEncoders(), hardwareSupport()]);
    return { version, license, encoders, hardware };
  } catch {
    // Without FFmpeg the editor still opens: whatever needs it says so.
    return { version: '', license: '', encoders: [], hardware: { decoders: [], encoders: [] } };
  }
}

export function infoServices(context: MainContext): Record<string, HostService> {
  const { name, version, folders } = context;
  // It takes a second, and stays the same.
  let ffmpeg: ReturnType<typeof ffmpegFacts> | undefined;
  return {
    info: async (): Promise<HostInfo> => ({
      name,
      version,
      platform: process.platform,
      arch: process.arch,
      // The shell is the program's own, without a version apart.
      shell: version,
      engine: await context.browserVersion(),
      runtime: process.versions.node,
      memoryBytes: os.totalmem(),
      paths: {
        userData: folders.userData,
        documents: folders.documents,
        temp: folders.temporary,
        scratch: await scratchFolder(context),
        cache: path.join(folders.userData, 'MediaCache'),
      },
      ffmpeg: await (ffmpeg ??= ffmpegFacts()),
      gpu: {},
      launch: { mode: 'standalone' },
    }),
  };
}
