/*
 * Shows the app's settings in groups and saves each change as soon as it is made. Most controls
 * read a value from the shared settings and send back a patch with the one field they change; a
 * rejected change ends in a toast. The sound while scrubbing goes its own way through the store.
 * The graphics card toggle is stored the other way round, as hardwareOff, so it is negated both
 * when read and when written.
 */
import { useEffect, useState } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { AppSettings } from '../../../src/core/model/settings';
import { faultIn } from '../../bridge/faults';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain, mainBridge } from '../../bridge/invoke';
import { EDITING_MODES } from '../../model/saving/editor';
import { gpuName } from '../../render/gpu/gpuName';
import { Button, SegmentedControl, SelectField, SettingRow, SettingsGroup, Toggle, UpdatesPanel } from '../../ui';
import { useApp } from '../shell/appInfo';
import { simpleStore } from '../store/simpleStore';
import { PageHeader } from './PageHeader';
import { ScrubSoundSetting } from './ScrubSoundSetting';

/**
 * The answer of the main process: the language in use, and those that can be chosen.
 */
interface OfferedLanguages {
  current: string;
  languages: { code: string; name: string }[];
}

/**
 * A function and not a constant, since the first label depends on the platform.
 */
const themes = (onWindows: boolean): { value: AppSettings['theme']; label: string }[] => [
  { value: 'system', label: onWindows ? t('Like Windows') : t('Like the system') },
  { value: 'light', label: t('Light') },
  { value: 'dark', label: t('Dark') },
];
/**
 * Sixty and above are whole minutes, which intervalLabel relies on to give round numbers.
 */
const AUTOSAVE_SECONDS = [15, 30, 60, 120, 300];
const VERSIONS = [5, 10, 20, 50];

/** A setting stays as it was, as where the disk is full. */
const tellFailure = (error: unknown) => simpleStore.toast('error', hostErrorMessage(error));

/**
 * 30 becomes "30 seconds", 60 "1 minute" and 300 "5 minutes"; the plural form is chosen in the
 * translated text.
 */
const intervalLabel = (seconds: number) => (seconds < 60
  ? t('{n} seconds', { n: seconds })
  : t('{n, plural, one {# minute} other {# minutes}}', { n: seconds / 60 }));

interface NumberChoiceProps {
  label: string;
  choices: readonly number[];
  value: number;
  /**
   * Turns a number into its label. Left out, the number itself is shown.
   */
  name?: (value: number) => string;
  onChange(value: number): void;
}

/** One of a few numbers; a stored one that isn't among them is offered too. */
function NumberChoice({ label, choices, value, name = String, onChange }: NumberChoiceProps) {
  // With the choices 5, 10, 20, 50 and a stored 12, this offers 5, 10, 12, 20, 50. The Set drops a
  // value that is already among them, and the comparison is needed because a plain sort would put
  // 10 before 5.
  const offered = [...new Set([...choices, value])].sort((a, b) => a - b);
  return (
    <SelectField
      label={label} hideLabel options={offered.map((one) => ({ value: String(one), label: name(one) }))}
      value={String(value)} onChange={(event) => onChange(Number(event.target.value))}
    />
  );
}

/**
 * Fetches its own list, so the rest of the page doesn't wait for it.
 */
function LanguageChoice() {
  const { settings: { language }, changeSettings } = useApp();
  // Stands in until the answer comes, and stays if the request fails; the field then has no
  // options.
  const [offered, setOffered] = useState<OfferedLanguages>({ current: 'en', languages: [] });
  useEffect(() => {
    void invokeMain<OfferedLanguages>('i18n:languages').then(setOffered).catch(faultIn('i18n:languages'));
  }, []);
  const { current, languages } = offered;
  // A stored language may not be among those offered. The field then shows the one in use, so that
  // its value matches an option.
  const stored = languages.some(({ code }) => code === language);
  return (
    <SelectField
      label={t('Language')} hideLabel options={languages.map(({ code, name }) => ({ value: code, label: name }))}
      value={stored ? language : current} onChange={(event) => void changeSettings({ language: event.target.value }).catch(tellFailure)}
    />
  );
}

