/*
 * Edits the settings of the open project on a draft shared by three panes, so switching panes
 * loses nothing. The forms change this draft; confirming puts it into the project as a single undo
 * step, and closing without confirming leaves the project as it was. The general pane edits the
 * top level of the settings, the other two a nested part that has to be merged back in.
 */
import { useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { IngestSettings, ProjectSettings } from '../../../../src/core/model/project';
import type { FormRows } from '../../controls';
import { fieldTitle, Form, SettingsDialog } from '../../controls';
import { audioDisplayFormats, rendererChoices, videoDisplayFormats } from '../../core/project/sequenceOptions';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { mutate } from '../../core/store/edits';
import { getState } from '../../core/store/store';

const PANES = [
  { id: 'general', label: t('General') }, { id: 'scratch-disks', label: t('Scratch Disks') }, { id: 'ingest', label: t('Ingest Settings') },
] as const;

/**
 * For formats that the project stores but doesn't follow; the rows are marked as such and point to
 * the sequence's own settings.
 */
const inSequences = { idle: t('Each sequence has display formats of its own, in Sequence Settings.') };

/**
 * The renderer choice "default" becomes `undefined` here, since a project without an override
 * follows the application. Picking it therefore takes an earlier override back, and the key
 * vanishes when the settings are written as JSON.
 */
const GENERAL_ROWS: FormRows<ProjectSettings> = [
  { control: 'choice', field: 'videoDisplayFormat', label: t('Video display format'), options: videoDisplayFormats, ...inSequences },
  { control: 'choice', field: 'audioDisplayFormat', label: t('Audio display format'), options: audioDisplayFormats, ...inSequences },
  {
    control: 'choice', field: 'rendererOverride', label: t('Renderer'),
    options: rendererChoices.map(({ value, label }) => ({ value: value === 'default' ? undefined : value, label })),
  },
  { note: t('An explicit choice applies to this project. Otherwise it follows Edit › Preferences › Graphics.') },
  {
    control: 'choice', field: 'captureFormat', label: t('Capture format'), options: [{ value: 'dv', label: t('DV') }, { value: 'hdv', label: t('HDV') }],
    idle: t('Tapes can’t be captured here. Import their files.'),
  },
];

/** One folder for each key that the project has, whichever version wrote it. */
const scratchRows = (disks: Record<string, string>): FormRows<Record<string, string>> => Object.keys(disks).map((field) => (
  {
    control: 'path', field, label: fieldTitle(field), browse: { kind: 'folder', title: field },
    idle: t('The program chooses the place of these files itself.'),
  }
));

/**
 * Unlike the other panes, no row here has an `idle` text: these settings are followed.
 */
const INGEST_ROWS: FormRows<IngestSettings> = [
  { control: 'checkbox', field: 'enabled', label: t('Ingest on import') },
  {
    control: 'choice', field: 'mode', label: t('Mode'),
    options: [
      { value: 'copy', label: t('Copy') }, { value: 'transcode', label: t('Transcode') }, { value: 'proxy', label: t('Create Proxies') },
      { value: 'copy-and-proxy', label: t('Copy and Create Proxies') },
    ],
  },
  {
    control: 'choice', field: 'proxyPreset', label: t('Proxy preset'),
    options: [
      { value: 'proxy-h264-low', label: t('H.264 Low Resolution Proxy') }, { value: 'prores-proxy', label: t('ProRes 422 Proxy') },
      { value: 'dnxhr-sq', label: t('DNxHR SQ') },
    ],
  },
  { control: 'path', field: 'proxyDestination', label: t('Proxy destination'), browse: { kind: 'folder', title: t('Proxy destination') } },
];

const ProjectSettingsDialog: DialogView = ({ props, onClose }) => {
  // Taken once at opening; later changes to the project don't reach the draft.
  const [settings, setSettings] = useState(getState().project.settings);
  const [pane, setPane] = useState(typeof props.pane === 'string' ? props.pane : 'general');
  // Merges one level deep, so a pane must pass its nested part whole, as the scratch disks do by
  // spreading the old ones first: changing one folder keeps the rest.
  const change = (changed: Partial<ProjectSettings>) => setSettings((before) => ({ ...before, ...changed }));
  // Replaces the settings in one go, however many panes were touched. `isAlwaysStep` records a
  // step even if the draft equals what was there.
  const confirm = () => mutate(t('Project Settings'), (project) => { project.settings = settings; }, { isAlwaysStep: true });
  return (
    <SettingsDialog title={t('Project Settings')} nav={PANES} current={pane} onNavigate={setPane} onClose={onClose} onConfirm={confirm}>
      {pane === 'general' && <Form rows={GENERAL_ROWS} values={settings} onChange={setSettings} />}
      {pane === 'scratch-disks' && (
        <Form
          rows={scratchRows({ ...settings.scratchDisks })} values={{ ...settings.scratchDisks } as Record<string, string>}
          onChange={(disks) => change({ scratchDisks: { ...settings.scratchDisks, ...disks } })}
        />
      )}
      {pane === 'ingest' && <Form rows={INGEST_ROWS} values={settings.ingest} onChange={(ingest) => change({ ingest })} />}
    </SettingsDialog>
  );
};

/**
 * The key is the id given to `openDialog`, which may add a `pane` such as "ingest" to begin there.
 */
export default { 'project-settings': ProjectSettingsDialog } satisfies DialogViews;
