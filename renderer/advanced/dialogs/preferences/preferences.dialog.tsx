/*
 * Edits the application's preferences on a draft and writes them in one go on confirming. The
 * pages in `PAGES` each draw one section of that draft, and what they change is merged back
 * through `setEdited`; the store learns nothing before `save`. Saving writes the preferences
 * first, then passes on the tour flag and the theme if they differ from what stood at opening. The
 * draft is taken once per mount, so the outer component mounts the editor again when the
 * application's info arrives.
 */
import { useState } from 'react';
import type { ReactNode } from 'react';
import { t, translateValue } from '../../../../packages/app-core/i18n/translator';
import type { Preferences } from '../../../../src/core/project/preferences';
import { defaultPreferences, PREFERENCE_PAGES } from '../../../../src/core/project/preferences';
import { invokeMain, mainBridge } from '../../../bridge/invoke';
import { Button, preferTheme, UpdatesPanel } from '../../../ui';
import type { FormRows } from '../../controls';
import { Form, SettingsDialog } from '../../controls';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { tellFailure, toast } from '../../core/store/notices';
import { changePreferences } from '../../core/store/preferences';
import { getState } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { ControlSurfaces } from './ControlSurfaces';
import { Labels } from './Labels';
import './preferences.css';
import {
  APPEARANCE_ROWS, AUDIO_HARDWARE_ROWS, AUDIO_ROWS, AUTO_SAVE_ROWS, GENERAL_ROWS, GRAPHICS_ROWS, MEDIA_CACHE_ROWS, MEDIA_ROWS, MEMORY_ROWS,
  PLAYBACK_ROWS, TIMELINE_ROWS, TRIM_ROWS,
} from './rows';

type PageName = typeof PREFERENCE_PAGES[number];
type Page = (preferences: Preferences, change: (changed: Partial<Preferences>) => void) => ReactNode;

/**
 * `rowsOf('trim', TRIM_ROWS)` reads `preferences.trim` and answers a change with `{ trim: values
 * }`. The draft is merged one level deep, so `values` has to be the whole section: a part of it
 * would drop the section's other fields.
 */
const rowsOf = <Section extends keyof Preferences>(section: Section, rows: FormRows<Preferences[Section]>): Page => (
  (preferences, change) => <Form rows={rows} values={preferences[section]} onChange={(values) => change({ [section]: values })} />
);

/**
 * Keyed by the untranslated page names, which are also the ids in `NAV` and the values of `pane`.
 * Updates has no section and so no entry here.
 */
const PAGES: Readonly<Record<PageName, Page>> = {
  General: rowsOf('general', GENERAL_ROWS),
  Appearance: rowsOf('appearance', APPEARANCE_ROWS),
  Audio: rowsOf('audio', AUDIO_ROWS),
  'Audio Hardware': rowsOf('audioHardware', AUDIO_HARDWARE_ROWS),
  'Auto Save': rowsOf('autoSave', AUTO_SAVE_ROWS),
  'Control Surface': ({ controlSurface }, change) => <ControlSurfaces values={controlSurface} onChange={(values) => change({ controlSurface: values })} />,
  Graphics: rowsOf('graphics', GRAPHICS_ROWS),
  Labels: ({ labels }, change) => <Labels values={labels} onChange={(values) => change({ labels: values })} />,
  Media: rowsOf('media', MEDIA_ROWS),
  'Media Cache': rowsOf('mediaCache', MEDIA_CACHE_ROWS),
  Memory: rowsOf('memory', MEMORY_ROWS),
  Playback: rowsOf('playback', PLAYBACK_ROWS),
  Timeline: rowsOf('timeline', TIMELINE_ROWS),
  Trim: rowsOf('trim', TRIM_ROWS),
};

const UPDATES = 'Updates';
const NAV = [...PREFERENCE_PAGES.map((id) => ({ id, label: translateValue(id) })), { id: UPDATES, label: t('Updates') }];

/** "system": as the desktop is now. */
const themeOf = (theme: Preferences['appearance']['theme']) => (
  theme === 'system' ? (matchMedia('(prefers-color-scheme: light)').matches ? 'light' : 'dark') : theme
);

function EditPreferences({ isLoaded, pane, onClose }: { isLoaded: boolean; pane: string; onClose: () => void }) {
  // Stays as it was at opening, for `save` to compare with.
  const [first] = useState(getState().prefs);
  const [edited, setEdited] = useState(first);
  const [page, setPage] = useState(pane);
  const [isSaving, setSaving] = useState(false);

  // When writing fails, the dialog stays open with the draft intact and OK is freed again. After
  // success `isSaving` stays set, as the dialog closes.
  const save = async () => {
    setSaving(true);
    try {
      // Neither stands on a page, and both may have changed since.
      await changePreferences(({ workspaces, imports }) => ({ ...edited, workspaces, imports }));
      // The flag is the reverse of the box: ticked at opening and cleared now, it sends
      // `onboardingDone: true`. Nobody waits for this call, so it may fail with its own message
      // although the preferences are saved.
      const { showQuickstartDialog } = edited.general;
      if (showQuickstartDialog !== first.general.showQuickstartDialog) {
        // The tour is the simple editor's, which remembers whether it was shown.
        void invokeMain('settings:set', { onboardingDone: !showQuickstartDialog }).catch((error: unknown) => tellFailure('preferences', error));
      }
      const { theme } = edited.appearance;
      // Whoever changed something else keeps the window as it is.
      if (theme !== first.appearance.theme) preferTheme(themeOf(theme));
      toast('success', t('Preferences saved.'));
      onClose();
    } catch (error) {
      tellFailure('preferences', error);
      setSaving(false);
    }
  };
  const restore = () => {
    // Changes the draft alone, so Cancel still undoes it. The defaults' `workspaces` and `imports`
    // never reach the store, because `save` takes the stored ones.
    setEdited(defaultPreferences(getState().info?.paths.scratch));
    toast('info', t('Defaults restored; press OK to save.'));
  };
  // `closeOnConfirm` is off because `save` closes the dialog itself once the write has succeeded.
  // Until the preferences are loaded, the Updates page is the one that shows anything.
  return (
    <SettingsDialog
      title={t('Preferences')} nav={NAV} current={page} onNavigate={setPage} onClose={onClose} closeOnConfirm={false}
      confirmDisabled={!isLoaded || isSaving} onConfirm={() => void save()}
      extraFooter={<Button variant="ghost" onClick={restore}>{t('Restore defaults')}</Button>}
    >
      {isLoaded && PAGES[page as PageName]?.(edited, (changed) => setEdited((before) => ({ ...before, ...changed })))}
      {page === UPDATES && <UpdatesPanel bridge={mainBridge} />}
    </SettingsDialog>
  );
}

/** Begins anew when the stored preferences arrive: saving those that stood there before would overwrite them. */
const PreferencesDialog: DialogView = ({ props: { pane }, onClose }) => {
  const isLoaded = useApp(({ info }) => info !== null);
  return <EditPreferences key={String(isLoaded)} isLoaded={isLoaded} pane={typeof pane === 'string' ? pane : 'General'} onClose={onClose} />;
};

export default { preferences: PreferencesDialog } satisfies DialogViews;
