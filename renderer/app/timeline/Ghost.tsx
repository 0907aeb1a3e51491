import type { Project } from '../../../src/core/model/project';
import { roleOnTrack } from '../../model/simple/clips';
import { classes } from '../../ui';
import type { DragView } from './dragView';
import type { View } from './useView';
import { ClipFace, clipClass } from './TimelineClip';
import { LANE_HEAD_WIDTH } from './zoom';

interface GhostProps {
  ghost: NonNullable<DragView['ghost']>;
  project: Project;
  /** Pixels a second, and frames. */
  zoom: number;
  fps: number;
  view: View;
}

/** The clip in the hand. */
export function Ghost({ ghost: { clip, lane, x, y }, project, zoom, fps, view }: GhostProps) {
  const role = roleOnTrack(project, lane.track, clip);
  const width = clip.duration * zoom / fps;
  return (
    <div
      className={classes(clipClass(clip, role, false), 'is-ghost')} aria-hidden
      style={{ width, height: lane.height, transform: `translate(${LANE_HEAD_WIDTH + x}px, ${y}px)` }}
    >
      <ClipFace
        clip={clip} role={role} item={project.items[clip.itemId ?? '']} missing={false} width={width} zoom={zoom} fps={fps}
        from={Math.max(0, view.from - x)} to={Math.min(width, view.to - x)}
      />
    </div>
  );
}
