import type { ToolId } from '../../core/state/timeline';
import type { Thing } from './things';

/** Of tools that move the view, whatever lies under them. */
const OF_VIEW: Partial<Record<ToolId, string>> = { hand: 'grab', zoom: 'zoom-in' };

/** What the pointer looks like over the lanes. */
export function cursorFor(thing: Thing | undefined, tool: ToolId): string {
  if (OF_VIEW[tool] !== undefined) return OF_VIEW[tool];
  switch (thing?.kind) {
    case 'transition': return 'ew-resize';
    case 'keyframe': return 'grab';
    case 'key-lane': return 'crosshair';
    case 'clip': return (thing.near && tool !== 'razor') || (thing.change !== undefined && tool === 'rolling-edit') ? 'ew-resize' : '';
    default: return '';
  }
}
