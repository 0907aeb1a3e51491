/*
 * Draws the frame around the home pages: the title bar, the navigation and the page that is
 * current. The store holds the current page's name; a click in the navigation sets it, and the
 * screen renders the matching entry of one table. The same store supplies the percentage beside
 * Exports.
 */
import type { ComponentType } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { IconName } from '../../ui';
import { NavItem, ProductMark } from '../../ui';
import { simpleStore } from '../store/simpleStore';
import type { SimpleState } from '../store/state';
import { useStore } from '../store/useStore';
import { AboutPage } from './AboutPage';
import { BackupsPage } from './BackupsPage';
import { ExportsPage } from './ExportsPage';
import './home.css';
import { ProjectsPage } from './ProjectsPage';
import { SettingsPage } from './SettingsPage';

/**
 * Taken from the store's state, so a name that the state doesn't know is a type error here.
 */
type PageName = SimpleState['page'];

/**
 * One entry serves both the navigation and the main panel.
 */
interface HomePage {
  name: PageName;
  label: string;
  icon: IconName;
  /**
   * Written with a capital because JSX takes a lower-case name for an HTML element.
   */
  Page: ComponentType;
}

/**
 * Their order here is their order in the navigation. The labels are translated once, when the
 * module loads, so a later change of language doesn't reach them.
 */
const PAGES: readonly HomePage[] = [
  { name: 'projects', label: t('Projects'), icon: 'home', Page: ProjectsPage },
  { name: 'exports', label: t('Exports'), icon: 'upload', Page: ExportsPage },
  { name: 'backups', label: t('Backups'), icon: 'history', Page: BackupsPage },
  { name: 'settings', label: t('Settings'), icon: 'settings', Page: SettingsPage },
  { name: 'about', label: t('About'), icon: 'info', Page: AboutPage },
];
/** The first entry at the lower end of the navigation. */
const LOWER: PageName = 'settings';

/** Percent of the export that is being made: it goes on after its film is closed. */
function exportedPercent({ exports }: SimpleState): number | undefined {
  // Waiting jobs count as running too, so they are skipped to find the one at work. Frame 45 of
  // 180 gives 25, and without such a job the result is undefined and no number is shown.
  const job = exports.find(({ state, isWaiting }) => state === 'running' && !isWaiting);
  return job && Math.round((job.frame / Math.max(1, job.total)) * 100);
}

/** What the window shows while no project is open. */
export function HomeScreen() {
  const current = useStore((state) => state.page);
  const exported = useStore(exportedPercent);
  // Relies on PAGES having an entry for each page name: a name without one would fail here.
  const { Page } = PAGES.find(({ name }) => name === current)!;
  return (
    <div className="home">
      <header className="mv-titlebar"><ProductMark /></header>
      <nav className="home-nav" aria-label={t('Pages')}>
        {PAGES.map(({ name, label, icon }) => (
          <NavItem
            key={name} icon={icon} current={name === current} className={name === LOWER ? 'home-nav__lower' : undefined}
            onClick={() => simpleStore.set({ page: name })}
          >
            {label}
            {name === 'exports' && exported !== undefined && <>{' '}<small className="home-nav__percent">{t('{pct}%', { pct: exported })}</small></>}
          </NavItem>
        ))}
      </nav>
      <main className="mv-panel home-main">
        {/* Each page begins at its top. */}
        <div key={current} className="home-scroll"><div className="home-page"><Page /></div></div>
      </main>
    </div>
  );
}
