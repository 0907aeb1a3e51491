import type { LevelStore } from '../../media/strips/soundLevels';
import { LEVELS_PER_SECOND } from '../../media/strips/soundLevels';
import { host } from '../core/host/hostAdapter';

/** The file for the levels of a sound: those of the loudest channel, as the name says. */
async function fileFor(path: string, channels: readonly number[] = []): Promise<string> {
  // The first clips are drawn before the store knows the preferences.
  const { mediaCache: { cacheLocation } } = await host.prefs.load();
  return `${cacheLocation}/Peaks/${['loudest', ...channels, await host.media.stamp(path), LEVELS_PER_SECOND].join('-')}.peaks`;
}

/** The media cache, where the preferences want it. */
export const levelStore: LevelStore = {
  async find(path, channels) {
    const file = await fileFor(path, channels);
    // The bytes may begin anywhere in what arrived.
    return await host.media.exists(file) ? new Float32Array((await host.media.readFile(file)).slice().buffer) : undefined;
  },
  async keep(path, channels, levels) {
    await host.media.writeFile(await fileFor(path, channels), new Uint8Array(levels.buffer, levels.byteOffset, levels.byteLength));
  },
};
