import { useCallback } from 'react';
import type { TimeDisplayFormat } from '../../../../src/core/time/timecode';
import { formatFramesAs } from '../../../../src/core/time/timecode';
import { useApp, useSequence } from '../../core/store/useApp';

/** How frames of the sequence are counted: as its pictures are, or as its sound is where somebody prefers that. */
export function useTimeFormat(): TimeDisplayFormat | undefined {
  const settings = useSequence()?.settings;
  const isAudio = useApp(({ prefs }) => prefs.timeline.showAudioTimeUnits);
  return isAudio ? settings?.audioDisplayFormat : settings?.displayFormat;
}

export function useTimeWriter(): (frame: number) => string {
  const settings = useSequence()?.settings;
  const format = useTimeFormat();
  return useCallback((frame) => (
    settings && format ? formatFramesAs(frame, settings.timebase, format, settings.audioSampleRate) : ''
  ), [settings, format]);
}
