import type { SequenceSettings } from '../../../../src/core/model/sequence';
import type { MonitorResolution } from '../../core/state/monitors';

/** Halving four times gives the coarsest resolution, 1/16. */
const HALVINGS = 4;
/** Between two halvings, sizes go by eighths: a panel that is pulled has the frame's files decoded anew at few of them. */
const STEPS = 8;

/** "1/4" is 0.25. */
const scaleOf = (resolution: MonitorResolution): number => 1 / Number(resolution.split('/')[1] ?? 1);

/**
 * The pixels to draw of a frame: as many as the resolution says, or fewer where those still fill what the monitor shows of
 * them. `shownWidth`: of the whole picture, in pixels of the screen.
 */
export function drawnSize(
  { frameWidth, frameHeight }: Pick<SequenceSettings, 'frameWidth' | 'frameHeight'>, resolution: MonitorResolution, shownWidth: number,
): { width: number; height: number } {
  let scale = scaleOf(resolution);
  for (let i = 0; i < HALVINGS && frameWidth * scale / 2 >= shownWidth; i++) scale /= 2;
  scale *= Math.min(STEPS, Math.max(STEPS / 2, Math.ceil(STEPS * shownWidth / (frameWidth * scale)))) / STEPS;
  const side = (length: number) => Math.max(2, Math.round(length * scale));
  return { width: side(frameWidth), height: side(frameHeight) };
}
