/** A stretch of sound, in seconds. */
export interface Stretch {
  from: number;
  to: number;
}

/** The recogniser hears best in pieces of this length, cut where nobody speaks. */
const SHORTEST = 6;
const LONGEST = 20;
/** A pause this long ends a thought. */
const LONG_PAUSE = 0.6;
/** Silence kept at both ends of a piece, half of the shortest pause that is found. */
const MARGIN = 0.12;

/** Reads the pauses in what FFmpeg's `silencedetect` said. The last one may last to the end. */
export function pausesIn(said: string, length: number): Stretch[] {
  const pauses: Stretch[] = [];
  for (const [, edge, time] of said.matchAll(/silence_(start|end): (-?[\d.]+)/g)) {
    const seconds = Math.max(0, Number(time));
    if (edge === 'start') pauses.push({ from: seconds, to: length });
    else if (pauses.length > 0) pauses.at(-1)!.to = seconds;
  }
  return pauses;
}

/** Cuts a sound at its pauses and leaves out the silence between the pieces. */
export function piecesBetween(pauses: readonly Stretch[], length: number): Stretch[] {
  const edges = [{ from: 0, to: 0 }, ...pauses, { from: length, to: length }];
  const pieces: Stretch[] = [];
  for (let i = 1; i < edges.length; i++) {
    const spoken = { from: edges[i - 1]!.to, to: edges[i]!.from };
    if (spoken.to <= spoken.from) continue;
    const last = pieces.at(-1);
    const joins = last && spoken.to - last.from <= LONGEST
      && (last.to - last.from < SHORTEST || spoken.from - last.to < LONG_PAUSE);
    if (joins) last.to = spoken.to;
    else pieces.push(spoken);
  }
  return pieces
    .map(({ from, to }) => ({ from: Math.max(0, from - MARGIN), to: Math.min(length, to + MARGIN) }))
    .flatMap(({ from, to }) => {
      const parts = Math.ceil((to - from) / LONGEST);
      return Array.from({ length: parts }, (_, part) => ({
        from: from + (to - from) * part / parts, to: from + (to - from) * (part + 1) / parts,
      }));
    });
}
