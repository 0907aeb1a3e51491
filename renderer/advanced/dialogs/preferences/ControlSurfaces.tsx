/*
 * Draws the list of control surfaces with fields to rename, switch or remove them. It keeps no
 * state of its own: an edit builds a new list and hands it to onChange, and the fields show what
 * comes back in the values. Devices are told apart by their id alone, so two with the same id
 * would be changed and removed together.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { ControlSurfaceDevice, Preferences } from '../../../../src/core/project/preferences';
import { Button, IconButton, SelectField, TextField } from '../../../ui';
import { IdleBadge } from '../../controls';

/**
 * The protocol field offers just these values, which is what lets its handler cast the chosen
 * text.
 */
const PROTOCOLS: readonly { value: ControlSurfaceDevice['protocol']; label: string }[] = [
  { value: 'mackie', label: t('Mackie') }, { value: 'eucon', label: t('EUCON') }, { value: 'hui', label: t('HUI') }, { value: 'midi', label: t('MIDI') },
];

function newDevice(devices: readonly ControlSurfaceDevice[]): ControlSurfaceDevice {
  // The count alone isn't enough once a device was removed. With only dev2 left the search starts
  // at 2, finds it taken and settles on dev3.
  let number = devices.length + 1;
  while (devices.some(({ id }) => id === `dev${number}`)) number++;
  return { id: `dev${number}`, name: t('Control surface'), protocol: 'mackie', input: '', output: '' };
}

interface ControlSurfacesProps {
  values: Preferences['controlSurface'];
  onChange(values: Preferences['controlSurface']): void;
}

export function ControlSurfaces({ values: { devices }, onChange }: ControlSurfacesProps) {
  // Fields that aren't named in the change, such as input and output, are kept, and the order of
  // the list stays.
  const change = (id: string, changed: Partial<ControlSurfaceDevice>) => (
    onChange({ devices: devices.map((device) => (device.id === id ? { ...device, ...changed } : device)) })
  );
  return (
    <div className="preference-list">
      <p className="mv-hint">
        {t('Mackie, EUCON, HUI and generic MIDI surfaces are addressed through the device list.')}{' '}
        <IdleBadge reason={t('Faders follow the mouse and the keyboard alone.')} />
      </p>
      {devices.length === 0 && <p className="mv-hint">{t('No control surfaces configured.')}</p>}
      <Button size="sm" onClick={() => onChange({ devices: [...devices, newDevice(devices)] })}>{t('Add device')}</Button>
      {devices.map(({ id, name, protocol }) => (
        <div key={id}>
          <TextField label={t('Device name')} hideLabel value={name} onChange={({ target }) => change(id, { name: target.value })} />
          <SelectField
            label={t('Protocol')} hideLabel options={PROTOCOLS} value={protocol}
            onChange={({ target }) => change(id, { protocol: target.value as ControlSurfaceDevice['protocol'] })}
          />
          <IconButton
            icon="close" size="sm" iconSize={14} label={t('Remove {item}', { item: name })}
            onClick={() => onChange({ devices: devices.filter((device) => device.id !== id) })}
          />
        </div>
      ))}
    </div>
  );
}
