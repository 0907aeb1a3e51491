import type { PanelViews } from '../../core/registry/panels';
import { Monitor } from './Monitor';

export default {
  'source-monitor': () => <Monitor kind="source" />,
  'program-monitor': () => <Monitor kind="program" />,
  'reference-monitor': () => <Monitor kind="reference" />,
} satisfies PanelViews;
