/** A gain, and how much louder the sound would have to be with it. Both in dB. */
interface Measured {
  gain: number;
  missing: number;
}

const MOST_ROUNDS = 8;
/** dB from the wanted level that nobody hears. */
const EXACT = 0.2;
/** Of a gain that is added, the least that is expected to come through. */
const LEAST_SHARE = 0.25;

/** Where nothing is missing, if the level rises evenly between two gains; every other time the middle, as it may jump at a gate. */
const between = (quiet: Measured, loud: Measured, round: number): number =>
  quiet.gain + (loud.gain - quiet.gain) * (round % 2 ? 0.5 : quiet.missing / (quiet.missing - loud.missing));

/**
 * The gain in dB that brings a sound to a level through the effects behind it. How much of it a compressor lets through differs from
 * level to level: `missingWith` measures what is missing with one, until that is little, and the best is taken. `missing` is known at 0 dB.
 */
export async function gainToReach(missingWith: (gain: number) => Promise<number>, missing: number): Promise<number> {
  let now: Measured = { gain: 0, missing };
  let [best, quiet, loud]: [Measured, Measured?, Measured?] = [now];
  /** Of the gain that was added last, how much came through. */
  let share = 1;
  for (let round = 1; round < MOST_ROUNDS && Math.abs(now.missing) >= EXACT; round++) {
    if (now.missing > 0) quiet = now;
    else loud = now;
    const gain = quiet && loud ? between(quiet, loud, round) : now.gain + now.missing / Math.max(share, LEAST_SHARE);
    const next = { gain, missing: await missingWith(gain) };
    share = (now.missing - next.missing) / (next.gain - now.gain);
    now = next;
    if (Math.abs(now.missing) < Math.abs(best.missing) - EXACT) best = now;
    // A limiter lets no more through.
    if (now.missing > 0 && !loud && share < 0.01) break;
  }
  return best.gain;
}
