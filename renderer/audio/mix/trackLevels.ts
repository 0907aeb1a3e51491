/** How loud the tracks of a sequence are in frames that were mixed together. */
export interface MixedLevels {
  sequenceId: string;
  startFrame: number;
  /** Exclusive. */
  endFrame: number;
  /** By track, for each frame the peaks of the left and the right. Silent tracks have none. */
  tracks: ReadonlyMap<string, Float32Array>;
}

/** Mixes whose levels are known: more than are heard in the seconds that players mix ahead. */
const KEPT = 200;

/** Remembers how loud tracks are where they were asked for last. */
export class TrackLevels {
  private readonly mixes: MixedLevels[] = [];

  note(levels: MixedLevels): void {
    this.mixes.push(levels);
    if (this.mixes.length > KEPT) this.mixes.shift();
  }

  /** The peaks of the left and the right of each track that sounds in a frame. */
  at(sequenceId: string, frame: number): Map<string, [left: number, right: number]> {
    const mix = this.mixes.findLast((levels) => levels.sequenceId === sequenceId && frame >= levels.startFrame && frame < levels.endFrame);
    return new Map([...mix?.tracks ?? []].map(([id, peaks]) => {
      const at = 2 * (frame - mix!.startFrame);
      return [id, [peaks[at] ?? 0, peaks[at + 1] ?? 0]];
    }));
  }
}
