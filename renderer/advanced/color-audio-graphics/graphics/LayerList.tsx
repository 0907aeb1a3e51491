/*
 * Shows a title's top layers as rows, with tools to add, group and ungroup them. Edits go to the
 * title through `mutate`, while the selection lives in the store, where the sections below the
 * list read it too. New layers and new groups are therefore selected only after their edit has
 * succeeded.
 */
import { memo } from 'react';
import type { MouseEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { GraphicLayer, GraphicLayerKind } from '../../../../src/core/model/graphics';
import { centred, createLayer, isTextKind } from '../../../model/titles/graphic';
import type { Arrangement } from '../../../model/titles/layerTree';
import { arrangeLayer, groupLayers, insertLayer, presentLayers, removeLayers, ungroupLayer } from '../../../model/titles/layerTree';
import type { EditorIconName } from '../../../ui';
import { Button, classes, EditorIcon, Section } from '../../../ui';
import { typeInto } from '../../core/commands/addTitle';
import { useSelectAll } from '../../core/keys/useSelectAll';
import { mutate } from '../../core/store/edits';
import { setSelection } from '../../core/store/selection';
import { useApp } from '../../core/store/useApp';
import { openContextMenu } from '../../core/store/windows';
import { addPicture } from './addPicture';
import { ToolButton } from './controls';
import { layerEdit, titleEdit } from './layerEdits';

/**
 * One button each in NewLayerTools: `kind` is taken out, and the rest is spread as the button's
 * props.
 */
const NEW_LAYERS: readonly { kind: GraphicLayerKind; icon: EditorIconName; label: string }[] = [
  { kind: 'text', icon: 'type', label: t('+ Text') },
  { kind: 'vertical-text', icon: 'vertical-type', label: t('+ Vertical Text') },
  { kind: 'rectangle', icon: 'rectangle', label: t('+ Rectangle') },
  { kind: 'ellipse', icon: 'ellipse', label: t('+ Ellipse') },
  { kind: 'polygon', icon: 'polygon', label: t('+ Polygon') },
];

export function graphicLayerIconKind(kind: GraphicLayerKind): 'group' | 'text' | 'shape' {
  if (kind === 'group') return 'group';
  // Whatever is neither group nor text counts as a shape, pictures from a file included.
  return isTextKind(kind) ? 'text' : 'shape';
}

const selectLayer = (id: string): void => setSelection({ layerIds: [id] });

function addLayer(graphicId: string, kind: GraphicLayerKind): void {
  // Made before the edit, so that its id is at hand for selecting it and typing into it
  // afterwards.
  const layer = centred(createLayer(kind));
  // When nothing was added, the selection is left alone: the new id would point to no layer.
  if (!mutate(t('New Layer'), titleEdit(graphicId, (graphic) => insertLayer(graphic, layer)))) return;
  selectLayer(layer.id);
  if (isTextKind(kind)) typeInto(layer.id);
}

interface LayerRowProps extends Pick<GraphicLayer, 'id' | 'kind' | 'name' | 'visible'> {
  graphicId: string;
  isSelected: boolean;
}

/**
 * Takes the layer's fields one by one instead of the layer, so that `memo` can compare plain
 * values: moving or recolouring a layer doesn't change a row's props.
 */
const LayerRow = memo(({ graphicId, id, kind, name, visible, isSelected }: LayerRowProps) => {
  const selected = useApp(({ selection }) => selection.layerIds);
  const arrange = (where: Arrangement) => mutate(t('Arrange'), titleEdit(graphicId, (graphic) => arrangeLayer(graphic, id, where)));
  // A plain press selects this layer alone; with Ctrl, Cmd or Shift it is added or taken out. With
  // a and b selected, such a press on b leaves a, and one on c gives a, b, c. Shift selects no
  // range.
  const press = ({ ctrlKey, metaKey, shiftKey }: MouseEvent) => {
    if (!ctrlKey && !metaKey && !shiftKey) selectLayer(id);
    else setSelection({ layerIds: isSelected ? selected.filter((other) => other !== id) : [...selected, id] });
  };
  const openMenu = (event: MouseEvent) => {
    // The menu must open on a selection that contains its layer. A row that is already selected
    // keeps the others selected with it.
    if (!isSelected) selectLayer(id);
    openContextMenu('graphic-layer', event, { layerId: id });
  };
  // The eye flips the visibility found at the time of the edit, not the one that was drawn. The
  // arrows and the cross act on this row's layer alone, even when several are selected.
  return (
    <li className={classes('gfx-layer', isSelected && 'is-selected')} onContextMenu={openMenu}>
      <ToolButton
        icon={visible ? 'eye' : 'eye-off'} label={visible ? t('Hide') : t('Show')}
        onClick={() => mutate(t('Layer Visibility'), layerEdit({ graphicId, layerId: id }, (now) => { now.visible = !now.visible; }))}
      />
      <button
        type="button" className="gfx-layer__name" aria-pressed={isSelected} onClick={press}
        onDoubleClick={() => { if (isTextKind(kind)) typeInto(id); }}
      >
        <EditorIcon name={graphicLayerIconKind(kind)} size={13} />
        <span className="mv-cut" dir="auto">{name}</span>
      </button>
      <ToolButton icon="bring-forward" label={t('Bring Forward')} onClick={() => arrange('forward')} />
      <ToolButton icon="send-backward" label={t('Send Backward')} onClick={() => arrange('backward')} />
      <Button
        variant="ghost" size="sm" className="mv-btn--icon" aria-label={t('Delete')} tip={t('Delete')}
        onClick={() => mutate(t('Delete Layer'), titleEdit(graphicId, (graphic) => removeLayers(graphic, [id])))}
      >
        ×
      </Button>
    </li>
  );
});

const NewLayerTools = memo(({ graphicId }: { graphicId: string }) => (
  <div className="gfx-tools">
    <EditorIcon name="plus" size={10} />
    {NEW_LAYERS.map(({ kind, ...tool }) => <ToolButton key={kind} {...tool} onClick={() => addLayer(graphicId, kind)} />)}
    <ToolButton icon="file" label={t('+ From File…')} onClick={() => void addPicture(graphicId)} />
  </div>
));

/** What the title is made of, the front layer first. `edited`: the layer that the sections below change. */
export function LayerList({ graphicId, layers, edited }: { graphicId: string; layers: readonly GraphicLayer[]; edited?: GraphicLayer }) {
  const layerIds = useApp(({ selection }) => selection.layerIds);
  // Selects the rows of this list only; layers inside a group aren't among them.
  useSelectAll(['essential-graphics'], () => setSelection({ layerIds: layers.map(({ id }) => id) }));
  // In whatever order they were pressed, none may come to hide another in a group.
  const ids = presentLayers(layers, layerIds);
  const group = () => {
    // The group's id comes into being inside the edit and is carried out through this variable. It
    // may be read only after `mutate` has returned true.
    let groupId = '';
    const isDone = mutate(t('Group Layers'), titleEdit(graphicId, (graphic) => { groupId = groupLayers(graphic, ids).id; }));
    // Selecting the group also makes it the edited layer, so Ungroup becomes available at once.
    if (isDone) selectLayer(groupId);
  };
  // Group counts `ids`, not the raw selection, and needs two. Ungroup acts on the edited layer and
  // is disabled unless that is a group, which is why `edited!` holds when it is pressed.
  return (
    <Section title={t('Layers')} actions={<NewLayerTools graphicId={graphicId} />}>
      <ul>
        {layers.map(({ id, kind, name, visible }) => <LayerRow key={id} {...{ graphicId, id, kind, name, visible }} isSelected={layerIds.includes(id)} />)}
      </ul>
      <div className="gfx-tools">
        <Button variant="ghost" size="sm" disabled={ids.length < 2} onClick={group}>{t('Group')}</Button>
        <Button
          variant="ghost" size="sm" disabled={edited?.kind !== 'group'}
          onClick={() => mutate(t('Ungroup'), titleEdit(graphicId, (graphic) => ungroupLayer(graphic, edited!.id)))}
        >
          {t('Ungroup')}
        </Button>
      </div>
    </Section>
  );
}
