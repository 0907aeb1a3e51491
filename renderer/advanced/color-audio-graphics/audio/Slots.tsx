/*
 * Draws the insert and send slots of a track in the mixer. Each slot is a select; a choice goes to
 * the mixer edits with the track's id and the slot's index, and the result comes back through the
 * `track` prop. An insert whose effect has parameters also gets a button for its dialog, and a
 * send that reaches a submix gets a level field.
 */
import { useState } from 'react';
import { t, translateValue } from '../../../../packages/app-core/i18n/translator';
import { AUDIO_EFFECTS, audioEffectById } from '../../../../src/core/catalogue/effectRegistry';
import type { Submix, Track } from '../../../../src/core/model/sequence';
import type { SelectOption } from '../../../ui';
import { classes, NumberField, SelectField } from '../../../ui';
import { FADER_MAX, FADER_MIN } from '../../core/state/sound';
import { followed } from '../../core/store/edits';
import { openDialog } from '../../core/store/windows';
import { sendLevelEdit, setInsert, setSend, SLOTS } from './mixerEdits';

const EMPTY: SelectOption = { value: '', label: '—' };

interface SlotMenuProps {
  label: string;
  /** Nothing for an empty slot, or one that holds what is gone. */
  chosen?: SelectOption;
  options(): readonly SelectOption[];
  /**
   * Gets the value of `EMPTY` when the dash is chosen, which clears the slot.
   */
  onChoose(value: string): void;
}

/** A list that is filled while it is used: a mixer of 50 tracks has 500. */
function SlotMenu({ label, chosen, options, onChoose }: SlotMenuProps) {
  // Set by pointer or focus, so the full list is there before a choice is made. Until then the
  // select holds one option, the chosen one or the dash, which is enough to show its value.
  const [isUsed, setUsed] = useState(false);
  const use = () => setUsed(true);
  return (
    <SelectField
      label={label} hideLabel size="sm" className={classes('mixer-slot', !chosen && 'is-empty')} value={chosen?.value ?? ''}
      options={isUsed ? [EMPTY, ...options()] : [chosen ?? EMPTY]}
      onPointerDown={use} onFocus={use} onBlur={({ currentTarget, relatedTarget }) => setUsed(currentTarget.contains(relatedTarget))}
      onChange={({ target }) => onChoose(target.value)}
    />
  );
}

/**
 * Shared by all insert slots and built at first use; the translated categories are then kept as
 * they are.
 */
let effects: readonly SelectOption[] | undefined;
const effectOptions = () => (effects ??= AUDIO_EFFECTS.map(({ id, name, category }) => ({ value: id, label: name, group: translateValue(category) })));

export function Inserts({ track: { id, name, inserts = [] } }: { track: Track }) {
  return (
    <div className="mixer-slots">
      {SLOTS.map((slot) => {
        // An empty slot and an effect id that the registry doesn't know both end without a
        // definition, so both show the dash and no settings button.
        const definition = audioEffectById(inserts[slot]?.effectId ?? '');
        return (
          <div key={slot} className={classes('mixer-insert', !definition && 'is-empty')}>
            <SlotMenu
              label={t('{name} insert {value}', { name, value: slot + 1 })} options={effectOptions}
              chosen={definition && { value: definition.id, label: definition.name }} onChoose={(effectId) => setInsert(id, slot, effectId)}
            />
            {definition && definition.params.length > 0 && (
              <button
                type="button" aria-label={t('Settings of {name}', { name: definition.name })} data-tip={t('Settings of {name}', { name: definition.name })}
                onClick={() => openDialog('track-insert', { trackId: id, slot })}
              >
                …
              </button>
            )}
          </div>
        );
      })}
    </div>
  );
}

export function Sends({ track: { id, name, sends = [] }, submixes }: { track: Track; submixes: readonly Submix[] }) {
  const options = () => submixes.map((submix) => ({ value: submix.id, label: submix.name }));
  return (
    <div className="mixer-slots">
      {SLOTS.map((slot) => {
        const send = sends[slot];
        const label = t('{name} send {value}', { name, value: slot + 1 });
        // Looked up among the present submixes: a send to one that is gone shows as empty and
        // without a level, though its record is still in the track.
        const chosen = options().find(({ value }) => value === send?.submixId);
        return (
          <div key={slot} className={classes('mixer-send', !chosen && 'is-empty')}>
            <SlotMenu label={label} chosen={chosen} options={options} onChoose={(submixId) => setSend(id, slot, submixId)} />
            {send && chosen && (
              <NumberField
                label={t('{label} level', { label })} value={send.level} min={FADER_MIN} max={FADER_MAX} step={0.5} precision={1} width={36}
                {...followed(t('Send Level'), sendLevelEdit(id, slot))}
              />
            )}
          </div>
        );
      })}
    </div>
  );
}
