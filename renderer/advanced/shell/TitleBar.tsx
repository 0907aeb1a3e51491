import type { ReactNode } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { EDITING_MODES } from '../../model/saving/editor';
import { Button, IconButton, ProductMark, SegmentedControl } from '../../ui';
import { useApp } from '../core/store/useApp';

export interface Ways {
  /** To the simple editor, with the project. */
  onSimple: () => void;
  /** To the home screen. */
  onBack: () => void;
  /** To the settings for updates. */
  onUpdates: () => void;
}

/** What the window around the editor gives it. */
export interface Surroundings extends Ways {
  /** How far exports are that were begun elsewhere. */
  exports?: ReactNode;
}

export function TitleBar({ onSimple, onBack, onUpdates }: Ways) {
  const name = useApp((state) => state.project.name);
  const dirty = useApp((state) => state.dirty);
  return (
    <header className="mv-titlebar advanced-title">
      <IconButton icon="back" label={t('Back to projects')} onClick={onBack} />
      <ProductMark />
      <span className="advanced-project mv-cut" dir="auto">{`${name}${dirty ? ' •' : ''}`}</span>
      <Button variant="ghost" icon="settings" onClick={onUpdates}>{t('Settings')}</Button>
      <SegmentedControl label={t('Editing mode')} options={EDITING_MODES} value="advanced" onChange={(mode) => { if (mode === 'simple') onSimple(); }} />
    </header>
  );
}
