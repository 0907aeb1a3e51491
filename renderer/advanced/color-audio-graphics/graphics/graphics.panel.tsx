/*
 * Shows one of two tabs: browsing, where titles are found and begun, and editing, which works on
 * the title that the store currently names. Choosing something while browsing leads to editing,
 * and so does typing on the picture. With no title to edit, a button offers to begin one at the
 * playhead.
 */
import { useEffect, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { useFontFamilies } from '../../../media/reading/installedFonts';
import { Button, EmptyState, SegmentedControl } from '../../../ui';
import { typing } from '../../core/commands/addTitle';
import { editedTitle } from '../../core/commands/subjects';
import type { PanelViews } from '../../core/registry/panels';
import { shownProject } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import { addGraphicAtPlayhead } from './addGraphic';
import { BrowseTab } from './BrowseTab';
import { GraphicLayerEditor } from './GraphicLayerEditor';
import './graphics.css';

const TABS = [{ value: 'browse', label: t('Browse') }, { value: 'edit', label: t('Edit') }] as const;

/** Where titles are begun and edited. */
function EssentialGraphicsPanel() {
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>('edit');
  // Kept here because `BrowseTab` is unmounted while the other tab is shown and would lose it.
  const [filter, setFilter] = useState('all');
  const fonts = useFontFamilies();
  // Undefined when the project has no title under that id, which brings up the empty state below.
  const graphic = useApp((state) => shownProject(state).graphics[editedTitle(state)]);
  const edit = () => setTab('edit');
  // Somebody types on the picture: the text is here.
  useEffect(() => typing.subscribe(() => { if (typing.get().layerId !== null) setTab('edit'); }), []);
  return (
    <div className="gfx">
      <SegmentedControl label={t('Essential Graphics')} options={TABS} value={tab} onChange={setTab} />
      {tab === 'browse' && <BrowseTab filter={filter} onFilter={setFilter} onChosen={edit} />}
      {tab === 'edit' && graphic && <GraphicLayerEditor doc={graphic} fonts={fonts} />}
      {tab === 'edit' && !graphic && (
        <EmptyState icon="text" title={t('No graphic selected')} text={t('Select a graphic clip in the Timeline, or create one.')}>
          <Button onClick={() => addGraphicAtPlayhead()}>{t('New Text Layer')}</Button>
        </EmptyState>
      )}
    </div>
  );
}

export default { 'essential-graphics': EssentialGraphicsPanel } satisfies PanelViews;
