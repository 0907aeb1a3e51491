import type { RollSettings } from '../../../src/core/model/graphics';

const clamp01 = (value: number) => Math.min(1, Math.max(0, value));

/**
 * How far rolling credits have moved at a frame, in fractions of the frame. `span` is the length of what rolls, and
 * `before` how much of it lies ahead of the frame's edge: it too starts outside.
 */
export function rollOffset(
  roll: RollSettings, frame: number, duration: number, span: number, before = 0,
): [x: number, y: number] {
  if (roll.mode === 'none') return [0, 0];
  const preroll = Math.max(0, roll.preroll);
  const moving = Math.max(1, duration - preroll - Math.max(0, roll.postroll));
  const share = shareOfTheWay(clamp01((frame - preroll) / moving),
    Math.max(0, roll.easeIn) / moving, Math.max(0, roll.easeOut) / moving);
  const start = roll.startOffscreen ? 1 + before : 0;
  const way = span + start + (roll.endOffscreen ? 1 : 0);
  const offset = start - share * way;
  if (roll.mode === 'roll') return [0, offset];
  return [roll.mode === 'crawl-left' ? offset : 0 - offset, 0];
}

/** The way covered after a share of the time, when the first and the last shares speed up and slow down evenly. */
function shareOfTheWay(time: number, easeIn: number, easeOut: number): number {
  const excess = Math.max(1, easeIn + easeOut);
  const a = easeIn / excess;
  const b = easeOut / excess;
  const speed = 1 / (1 - a / 2 - b / 2);
  if (time < a) return (speed * time ** 2) / (2 * a);
  if (time > 1 - b) return 1 - (speed * (1 - time) ** 2) / (2 * b);
  return speed * (time - a / 2);
}
