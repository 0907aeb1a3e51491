import { t } from '../../../../packages/app-core/i18n/translator';
import { nameOfKey, printedOn } from './keyNames';

/** A key with its modifiers, as "Ctrl+Shift+S": modifiers in this order, letters in capitals. */
const MODIFIERS = ['Ctrl', 'Meta', 'Alt', 'Shift'] as const;
type Modifier = (typeof MODIFIERS)[number];

/** "meta" is a held Meta key, which reaches the same bindings as Control. */
const MODIFIER_WORDS: Readonly<Record<string, Modifier>> = {
  ctrl: 'Ctrl', control: 'Ctrl', meta: 'Ctrl', cmd: 'Meta', command: 'Meta', alt: 'Alt', option: 'Alt', shift: 'Shift',
};

export interface Chord {
  modifiers: Modifier[];
  /** Empty for modifiers alone. */
  key: string;
}

/** Takes apart a chord in any order and any case. The last key counts. */
export function parseChord(text: string): Chord {
  const held = new Set<Modifier>();
  let key = '';
  for (const part of text.split('+').map((word) => word.trim())) {
    const modifier = MODIFIER_WORDS[part.toLowerCase()];
    if (modifier) held.add(modifier);
    else if (part) key = part.length === 1 ? part.toUpperCase() : part;
  }
  return { modifiers: MODIFIERS.filter((modifier) => held.has(modifier)), key };
}

const chordText = ({ modifiers, key }: Chord): string => [...modifiers, ...key ? [key] : []].join('+');

export const normalizeKeys = (text: string): string => chordText(parseChord(text));

/** The chord of a key press; empty while AltGr types a character. */
export function keysFromEvent(event: KeyboardEvent): string {
  if (event.getModifierState('AltGraph')) return '';
  const held = { Ctrl: event.ctrlKey, Meta: event.metaKey, Alt: event.altKey, Shift: event.shiftKey };
  return chordText({ modifiers: MODIFIERS.filter((modifier) => held[modifier]), key: nameOfKey(event) });
}

const SIGNS: Readonly<Record<string, string>> = { Meta: '⌘', ArrowLeft: '←', ArrowRight: '→', ArrowUp: '↑', ArrowDown: '↓' };

/** What stands on the keys. The empty placeholder tells a key from the command or the place that English calls the same. */
const KEY_NAMES: Readonly<Record<string, string>> = {
  Ctrl: t('Ctrl'), Shift: t('Shift'), Space: t('Space'), Enter: t('Enter'), Escape: t('Escape'), Backspace: t('Backspace'),
  Delete: t('Delete{key}', { key: null }), Insert: t('Insert{key}', { key: null }), Home: t('Home{key}', { key: null }), End: t('End{key}', { key: null }),
  PageUp: t('PageUp'), PageDown: t('PageDown'), ArrowLeft: t('ArrowLeft'), ArrowRight: t('ArrowRight'), ArrowUp: t('ArrowUp'), ArrowDown: t('ArrowDown'),
};

/** A part of a chord as it is called in the person's language, or as their keyboard has it. */
export const keyName = (part: string): string => KEY_NAMES[part] ?? printedOn(part);

/** A chord as menus show it. */
export const shortcutLabel = (chord = ''): string => normalizeKeys(chord).split('+').map((part) => SIGNS[part] ?? keyName(part)).join('+');
