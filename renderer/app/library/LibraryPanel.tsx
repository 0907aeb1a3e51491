import type { ReactNode } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { SimpleState } from '../store/state';
import { useStore } from '../store/useStore';
import { AudioPanel } from './AudioPanel';
import { FiltersPanel } from './FiltersPanel';
import './library.css';
import { MediaPanel } from './MediaPanel';
import { TextPanel } from './TextPanel';
import { TransitionsPanel } from './TransitionsPanel';

const PANELS: Readonly<Record<SimpleState['library'], () => ReactNode>> = {
  media: MediaPanel, audio: AudioPanel, text: TextPanel, transitions: TransitionsPanel, filters: FiltersPanel,
};

/** What can be put into the film: files, music, titles, transitions, looks. The rail chooses which of them. */
export function LibraryPanel() {
  const Panel = PANELS[useStore((state) => state.library)];
  // Another project begins with fresh panels.
  const project = useStore((state) => state.project?.id);
  return <section className="mv-panel library" aria-label={t('Library')}><Panel key={project} /></section>;
}
