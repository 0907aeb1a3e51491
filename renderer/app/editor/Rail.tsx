/*
 * Draws the side navigation: one entry for each library tab, then settings and updates. Choosing a
 * tab only writes its id to the store, whereas the two lower entries call back to the parent.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import { NavItem } from '../../ui';
import { LIBRARY_TABS } from '../editing/libraryTabs';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';

export function Rail({ onSettings, onUpdates }: { onSettings(): void; onUpdates(): void }) {
  // The chosen tab lives in the store, so the highlight also follows a change made from elsewhere.
  const current = useStore((state) => state.library);
  return (
    <nav className="mv-rail editor-rail" aria-label={t('Library')}>
      {LIBRARY_TABS.map(({ id, label, icon }) => (
        <NavItem key={id} icon={icon} current={id === current} onClick={() => simpleStore.set({ library: id })}>{label}</NavItem>
      ))}
      <NavItem icon="settings" className="editor-rail__lower" onClick={onSettings}>{t('Settings')}</NavItem>
      <NavItem icon="refresh" onClick={onUpdates}>{t('Updates{rail}', { rail: null })}</NavItem>
    </nav>
  );
}
