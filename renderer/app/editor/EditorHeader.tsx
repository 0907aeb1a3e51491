/*
 * Draws the bar above the film: undo and redo, a summary of the film, the mode switch, the shape
 * list, a menu and the export button. What it shows is read from the store, so a change made
 * elsewhere appears here without passing through props. Undo, redo and saving go straight to the
 * store, while shape changes, dialogs, collecting and exporting are handed to the parent through
 * callbacks. The parts that use the project assert that one is loaded, so the bar may only be
 * drawn while a film is open.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import { formatTime } from '../../bridge/formatTime';
import type { EditingMode } from '../../model/saving/editor';
import { EDITING_MODES } from '../../model/saving/editor';
import { seconds } from '../../model/simple/clips';
import { filmLength, mainTrack, seqOf } from '../../model/simple/lanes';
import { shapeOf, SHAPES } from '../../model/simple/project';
import { Button, IconButton, MenuButton, SegmentedControl, SelectField } from '../../ui';
import { SHAPE_CHOICES } from '../editing/shapes';
import { stopPlayback } from '../player/transport';
import { setMode } from '../shell/editors';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import type { ShapeChange } from './shapeChange';

interface EditorHeaderProps {
  onShape(change: ShapeChange): void;
  onCustomShape(): void;
  onExport(): void;
  onShortcuts(): void;
  onCollect(): void;
}

/** The film plays on, and whoever speaks goes on being recorded, for who presses the name of this editor. */
function changeMode(mode: EditingMode): void {
  if (mode === 'simple') return;
  stopPlayback();
  // The promise is deliberately not awaited: the switch goes on by itself after playback has been
  // stopped.
  void setMode(mode);
}

function UndoButtons() {
  // The label of the next step serves twice: an empty or absent one disables the button, and a
  // present one is named in its tip, so "Split" would give "Undo Split (Ctrl+Z)".
  const undo = useStore((state) => state.undoLabel);
  const redo = useStore((state) => state.redoLabel);
  return (
    <>
      <IconButton
        icon="undo" disabled={!undo} onClick={() => simpleStore.undo()}
        label={undo ? t('Undo {what} (Ctrl+Z)', { what: undo }) : t('Undo (Ctrl+Z)')}
      />
      <IconButton
        icon="redo" disabled={!redo} onClick={() => simpleStore.redo()}
        label={redo ? t('Redo {what} (Ctrl+Y)', { what: redo }) : t('Redo (Ctrl+Y)')}
      />
    </>
  );
}

/** How much there is of the film: changes with most edits, and alone. */
function Summary() {
  const sequence = useStore(({ project }) => seqOf(project!));
  // The length is that of the whole film, but the count below takes in the main track only: three
  // clips there and two titles on another track read as "3 clips". A length of 0 shows the empty
  // text instead.
  const length = filmLength(sequence);
  return (
    <span className="editor-summary mv-cut">
      {length > 0
        ? t('{length} long, {n, plural, one {# clip} other {# clips}}', {
          length: formatTime(seconds(sequence, length)), n: mainTrack(sequence).clips.length,
        })
        : t('Empty project')}
    </span>
  );
}

export function EditorHeader({ onShape, onCustomShape, onExport, onShortcuts, onCollect }: EditorHeaderProps) {
  // A film of length 0 can't be exported, so this both disables the export button and takes away
  // its primary look.
  const isEmpty = useStore(({ project }) => filmLength(seqOf(project!)) === 0);
  const { frameWidth, frameHeight } = useStore(({ project }) => seqOf(project!).settings);
  // The list's value is the project's own shape, so a pick shows only once the project has
  // changed. A 'custom' shape gets an extra entry with its size, for example "Custom, 1000 × 700",
  // because otherwise no option would match the value.
  const shape = useStore(({ project }) => shapeOf(project!));
  const pickShape = (value: string) => {
    // The cast only quiets the type checker: value can also be 'other', which is no shape. The
    // lookup then finds no size, and the dialog for a custom shape is opened instead of a change
    // being made.
    const size = SHAPES[value as keyof typeof SHAPES];
    if (size) onShape({ width: size.frameWidth, height: size.frameHeight, shape: value as keyof typeof SHAPES });
    else onCustomShape();
  };
  return (
    <div className="editor-head">
      <UndoButtons />
      <Summary />
      <SegmentedControl label={t('Editing mode')} options={EDITING_MODES} value="simple" onChange={changeMode} />
      <SelectField
        label={t('Video shape')} hideLabel value={shape} onChange={(event) => pickShape(event.target.value)}
        options={[
          ...SHAPE_CHOICES.map(({ id, name }) => ({ value: id, label: name })),
          ...shape === 'custom' ? [{ value: shape, label: t('Custom, {w} × {h}', { w: String(frameWidth), h: String(frameHeight) }) }] : [],
          { value: 'other', label: t('Custom…') },
        ]}
      />
      <MenuButton
        label={t('More')} items={[
          { label: t('Save'), icon: 'download', keys: t('Ctrl+S'), run: () => void simpleStore.save() },
          { label: t('Save as…'), icon: 'download', keys: t('Ctrl+Shift+S'), run: () => void simpleStore.save(true) },
          { label: t('Collect project…'), icon: 'folder', run: onCollect },
          null,
          { label: t('Keyboard shortcuts'), icon: 'help', keys: 'F1', run: onShortcuts },
        ]}
      />
      <Button
        icon="upload" variant={isEmpty ? 'secondary' : 'primary'} disabled={isEmpty}
        tip={t('Export video (Ctrl+E)')} onClick={onExport} data-coach="export"
      >
        {t('Export video…')}
      </Button>
    </div>
  );
}
