/*
 * Draws a keyboard on which each key shows the command it runs under the chosen modifiers, and
 * names all commands of a key once it is picked. The modifiers select a map from key to command
 * ids, and both the caps and the panel below read from that map through commandsOf. It only reads
 * the layout; nothing here changes a binding.
 */
import { useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { classes, SegmentedControl } from '../../../ui';
import { commandById } from '../../core/commands/catalogue/catalogue';
import { keyName } from '../../core/keys/chords';
import type { KeyboardLayout } from '../../core/keys/keyboardLayout';
import { bindingsAfterModifiers, commandPath, formatKeys } from './shortcutGroups';

/**
 * The values are joined with plus signs because the component splits them there again. The empty
 * one stands for no modifier.
 */
const modifierCombos = [
  '', 'Ctrl', 'Shift', 'Alt', 'Ctrl+Shift', 'Ctrl+Alt', 'Shift+Alt', 'Ctrl+Shift+Alt',
].map((value) => ({ value, label: value ? formatKeys(value) : t('No modifier') }));

/**
 * Each row is split at its spaces, so a cap's name can't contain one. The names are in lower case
 * and, apart from the arrows, serve directly to look up the bindings.
 */
const keyboardRows = [
  'escape f1 f2 f3 f4 f5 f6 f7 f8 f9 f10 f11 f12', '` 1 2 3 4 5 6 7 8 9 0 - = backspace', 'tab q w e r t y u i o p [ ] \\',
  'capslock a s d f g h j k l ; \' enter', 'shift z x c v b n m , . /', 'space left down up right home end pageup pagedown delete',
].map((row) => row.split(' '));

/** Of the keys that type nothing. */
const CAP_NAMES: Readonly<Record<string, string>> = {
  escape: t('escape'), backspace: t('backspace'), tab: t('tab{key}', { key: null }), capslock: t('capslock'), enter: t('enter'), shift: t('shift'),
  space: t('space'), left: t('left'), down: t('down'), up: t('up'), right: t('right'), home: t('home'), end: t('end'), pageup: t('pageup'),
  pagedown: t('pagedown'), delete: t('delete'),
};
/**
 * Caps without an entry are named by keyName from their upper-case form, so "v" is passed as "V".
 */
const nameOf = (cap: string): string => CAP_NAMES[cap] ?? keyName(cap.toUpperCase());

/**
 * The bindings know the arrows by longer names than the caps do. Without this step the four arrow
 * keys would look unassigned.
 */
const ARROWS: Readonly<Record<string, string>> = { left: 'arrowleft', down: 'arrowdown', up: 'arrowup', right: 'arrowright' };

/** The keyboard, with what each key does. */
export function KeyboardMap({ layout }: { layout: KeyboardLayout }) {
  const [modifiers, setModifiers] = useState('');
  // Kept when the modifiers change, so the panel then tells what the same key does under the new
  // combination.
  const [chosen, setChosen] = useState<string | null>(null);
  // Splitting an empty text gives one empty part, which the filter drops. "Ctrl+Shift" gives the
  // two parts Ctrl and Shift.
  const bindings = bindingsAfterModifiers(layout, modifiers.split('+').filter(Boolean));
  // Shift is a modifier here and so has no commands of its own. A key that isn't in the map gives
  // an empty list, never undefined.
  const commandsOf = (cap: string) => (cap === 'shift' ? [] : bindings.get(ARROWS[cap] ?? cap) ?? []);
  // With Shift+Alt held and 0 picked, this is formatted from "Shift+Alt+0". It is computed even
  // when no key is picked, but shown only once one is.
  const chord = formatKeys([modifiers, nameOf(chosen ?? '')].filter(Boolean).join('+'));
  return (
    <>
      <SegmentedControl label={t('Modifiers')} options={modifierCombos} value={modifiers} onChange={setModifiers} />
      <div className="keyboard-map">
        {keyboardRows.map((row, index) => (
          <div key={index}>
            {row.map((cap) => {
              // The cap has room for one label: with three commands it shows the first and "+2",
              // while the tooltip lists all three.
              const [first, ...others] = commandsOf(cap);
              return (
                <button
                  key={cap} type="button" className={classes(first && 'is-assigned', cap in CAP_NAMES && 'is-wide')} aria-pressed={cap === chosen}
                  data-tip={commandsOf(cap).map(commandPath).join('\n') || undefined} onClick={() => setChosen(cap)}
                >
                  <b className="mv-cut">{nameOf(cap)}</b>
                  {first && <span>{commandById(first)?.label ?? first}{others.length > 0 && ` +${others.length}`}</span>}
                </button>
              );
            })}
          </div>
        ))}
      </div>
      <div className="keyboard-map__chosen" aria-live="polite">
        {chosen === null && t('Pick a key to see what it runs.')}
        {chosen !== null && commandsOf(chosen).length === 0 && <p><kbd className="mv-kbd">{chord}</kbd> {t('is unassigned.')}</p>}
        {chosen !== null && commandsOf(chosen).map((id) => <p key={id}><kbd className="mv-kbd">{chord}</kbd> {commandPath(id)}</p>)}
      </div>
    </>
  );
}
