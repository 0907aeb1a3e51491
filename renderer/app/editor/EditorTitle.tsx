/*
 * Shows the project's name between the back and help buttons, with a dot after it while there are
 * unsaved changes.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import { IconButton, ProductMark } from '../../ui';
import { useStore } from '../store/useStore';

/** The title row, by which the window is moved. */
export function EditorTitle({ onBack, onHelp }: { onBack(): void; onHelp(): void }) {
  const name = useStore((state) => state.project?.name ?? '');
  // A project without a path has never been saved. It gets the "not saved yet" text whether or not
  // it is dirty, so the dot appears only for one that has a file.
  const saved = useStore((state) => state.path !== null);
  const dirty = useStore((state) => state.dirty);
  return (
    <header className="mv-titlebar editor-title">
      <IconButton icon="back" label={t('Back to projects (Alt+Left)')} onClick={onBack} />
      <ProductMark />
      <span className="editor-project mv-cut mv-told" dir={saved ? 'auto' : undefined}>
        {saved ? `${name}${dirty ? ' •' : ''}` : t('{name}, not saved yet', { name })}
      </span>
      <IconButton icon="help" label={t('Help (F1)')} onClick={onHelp} />
    </header>
  );
}