/**
 * Names the graphics processor if its name is known, and otherwise says on what the use of one
 * depends.
 */
function drawnBy(gpu: string, onWindows: boolean): string {
  if (gpu) return t('Preview and export use {gpu}.', { gpu });
  return onWindows
    ? t('Preview and export use the graphics card when Windows offers one.')
    : t('Preview and export use the graphics card when the system offers one.');
}

export function SettingsPage() {
  const { info, settings, changeSettings } = useApp();
  const onWindows = info.platform === 'win32';
  // Hands over the changed field alone. The controls call it without waiting, so failures are
  // caught here.
  const change = (patch: Partial<AppSettings>) => void changeSettings(patch).catch(tellFailure);
  // Passed as a function, so React calls it once for the first render and keeps the name while the
  // page is shown.
  const [gpu] = useState(gpuName);
  const chooseFolder = async () => {
    // The present folder goes along with the request. A null answer means that none was chosen,
    // and the setting stays.
    const projectDir = await invokeMain<string | null>('dialog:folder', settings.projectDir);
    // Awaited so that a failure to save reaches the catch at the button, like a failure of the
    // folder dialog.
    if (projectDir) await changeSettings({ projectDir });
  };
  return (
    <>
      <PageHeader title={t('Settings')} />
      <SettingsGroup title={t('Look{window}', { window: null })}>
        <SettingRow
          title={t('Theme')}
          control={<SegmentedControl label={t('Theme')} options={themes(onWindows)} value={settings.theme} onChange={(theme) => change({ theme })} />}
        />
        <SettingRow title={t('Language')} description={t('The language changes the next time you open the app.')} control={<LanguageChoice />} />
      </SettingsGroup>
      <SettingsGroup title={t('Projects')}>
        <SettingRow
          title={t('Project folder')} description={settings.projectDir ?? t('Videos folder, Movri Video Editor')}
          control={<Button icon="folder-open" onClick={() => void chooseFolder().catch(tellFailure)}>{t('Change…')}</Button>}
        />
        <SettingRow
          title={t('Save automatically every')}
          control={(
            <NumberChoice
              label={t('Save automatically every')} choices={AUTOSAVE_SECONDS} value={settings.autosaveSeconds} name={intervalLabel}
              onChange={(autosaveSeconds) => change({ autosaveSeconds })}
            />
          )}
        />
        <SettingRow
          title={t('Versions kept per project')}
          control={(
            <NumberChoice
              label={t('Versions kept per project')} choices={VERSIONS} value={settings.versions} onChange={(versions) => change({ versions })}
            />
          )}
        />
        <SettingRow
          title={t('Start in')}
          description={t('Advanced mode adds unlimited tracks, keyframes, colour wheels and more. Each project remembers its own mode.')}
          control={<SegmentedControl label={t('Start in')} options={EDITING_MODES} value={settings.mode} onChange={(mode) => change({ mode })} />}
        />
      </SettingsGroup>
      <SettingsGroup title={t('Performance')}>
        <ScrubSoundSetting />
        <SettingRow
          title={t('Use the graphics card')}
          description={`${drawnBy(gpu, onWindows)} ${t('This changes the next time you open the app.')}`}
          control={<Toggle label={t('Use the graphics card')} checked={!settings.hardwareOff} onChange={(on) => change({ hardwareOff: !on })} />}
        />
      </SettingsGroup>
      <UpdatesPanel bridge={mainBridge} />
      <SettingsGroup title={t('Privacy')}>
        <SettingRow
          title={t('Send crash reports')} description={t('Only what went wrong, never your videos or file names.')}
          control={<Toggle label={t('Send crash reports')} checked={settings.crashReports} onChange={(crashReports) => change({ crashReports })} />}
        />
      </SettingsGroup>
    </>
  );
}
