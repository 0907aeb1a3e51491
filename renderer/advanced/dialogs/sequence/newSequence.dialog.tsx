import { useState } from 'react';
import { fixed, t } from '../../../../packages/app-core/i18n/translator';
import type { ChannelLayout } from '../../../../src/core/model/sequence';
import { formatRatio } from '../../../../src/core/time/timecode';
import { ChoiceGroup } from '../../../ui';
import type { FormRows } from '../../controls';
import { Form, SettingsDialog, useFormValues } from '../../controls';
import { hertz } from '../../core/project/sequenceOptions';
import { DEFAULT_SEQUENCE_PRESET, findSequencePreset, sequencePresets } from '../../core/project/sequencePresets';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { addSequence, mutate } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import './sequence.css';
import { sequenceRows } from './sequenceRows';

interface NewSequence {
  name: string;
  videoTracks: number;
  audioTracks: number;
  /** "preferred": stereo and mono tracks, as many of each as the person prefers. */
  layout: ChannelLayout | 'preferred';
}

const PANES = [
  { id: 'presets', label: t('Sequence Presets') }, { id: 'settings', label: t('Settings') }, { id: 'tracks', label: t('Tracks') },
] as const;

const NAME_ROW: FormRows<NewSequence> = [{ control: 'text', field: 'name', label: t('Sequence name') }];

const TRACK_ROWS: FormRows<NewSequence> = [
  { control: 'number', field: 'videoTracks', label: t('Video tracks'), min: 1, max: 64, precision: 0 },
  { control: 'number', field: 'audioTracks', label: t('Audio tracks'), min: 0, max: 64, precision: 0 },
  {
    control: 'choice', field: 'layout', label: t('Audio track type'), nameOf: () => t('As in the preferences'),
    options: [
      { value: 'stereo', label: t('Standard (Stereo)') }, { value: 'mono', label: t('Mono') }, { value: '5.1', label: '5.1' },
      { value: 'adaptive', label: t('Adaptive') },
    ],
  },
];

const PRESETS = sequencePresets.map(({ id, name, group }) => ({ value: id, name, group }));

const NewSequenceDialog: DialogView = ({ onClose }) => {
  const [pane, setPane] = useState<string>('presets');
  const [preset, setPreset] = useState(() => findSequencePreset(DEFAULT_SEQUENCE_PRESET)!);
  const settings = useFormValues(preset.settings);
  const { stereo, mono } = getState().prefs.timeline.defaultAudioTracks;
  const sequence = useFormValues<NewSequence>({
    name: t('Sequence 01'), videoTracks: 3, audioTracks: stereo + mono, layout: mono === 0 ? 'stereo' : stereo === 0 ? 'mono' : 'preferred',
  });
  const { timebase, frameWidth, frameHeight, pixelAspect, audioSampleRate } = settings.values;

  const choose = (id: string) => {
    const chosen = findSequencePreset(id)!;
    setPreset(chosen);
    settings.onChange(chosen.settings);
    // A name that somebody typed stays.
    if ([t('Sequence 01'), preset.name].includes(sequence.values.name)) sequence.onChange({ ...sequence.values, name: chosen.name });
  };
  const create = () => {
    const { name, videoTracks, audioTracks, layout } = sequence.values;
    const { id } = addSequence(name, { ...settings.values }, videoTracks, audioTracks);
    mutate(t('Sequence Audio Layout'), ({ sequences }) => {
      const added = sequences[id]!;
      added.audioTracks = added.audioTracks.map((track, at) => (
        { ...track, channelLayout: layout === 'preferred' ? (at < stereo ? 'stereo' : 'mono') : layout }
      ));
    }, { isAlwaysStep: true });
  };

  return (
    <SettingsDialog
      title={t('New Sequence')} confirmLabel={t('Create')} nav={PANES} current={pane} onNavigate={setPane} onClose={onClose} onConfirm={create}
      confirmDisabled={!sequence.values.name.trim()} beginsInPane
    >
      {pane === 'presets' && (
        <>
          <Form rows={NAME_ROW} {...sequence} />
          <div className="sequence-presets">
            <ChoiceGroup label={t('Sequence Presets')} options={PRESETS} value={preset.id} onChange={choose}>
              {({ name }, isChosen) => <>{name}{isChosen && <b aria-hidden>•</b>}</>}
            </ChoiceGroup>
            <dl>
              <dt>{preset.name}</dt>
              <dd>{preset.description}</dd>
              <dd>{frameWidth} × {frameHeight}</dd>
              <dd>{t('{value} fps', { value: fixed(timebase.num / timebase.den, 3) })}</dd>
              <dd>{t('PAR {value}', { value: formatRatio(pixelAspect) })}</dd>
              <dd>{hertz(audioSampleRate)}</dd>
            </dl>
          </div>
        </>
      )}
      {pane === 'settings' && <Form rows={sequenceRows(settings.values)} {...settings} />}
      {pane === 'tracks' && <Form rows={TRACK_ROWS} {...sequence} />}
    </SettingsDialog>
  );
};

export default { 'new-sequence': NewSequenceDialog } satisfies DialogViews;
