import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { SequenceSettings } from '../../../src/core/model/sequence';
import { defaultSequenceSettings } from '../../../src/core/model/sequence';
import { audioSampleRate as isSampleRate, frameSide as isSide, timebase as isTimebase } from '../../../src/core/project/damage';
import { exactRate } from '../../../src/core/time/presets';
import type { Rational } from '../../../src/core/time/rational';
import { rational } from '../../../src/core/time/rational';

/**
 * For a sequence that is made from a clip. A size that isn't known, and a rate at which no film can be cut, as of a time lapse, give
 * way to usual ones.
 */
export function sequenceSettingsFor(
  width: number, height: number, rate: Rational, pixelAspect = rational(1), audioSampleRate = 48_000,
): SequenceSettings {
  return defaultSequenceSettings({
    ...isSide(width) === null && isSide(height) === null && { frameWidth: width, frameHeight: height },
    ...isTimebase(rate) === null && { timebase: exactRate(rational(rate.num, rate.den)) },
    pixelAspect,
    ...isSampleRate(audioSampleRate) === null && { audioSampleRate },
    displayFormat: Math.abs(rate.num / rate.den - 29.97) < 0.01 ? 'timecode-drop' : 'timecode-nondrop',
  });
}

/** The settings that fit what an item shows; nothing for what has no picture of its own. */
export function settingsLike({ sequences }: Pick<Project, 'sequences'>, { media, interpret, sequenceId }: ProjectItem): SequenceSettings | undefined {
  const nested = sequences[sequenceId ?? ''];
  if (nested) return defaultSequenceSettings(nested.settings);
  const { video, audio = [] } = media ?? {};
  if (!video) return undefined;
  const isTurned = Math.abs(video.rotation ?? 0) % 180 === 90;
  const [width, height] = isTurned ? [video.height, video.width] : [video.width, video.height];
  const { frameRate = video.frameRate, pixelAspect = video.pixelAspect } = interpret ?? {};
  return sequenceSettingsFor(width, height, frameRate, pixelAspect, audio[0]?.sampleRate);
}
