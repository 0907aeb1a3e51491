/*
 * Lets the person view, search and change the keyboard layout, as a list of commands or as a drawn
 * keyboard. All changes go to a working copy in the dialog's state: the list, the layout menu,
 * import and reset each replace it, and the conflicts and groups are derived from it. Only Save
 * hands it to applyLayout, so closing the dialog otherwise drops the changes. Export writes the
 * working copy too, saved or not.
 */
import { useMemo, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { Button, Checkbox, InfoBar, SearchField, SegmentedControl, SelectField } from '../../../ui';
import { EditorDialog } from '../../controls';
import { APPLICATION, CLASSIC_KEYBOARD_LAYOUT, DEFAULT_KEYBOARD_LAYOUT, findShortcutConflicts } from '../../core/keys/keyboardLayout';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { getState } from '../../core/store/store';
import { CommandList } from './CommandList';
import { KeyboardMap } from './KeyboardMap';
import './keyboard.css';
import { applyLayout, exportLayout, importLayout } from './layoutFiles';
import { commandPath, formatKeys, searchShortcuts, shortcutGroups } from './shortcutGroups';

/**
 * The chosen value goes to the command list, where it decides in which scope a new chord is bound
 * and which conflicts are marked.
 */
const shortcutContexts = [
  { value: APPLICATION, label: t('Application') },
  { value: 'timeline', label: t('timeline') }, { value: 'program-monitor', label: t('program monitor') },
  { value: 'source-monitor', label: t('source monitor') }, { value: 'project', label: t('project') },
  { value: 'effect-controls', label: t('effect controls') }, { value: 'captions', label: t('captions') },
];

/**
 * The layouts that can be picked by id. The value of OWN must differ from these ids, or picking it
 * would replace the person's changes.
 */
const BUILT_IN = [DEFAULT_KEYBOARD_LAYOUT, CLASSIC_KEYBOARD_LAYOUT];
/** Stands for the layout at hand while it is the person's own. */
const OWN = 'own';
/**
 * With five conflicts the bar counts five, describes three and ends in an ellipsis.
 */
const MOST_CONFLICTS = 3;

const KeyboardShortcutsDialog: DialogView = ({ props, onClose }) => {
  // Read once and not subscribed to, so a change in the store doesn't overwrite what is being
  // edited.
  const [layout, setLayout] = useState(getState().shortcuts);
  // Whatever is asked for other than the map opens the list.
  const [view, setView] = useState(props.view === 'map' ? 'map' : 'list');
  const [query, setQuery] = useState('');
  // Starts with the whole application, so a chord captured without touching this is bound there.
  const [scope, setScope] = useState(APPLICATION);
  const [assignedOnly, setAssignedOnly] = useState(false);
  // Worked out again only when the layout is another object. A layout changed in place would leave
  // old conflicts on show, so each edit has to make a new one.
  const conflicts = useMemo(() => findShortcutConflicts(layout), [layout]);
  // The query and the filter narrow the list only; the map is given the whole layout.
  const groups = useMemo(() => searchShortcuts(shortcutGroups(layout), query, assignedOnly), [layout, query, assignedOnly]);

  // One entry reads like "Ctrl+K (Sequence › Add Edit / Clip › Nest…)": the chord, then each
  // command that claims it.
  const described = conflicts.slice(0, MOST_CONFLICTS).map(({ keys, commandIds }) => `${formatKeys(keys)} (${commandIds.map(commandPath).join(' / ')})`);
  const layouts = BUILT_IN.map(({ id, name }) => ({ value: id, label: name }));
  // A changed layout adds an entry of its own to the menu. That entry matches no built-in id, so
  // choosing it keeps the working copy, while choosing a built-in one replaces it. An import that
  // yields nothing leaves the copy alone as well.
  return (
    <EditorDialog
      title={t('Keyboard Shortcuts')} width={960} confirmLabel={t('Save')} onClose={onClose} onConfirm={() => void applyLayout(layout)}
      extraFooter={(
        <>
          <SelectField
            label={t('Keyboard layout')} hideLabel value={layout.builtIn ? layout.id : OWN}
            options={layout.builtIn ? layouts : [...layouts, { value: OWN, label: t('{name} (modified)', { name: layout.name }) }]}
            onChange={({ target }) => setLayout(BUILT_IN.find(({ id }) => id === target.value) ?? layout)}
          />
          <Button variant="ghost" onClick={() => void exportLayout(layout)}>{t('Export…')}</Button>
          <Button variant="ghost" onClick={() => void importLayout().then((read) => read && setLayout(read))}>{t('Import…')}</Button>
          <Button variant="ghost" onClick={() => setLayout(DEFAULT_KEYBOARD_LAYOUT)}>{t('Reset to Default')}</Button>
        </>
      )}
    >
      <div className="keyboard-shortcuts">
        <div className="keyboard-shortcuts__bar">
          <SearchField label={t('Search commands or keys')} placeholder={t('Search commands or keys')} value={query} onChange={({ target }) => setQuery(target.value)} />
          <SegmentedControl
            label={t('View')} value={view} onChange={setView}
            options={[{ value: 'list', label: t('Commands') }, { value: 'map', label: t('Keyboard Layout') }]}
          />
          <SelectField label={t('Scope')} hideLabel options={shortcutContexts} value={scope} onChange={({ target }) => setScope(target.value)} />
          <Checkbox label={t('Assigned only')} checked={assignedOnly} onChange={setAssignedOnly} />
        </div>
        {conflicts.length > 0 && (
          <InfoBar tone="warning" role="status">
            {t('{n, plural, one {# conflict} other {# conflicts}}:', { n: conflicts.length })}{' '}
            {described.join('; ')}{conflicts.length > MOST_CONFLICTS && ' …'}
          </InfoBar>
        )}
        <div className="keyboard-shortcuts__view">
          {view === 'map' && <KeyboardMap layout={layout} />}
          {view === 'list' && groups.length === 0 && <p className="mv-hint">{t('No commands match “{query}”.', { query })}</p>}
          {view === 'list' && <CommandList groups={groups} layout={layout} conflicts={conflicts} scope={scope} onChange={setLayout} />}
        </div>
      </div>
    </EditorDialog>
  );
};

/**
 * The key is the name given to openDialog; a view of "map" in the props opens the drawn keyboard
 * at once.
 */
export default { 'keyboard-shortcuts': KeyboardShortcutsDialog } satisfies DialogViews;
