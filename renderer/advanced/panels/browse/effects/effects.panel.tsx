/*
 * Shows the catalogue of effects and transitions, either in groups that fold or, once something is
 * typed, as one list of finds. Search text, filters and presets come from the application's store,
 * so other parts can set them, and typing writes back to it. Both views get their entries from the
 * same module and draw them with the same list. Only which groups are open is kept in the
 * component.
 */
import { useMemo, useState } from 'react';
import { t } from '../../../../../packages/app-core/i18n/translator';
import { ALL_EFFECTS } from '../../../../../src/core/catalogue/effectRegistry';
import { ALL_TRANSITIONS, getTransition } from '../../../../../src/core/catalogue/transitionRegistry';
import { EditorIcon, EmptyState, SearchField } from '../../../../ui';
import type { PanelViews } from '../../../core/registry/panels';
import { set } from '../../../core/store/store';
import { useApp } from '../../../core/store/useApp';
import { openContextMenu } from '../../../core/store/windows';
import '../browse.css';
import { EffectList } from './EffectList';
import './effects.css';
import type { EntryGroup, EntrySection } from './entries';
import { entrySections, foundEntries } from './entries';

/**
 * The count is shown while the group is folded too. It follows the filter, so a group can show 0,
 * and then opens without a list.
 */
function Group({ group: { name, entries }, isOpen, onFold }: { group: EntryGroup; isOpen: boolean; onFold(): void }) {
  return (
    <>
      <button type="button" className="effects-group" aria-expanded={isOpen} onClick={onFold}>
        <EditorIcon name={isOpen ? 'caret-down' : 'caret-right'} size={10} />
        <span className="mv-cut">{name}</span>
        <small>{entries.length}</small>
      </button>
      {isOpen && entries.length > 0 && <EffectList label={name} entries={entries} />}
    </>
  );
}

/** Everything by its groups, which fold. */
function EffectGroups({ sections }: { sections: readonly EntrySection[] }) {
  // Keys use the English category, so this one matches in every language. The state goes when a
  // search replaces the groups, so afterwards only this group is open again.
  const [open, setOpen] = useState<ReadonlySet<string>>(() => new Set(['video:Color Correction']));
  // Builds a new set each time, because React skips the update when it gets the same object back.
  // A key that is in the set is left out, any other is added.
  const fold = (key: string) => setOpen((keys) => new Set(keys.has(key) ? [...keys].filter((other) => other !== key) : [...keys, key]));
  return (
    <div className="browse-scroll">
      {sections.map(({ heading, groups }) => (
        <section key={heading} aria-label={heading}>
          <h3>{heading}</h3>
          {groups.map((group) => <Group key={group.key} group={group} isOpen={open.has(group.key)} onFold={() => fold(group.key)} />)}
        </section>
      ))}
    </div>
  );
}

/** All effects and transitions, by group or by name. */
function EffectsPanel() {
  const text = useApp((state) => state.effectSearch);
  const effectsFilter = useApp((state) => state.effectsFilter);
  const effectsAcceleratedOnly = useApp((state) => state.effectsAcceleratedOnly);
  const presets = useApp((state) => state.project.effectPresets);
  const usual = useApp((state) => state.transitionDefaults.videoEffectId);
  // Spaces alone do not count as a search, so the groups stay.
  const isSearching = text.trim() !== '';
  const sections = useMemo(
    () => entrySections({ effectsFilter, effectsAcceleratedOnly }, Object.values(presets)), [effectsFilter, effectsAcceleratedOnly, presets],
  );
  // An empty text would match every name, so without a search the result is an empty list.
  const found = useMemo(
    () => (isSearching ? foundEntries(text, { effectsFilter, effectsAcceleratedOnly }, Object.values(presets)) : []),
    [isSearching, text, effectsFilter, effectsAcceleratedOnly, presets],
  );
  // Opens the panel's own menu on the space around the rows, with an empty target.
  return (
    <div className="browse" onContextMenu={(event) => openContextMenu('effects-panel', event, {})}>
      <div className="browse-bar">
        <SearchField
          label={t('Search effects')} placeholder={t('Search effects and transitions…')} value={text}
          onChange={({ target }) => set({ effectSearch: target.value })}
        />
      </div>
      {!isSearching && <EffectGroups sections={sections} />}
      {found.length > 0 && <EffectList label={t('Found effects')} entries={found} />}
      {isSearching && found.length === 0 && (
        <EmptyState
          icon="search" title={t('No match for “{query}”', { query: text })}
          text={t('To move or resize a clip, or to change its opacity, select it and open Effect Controls. To change its speed, right-click it.')}
        />
      )}
      <footer className="browse-foot">
        <span>{t('{EFFECTS} effects', { EFFECTS: ALL_EFFECTS.length })}</span>
        <span>{t('{TRANSITIONS} transitions', { TRANSITIONS: ALL_TRANSITIONS.length })}</span>
        <span className="mv-cut">{t('Default: {name}', { name: getTransition(usual)?.name ?? '' })}</span>
      </footer>
    </div>
  );
}

/**
 * The key is the name by which the panel is shown, as in showPanel('effects').
 */
export default { effects: EffectsPanel } satisfies PanelViews;
