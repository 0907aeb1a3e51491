import { useEffect, useSyncExternalStore } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { SimpleRole } from '../../model/simple/clips';
import { createStore } from '../../model/store/store';
import { onEditorEvent } from '../editing/events';

const LABELS = {
  edit: t('Edit'), color: t('Color'), speed: t('Speed'), audio: t('Audio'), duration: t('Duration'),
  text: t('Text'), motion: t('Motion'), timing: t('Timing'), sticker: t('Sticker'),
};

export type TabId = keyof typeof LABELS;

/** The first is shown when none of them was chosen. */
const TABS: Readonly<Record<SimpleRole, readonly [TabId, ...TabId[]]>> = {
  video: ['edit', 'color', 'speed', 'audio'],
  overlay: ['edit', 'color', 'speed', 'audio'],
  photo: ['edit', 'color', 'duration'],
  text: ['text', 'motion', 'timing'],
  sticker: ['sticker', 'motion', 'timing'],
  music: ['audio', 'speed'],
  voice: ['audio', 'speed'],
  sound: ['audio', 'speed'],
};

/** Outlives the inspector, which goes with the selection. May be a tab that the shown clip doesn't have. */
const chosen = createStore<{ tab: string }>({ tab: 'edit' });
onEditorEvent('vyk:tab', (tab) => chosen.set({ tab }));

export const chooseTab = (tab: TabId): void => chosen.set({ tab });

const offeredTab = (role: SimpleRole, wanted: string): TabId | undefined => TABS[role].find((tab) => tab === wanted);

/** The tabs of what a clip is, and the one to show. */
export function useTabs(role: SimpleRole): { options: { value: TabId; label: string }[]; tab: TabId } {
  const { tab } = useSyncExternalStore(chosen.subscribe, chosen.get);
  useEffect(() => {
    if (!offeredTab(role, chosen.get().tab)) chooseTab(TABS[role][0]);
  }, [role]);
  return {
    options: TABS[role].map((value) => ({ value, label: LABELS[value] })),
    tab: offeredTab(role, tab) ?? TABS[role][0],
  };
}
