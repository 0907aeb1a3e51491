import { useCallback } from 'react';
import { formatFramesAs } from '../../../../src/core/time/timecode';
import { useApp, useSequence } from '../../core/store/useApp';

/** Writes frames of the sequence as its pictures are counted, or as its sound is where somebody prefers that. */
export function useTimeWriter(): (frame: number) => string {
  const settings = useSequence()?.settings;
  const isAudio = useApp(({ prefs }) => prefs.timeline.showAudioTimeUnits);
  return useCallback((frame) => {
    if (!settings) return '';
    const { timebase, displayFormat, audioDisplayFormat, audioSampleRate } = settings;
    return formatFramesAs(frame, timebase, isAudio ? audioDisplayFormat : displayFormat, audioSampleRate);
  }, [settings, isAudio]);
}
