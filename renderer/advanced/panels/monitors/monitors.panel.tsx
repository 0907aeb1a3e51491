import type { PanelViews } from '../../core/registry/panels';
import { Monitor } from './Monitor';

export default { 'program-monitor': () => <Monitor kind="program" /> } satisfies PanelViews;
