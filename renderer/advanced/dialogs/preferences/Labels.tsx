/*
 * Edits the names and colours of the labels, and which label each kind of item gets by default.
 * Both halves live in one preference value, so a change to one has to pass the other on or it
 * would be lost. The choices for the defaults are built from the labels at each drawing, so a new
 * name shows up there at once.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { ColorLabel } from '../../../../src/core/model/labels';
import type { Preferences } from '../../../../src/core/project/preferences';
import { ColorPicker, TextField } from '../../../ui';
import type { FormRows } from '../../controls';
import { Form } from '../../controls';

type Defaults = Preferences['labels']['defaults'];

/**
 * Typed by the keys of the defaults, so a kind added there won't compile until it has a name here.
 */
const KINDS: Readonly<Record<keyof Defaults, string>> = {
  Bin: t('Bin'), Sequence: t('Sequence'), Video: t('Video'), Audio: t('Audio'), Movie: t('Movie'), Still: t('Still'),
  'Adjustment Layer': t('Adjustment Layer'), Graphic: t('Graphic'),
};

/** Kinds that no item is of. */
const UNUSED: Partial<Record<keyof Defaults, string>> = {
  Movie: t('Films take the label of Video.'), Still: t('Photos take the label of Video.'),
};

interface LabelsProps {
  values: Preferences['labels'];
  onChange(values: Preferences['labels']): void;
}

export function Labels({ values: { labels, defaults }, onChange }: LabelsProps) {
  // Callers change the name or the colour and leave the id alone, because the defaults refer to
  // labels by id.
  const change = (id: string, changed: Partial<ColorLabel>) => (
    onChange({ defaults, labels: labels.map((label) => (label.id === id ? { ...label, ...changed } : label)) })
  );
  const options = labels.map(({ id, name }) => ({ value: id, label: name }));
  // The rows follow the keys of the given defaults, in their order.
  const rows: FormRows<Defaults> = (Object.keys(defaults) as (keyof Defaults)[]).map((kind) => (
    {
      label: KINDS[kind],
      line: [{ control: 'choice', field: kind, label: t('{kind} default label', { kind: KINDS[kind] }), options, idle: UNUSED[kind] }],
    }
  ));
  return (
    <>
      <p className="mv-hint">{t('New projects begin with these labels.')}</p>
      <div className="preference-list is-double">
        {labels.map(({ id, name, color }) => (
          <div key={id}>
            <ColorPicker label={t('{name} colour', { name })} value={color} onCommit={(chosen) => change(id, { color: chosen })} />
            <TextField label={t('Label name')} hideLabel value={name} onChange={({ target }) => change(id, { name: target.value })} />
          </div>
        ))}
      </div>
      <h3 className="mv-label">{t('Label defaults')}</h3>
      <Form rows={rows} values={defaults} onChange={(changed) => onChange({ labels, defaults: changed })} />
    </>
  );
}
