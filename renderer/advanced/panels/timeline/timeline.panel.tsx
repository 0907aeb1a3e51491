/*
 * Registers the timeline's component under the key `timeline`, checked against `PanelViews`.
 */
import type { PanelViews } from '../../core/registry/panels';
import { TimelinePanel } from './TimelinePanel';

export default { timeline: TimelinePanel } satisfies PanelViews;
