import type { Project, ProjectItem } from '../../../src/core/model/project';
import { usualRate } from '../../../src/core/time/presets';
import { rational } from '../../../src/core/time/rational';
import { isStill } from '../media/media';
import { filmLength, seqOf } from './lanes';
import { FPS } from './project';

/**
 * Lets an empty film run at the rate of the first video among the items that come into it. A quick one is halved until it is a film's:
 * at another rate some pictures would stand longer than others, which jerks.
 */
export function takeRate(project: Project, coming: readonly ProjectItem[]): void {
  const sequence = seqOf(project);
  const video = coming.find((item) => !isStill(item) && item.media?.video)?.media?.video;
  if (!video || filmLength(sequence) > 0) return;
  let rate = video.frameRate;
  while (rate.num / rate.den > FPS) rate = rational(rate.num, 2 * rate.den);
  sequence.settings.timebase = usualRate(rate) ?? rational(FPS);
}
