import { useEffect, useState } from 'react';
import type { CSSProperties } from 'react';
import { classes, useStore } from '../../../ui';
import { getState, subscribe } from '../../core/store/store';
import type { EngineReading } from '../../media/playback/audioEngine';
import { audioEngine } from '../../media/playback/audioEngine';
import type { HeldLevels } from './heldLevels';
import { HOLD_MS, holdLevels, NO_LEVELS } from './heldLevels';
import './meters.css';

const ENGINE = { get: () => audioEngine.meters, subscribe: (listener: () => void) => audioEngine.onMeters(listener) };

/** A part of what the engine's meters show now. */
export const useMeters = <Value,>(select: (reading: EngineReading) => Value): Value => useStore(ENGINE, select);

/** dBFS from which on a level is close to the limit, and at which it is there. */
const [HIGH, LIMIT] = [-6, -0.1];

/** The share of a meter that a level fills. `range`: dB below full scale at its foot. */
export const meterFill = (level: number, range: number): number => Math.max(0, Math.min(1, (level + range) / range));

export interface PeakMeterBarsProps {
  /** dBFS by channel. */
  peaks: readonly number[];
  /** dB. */
  range: number;
  held?: HeldLevels;
  showValleys?: boolean;
}

/** Where a mark stands; far below the bar for none. */
const markAt = (mark: HeldLevels['peaks'][number] | undefined, range: number): number => (mark && meterFill(mark.level, range)) || -1;

/** A bar for each channel, as high as their place. Only their paint changes with the level, no element. */
export function PeakMeterBars({ peaks, range, held = NO_LEVELS, showValleys }: PeakMeterBarsProps) {
  return (
    <div className="meter-bars" aria-hidden>
      {peaks.map((peak, channel) => {
        const levels = {
          '--fill': meterFill(peak, range), '--peak': markAt(held.peaks[channel], range), '--valley': markAt(showValleys ? held.valleys[channel] : undefined, range),
        };
        return <i key={channel} className={classes(peak > LIMIT ? 'is-over' : peak > HIGH && 'is-high')} style={levels as CSSProperties} />;
      })}
    </div>
  );
}

const SILENCE = [-Infinity, -Infinity];

/** Of a track, or of the whole mix. */
const peaksIn = ({ peaks, tracks }: EngineReading, trackId: string | undefined): readonly number[] =>
  (trackId === undefined ? peaks : tracks[trackId] ?? SILENCE);

export interface LiveMeterProps extends Pick<PeakMeterBarsProps, 'range' | 'showValleys'> {
  /** The one that is measured. Absent: the whole mix. */
  trackId?: string;
  /** Marks stay until the film plays anew. */
  isStatic?: boolean;
}

/** The level of what sounds now, with its loudest moment marked. */
export function LiveMeter({ range, showValleys, isStatic = false, trackId }: LiveMeterProps) {
  const [{ peaks, held }, set] = useState({ peaks: peaksIn(audioEngine.meters, trackId), held: NO_LEVELS });
  useEffect(() => {
    let resting: ReturnType<typeof setTimeout>;
    const letGo = () => set((now) => ({ ...now, held: NO_LEVELS }));
    const endReadings = audioEngine.onMeters((reading) => {
      const levels = peaksIn(reading, trackId);
      set((now) => ({ peaks: levels, held: holdLevels(now.held, levels, performance.now(), isStatic) }));
      clearTimeout(resting);
      // Readings end with the sound.
      if (!isStatic) resting = setTimeout(letGo, HOLD_MS);
    });
    let played = getState().playback.playing;
    const endPlaying = subscribe(() => {
      const { playing } = getState().playback;
      if (playing && !played) letGo();
      played = playing;
    });
    return () => {
      clearTimeout(resting);
      endReadings();
      endPlaying();
    };
  }, [isStatic, trackId]);
  return <PeakMeterBars peaks={peaks} range={range} held={held} showValleys={showValleys} />;
}
