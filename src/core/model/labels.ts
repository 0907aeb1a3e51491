/*
 * Sets out the colour labels that new projects start with. They are built by a function handed to
 * `lazyTable`, so `t` translates the names when that function runs. Project settings copy each
 * label, which keeps edits to a project's own labels out of this table.
 */
import { lazyTable } from '../../../packages/app-core/i18n/lazyTable';
import { t } from '../../../packages/app-core/i18n/translator';

export interface ColorLabel {
  id: string;
  name: string;
  color: string;
}

/**
 * The ids tie in with `labelDefaults` of the project settings, where 'violet' stands for media, so
 * changing one here breaks that match.
 */
export const DEFAULT_LABELS = lazyTable((): ColorLabel[] => [
  { id: 'violet', name: t('Violet'), color: '#9b8ec4' },
  { id: 'iris', name: t('Iris'), color: '#8a8ad1' },
  { id: 'caribbean', name: t('Caribbean'), color: '#56b1a9' },
  { id: 'lavender', name: t('Lavender'), color: '#b89bd0' },
  { id: 'cerulean', name: t('Cerulean'), color: '#6fa8dc' },
  { id: 'forest', name: t('Forest'), color: '#6a9a62' },
  { id: 'rose', name: t('Rose'), color: '#d58fa6' },
  { id: 'mango', name: t('Mango'), color: '#d2a24c' },
  { id: 'purple', name: t('Purple'), color: '#8e6fb5' },
  { id: 'blue', name: t('Blue'), color: '#4f7fc4' },
  { id: 'teal', name: t('Teal'), color: '#4c9c9c' },
  { id: 'magenta', name: t('Magenta'), color: '#b05c9c' },
  { id: 'tan', name: t('Tan'), color: '#b39a7a' },
  { id: 'green', name: t('Green'), color: '#58a05a' },
  { id: 'brown', name: t('Brown'), color: '#8a6a52' },
  { id: 'yellow', name: t('Yellow'), color: '#c7bf4e' },
]);
