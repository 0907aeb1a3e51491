import type { PanelViews } from '../../core/registry/panels';
import { InfoPanel } from './InfoPanel';

export default { info: InfoPanel } satisfies PanelViews;
