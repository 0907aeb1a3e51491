import type { ComponentType } from 'react';
import type { PanelId } from '../workspace/panels';
import { Registry } from './registry';

/** A panel's view. One view may serve several ids. */
export type PanelView = ComponentType<{ panel: PanelId }>;
/** What a `*.panel.tsx` exports by default. */
export type PanelViews = Partial<Record<PanelId, PanelView>>;

export const panelRegistry = new Registry<PanelView>('panel');
