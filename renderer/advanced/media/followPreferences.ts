import type { Preferences } from '../../../src/core/project/preferences';
import { useHardwareDecoding } from '../../media/reading/videoSamples';
import { keepSoundLevelsIn } from '../../media/strips/soundLevels';
import { getState, subscribe } from '../core/store/store';
import { projectFrames, projectMixer } from './files';
import { levelStore } from './levelStore';
import { audioEngine } from './playback/audioEngine';

const GB = 2 ** 30;
const MB = 2 ** 20;

const within = (least: number, most: number, bytes: number) => Math.round(Math.min(most, Math.max(least, bytes)));

/**
 * Bytes for decoded pictures, and for the sound of clips in each worker that mixes: a fiftieth and a hundredth of what other
 * programs leave, or a quarter of that where memory is dear.
 */
export function cacheLimits(installed: number, { ramReservedForOtherApplicationsGb, optimizeRenderingFor }: Preferences['memory']) {
  const free = Math.max(0, installed - ramReservedForOtherApplicationsGb * GB) / (optimizeRenderingFor === 'memory' ? 4 : 1);
  return { pictures: within(64 * MB, GB, free / 50), sounds: within(24 * MB, GB / 4, free / 100) };
}

/** Lets what decodes and plays follow the preferences, from the moment at which they are saved. */
export function followPreferences(): void {
  keepSoundLevelsIn(levelStore);
  let followed: Preferences | undefined;
  subscribe(() => {
    const { info, prefs } = getState();
    if (!info || prefs === followed) return;
    followed = prefs;
    const { pictures, sounds } = cacheLimits(info.memoryBytes, prefs.memory);
    projectFrames.byteLimit = pictures;
    projectMixer.clipBytes = sounds;
    useHardwareDecoding(prefs.graphics.enableHardwareDecoding);
    audioEngine.speakers.bufferSize = prefs.audioHardware.bufferSizeSamples;
  });
}
