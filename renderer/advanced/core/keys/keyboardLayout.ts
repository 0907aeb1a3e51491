import { t } from '../../../../packages/app-core/i18n/translator';

export interface KeyBinding {
  commandId: string;
  /** The chord, such as "Ctrl+Shift+S". */
  keys: string;
  /** A panel in which alone it holds. Absent: the whole application. */
  scope?: string;
}

/** A named set of key bindings. The order decides between two that share a chord. */
export interface KeyboardLayout {
  id: string;
  name: string;
  /** False once anything was changed. */
  builtIn: boolean;
  bindings: KeyBinding[];
}

export const DEFAULT_KEYBOARD_LAYOUT: KeyboardLayout = {
  id: 'corvel-default',
  name: t('Movri Video Editor default'),
  builtIn: true,
  bindings: [],
};
