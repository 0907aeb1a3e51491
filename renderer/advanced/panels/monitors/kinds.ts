/*
 * Names the monitors and maps each to its transport target and panel; the reference shares the
 * program's.
 */
import type { PanelId } from '../../core/workspace/panels';
import type { TargetName } from '../../media/transport';

export type MonitorKind = 'source' | 'program' | 'reference';

export const targetOf = (kind: MonitorKind): TargetName => (kind === 'source' ? 'source' : 'program');
export const panelOf = (kind: MonitorKind): PanelId => `${kind}-monitor`;
