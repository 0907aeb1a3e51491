/*
 * Shows the project's name with a mark for unsaved changes, the File menu and the switch to the
 * simple editor. Menu entries run registered commands, while leaving the editor is left to the two
 * callbacks from outside.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { EDITING_MODES } from '../../../model/saving/editor';
import { IconButton, MenuButton, ProductMark, SegmentedControl } from '../../../ui';
import { commandRegistry, dispatch } from '../registry/commands';
import { useApp } from '../store/useApp';

/**
 * The `keys` here are only texts for the menu; the shell's own key table makes them work, so
 * change both together.
 */
const FILE_MENU = [
  { id: 'file.new.project', label: t('New Project…') },
  { id: 'file.openProject', label: t('Open Project…') },
  { id: 'file.closeProject', label: t('Close Project') },
  null,
  { id: 'file.save', label: t('Save'), keys: 'Ctrl+S' },
  { id: 'file.saveAs', label: t('Save As…'), keys: 'Ctrl+Shift+S' },
  null,
  { id: 'file.import', label: t('Import…'), keys: 'Ctrl+I' },
  null,
  { id: 'file.exit', label: t('Exit') },
];

/**
 * Handed through the shell unchanged to the title bar.
 */
export interface Ways {
  /** To the simple editor, with the project. */
  onSimple: () => void;
  /** To the home screen. */
  onBack: () => void;
}

/**
 * The menu looks its commands up at each render: an entry without a registered command becomes
 * false, and null stays null.
 */
export function TitleBar({ onSimple, onBack }: Ways) {
  const name = useApp((state) => state.project.name);
  const dirty = useApp((state) => state.dirty);
  return (
    <header className="mv-titlebar advanced-title">
      <IconButton icon="back" label={t('Back to projects')} onClick={onBack} />
      <ProductMark />
      <span className="advanced-project mv-cut" dir="auto">{`${name}${dirty ? ' •' : ''}`}</span>
      <MenuButton
        label={t('File')}
        items={FILE_MENU.map((item) => item && commandRegistry.get(item.id) !== undefined && { ...item, run: () => void dispatch(item.id) })}
      >
        {t('File')}
      </MenuButton>
      <SegmentedControl label={t('Editing mode')} options={EDITING_MODES} value="advanced" onChange={(mode) => { if (mode === 'simple') onSimple(); }} />
    </header>
  );
}
