import type { Size } from '../placement';
import type { Picture } from './painter';
import type { RenderTarget, TargetPool } from './targets';

/** Frames for which the past of an effect that isn't drawn any more is kept. */
const PATIENCE = 10;

interface Past {
  /** Results by the clip's own time in frames: the last one and the two before it. */
  results: Map<number, Picture>;
  usedIn: number;
}

/** What effects with a memory (echoes, motion blur) drew in the two frames before. */
export class EffectHistory {
  private readonly pasts = new Map<string, Past>();
  private frame = 0;

  constructor(private readonly pool: TargetPool) {}

  /** Targets that must outlive the frame. */
  get targets(): ReadonlySet<RenderTarget> {
    const kept = new Set<RenderTarget>();
    for (const { results } of this.pasts.values()) {
      for (const { target } of results.values()) if (target) kept.add(target);
    }
    return kept;
  }

  /** An effect's results one and two frames earlier, as far as they were drawn at this size. */
  before(key: string, time: number, { width, height }: Size): [Picture | undefined, Picture | undefined] {
    const at = (earlier: number) => {
      const result = this.pasts.get(key)?.results.get(earlier);
      return result?.width === width && result.height === height ? result : undefined;
    };
    return [at(time - 1), at(time - 2)];
  }

  keep(key: string, time: number, result: Picture): void {
    const past = this.pasts.get(key) ?? { results: new Map<number, Picture>(), usedIn: 0 };
    past.usedIn = this.frame;
    for (const earlier of past.results.keys()) {
      if (earlier < time - 2 || earlier >= time) this.drop(past, earlier);
    }
    if (result.target) this.pool.share(result.target);
    past.results.set(time, result);
    this.pasts.set(key, past);
  }

  endFrame(): void {
    this.frame += 1;
    for (const [key, past] of this.pasts) {
      if (this.frame - past.usedIn <= PATIENCE) continue;
      for (const time of past.results.keys()) this.drop(past, time);
      this.pasts.delete(key);
    }
  }

  private drop(past: Past, time: number): void {
    const target = past.results.get(time)?.target;
    if (target) this.pool.give(target);
    past.results.delete(time);
  }
}
