import type { SequenceSettings } from '../../../../src/core/model/sequence';
import type { MonitorResolution } from '../../core/state/monitors';

/** Halving four times gives the coarsest resolution, 1/16. */
const HALVINGS = 4;
/** Between two halvings, sizes go by eighths: a panel that is pulled has the frame's files decoded anew at few of them. */
const STEPS = 8;

/** "1/4" is 0.25. */
const scaleOf = (resolution: MonitorResolution): number => 1 / Number(resolution.split('/')[1] ?? 1);

/** The width of the next step that fills what is shown. */
function stepFor(most: number, shownWidth: number): number {
  let width = most;
  for (let i = 0; i < HALVINGS && width / 2 >= shownWidth; i++) width /= 2;
  return width * Math.min(STEPS, Math.max(STEPS / 2, Math.ceil(STEPS * shownWidth / width))) / STEPS;
}

/**
 * The pixels to draw of a frame: as many as the resolution says, or fewer where those still fill what the monitor shows of
 * them. `shownWidth`: of the whole picture, in pixels of the screen. A picture that rests is drawn in just these, so that its
 * letters are sharp; one that `isMoving`, since the film plays or its panel is pulled, by steps.
 */
export function drawnSize(
  { frameWidth, frameHeight }: Pick<SequenceSettings, 'frameWidth' | 'frameHeight'>, resolution: MonitorResolution, shownWidth: number, isMoving = false,
): { width: number; height: number } {
  const most = frameWidth * scaleOf(resolution);
  const drawnWidth = isMoving ? stepFor(most, shownWidth) : Math.min(most, shownWidth);
  const side = (length: number) => Math.max(2, Math.round(length * drawnWidth / frameWidth));
  return { width: side(frameWidth), height: side(frameHeight) };
}
