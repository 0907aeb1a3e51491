import type { RollSettings } from '../../../src/core/model/graphics';
import { travelledShare } from '../../../src/core/model/keyframes';

/**
 * How far rolling credits have moved at a frame, in fractions of the frame. `before` is how much of them lies ahead of the
 * frame's edge, and `span` how much of them has to come in after what the frame holds: less than nothing where they end inside it.
 */
export function rollOffset(
  roll: RollSettings, frame: number, duration: number, span: number, before = 0,
): [x: number, y: number] {
  if (roll.mode === 'none') return [0, 0];
  const preroll = Math.max(0, roll.preroll);
  const moving = Math.max(1, duration - preroll - Math.max(0, roll.postroll));
  const time = Math.min(1, Math.max(0, (frame - preroll) / moving));
  const share = travelledShare(time, Math.max(0, roll.easeIn) / moving, Math.max(0, roll.easeOut) / moving);
  const start = roll.startOffscreen ? 1 + before : 0;
  const end = roll.endOffscreen ? -1 - span : -Math.max(0, span);
  const offset = start + share * (end - start);
  if (roll.mode === 'roll') return [0, offset];
  return [roll.mode === 'crawl-left' ? offset : 0 - offset, 0];
}
