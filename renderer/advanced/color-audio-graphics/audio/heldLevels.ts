/** Milliseconds for which a meter marks the loudest and the quietest moment. */
export const HOLD_MS = 3000;

/** A level that a meter marks, and when it was reached. */
interface Mark {
  level: number;
  at: number;
}

/** What a meter marks beside the level of now, by channel. */
export interface HeldLevels {
  peaks: readonly Mark[];
  /** The lowest levels. The quietest sample would say nothing: every wave passes zero. */
  valleys: readonly Mark[];
}

export const NO_LEVELS: HeldLevels = { peaks: [], valleys: [] };

/** The marks after another reading, in dBFS by channel. `isStatic`: they stay until they are passed. */
export function holdLevels(held: HeldLevels, levels: readonly number[], at: number, isStatic = false): HeldLevels {
  const marks = (before: readonly Mark[], isPassed: (level: number, mark: number) => boolean) => levels.map((level, channel) => {
    const mark = before[channel];
    const stays = mark && !isPassed(level, mark.level) && (isStatic || at - mark.at < HOLD_MS);
    return stays ? mark : { level, at };
  });
  return {
    peaks: marks(held.peaks, (level, mark) => level >= mark),
    valleys: marks(held.valleys, (level, mark) => level <= mark),
  };
}
