import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { clipSide } from '../frameGraph/buildFrameGraph';
import { fullFrame } from '../frameGraph/frameShape';
import { sourcePlacement } from '../frameGraph/layout';
import { coversFrame } from '../frameGraph/placement';
import { clipEnd } from '../timeline/lookup';
import { ownMotion } from './effects';
import { getFrame, setFrame } from './frame';
import { seqOf } from './lanes';
import { isFollowingAction } from './pan';
import { keepMiddle } from './zoom';

/** Mirrors a picture where it stands. One that covers the frame, as a detail does, goes on to show the same part. */
export function flipPicture(project: Project, clip: Clip, flip: 'flipH' | 'flipV'): void {
  const sequence = seqOf(project);
  const covers = (frame: number) => {
    const side = clipSide(project, sequence, clip, frame);
    return side !== undefined && coversFrame(sourcePlacement(side, fullFrame(sequence.settings)));
  };
  const isDetail = covers(clip.start) || covers(clipEnd(clip) - 1);
  setFrame(clip, { [flip]: !getFrame(clip)[flip] });
  const motion = ownMotion(clip);
  if (motion && isDetail && !isFollowingAction(clip)) keepMiddle(motion, flip === 'flipH' ? [-1, 1] : [1, -1]);
}
