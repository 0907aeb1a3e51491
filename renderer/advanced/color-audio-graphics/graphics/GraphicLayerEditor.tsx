/*
 * Puts together the editor of one title: its list of layers, the sections for one layer, and the
 * settings of the title as a whole. The selection in the store decides which layer the sections
 * edit, and the same layer is passed to the list as `edited`, so that both agree. Values go down
 * as separate props with a stable `place`, so that memoized sections can skip changes that aren't
 * theirs.
 */
import { useMemo } from 'react';
import type { Graphic, GraphicLayer } from '../../../../src/core/model/graphics';
import { isTextKind } from '../../../model/titles/graphic';
import { flattenLayers } from '../../../model/titles/layerTree';
import { Lockable } from '../../controls';
import { useDeleteLayers } from '../../core/commands/deleteLayers';
import { editedTitleClip } from '../../core/commands/subjects';
import { useApp } from '../../core/store/useApp';
import { AppearanceSection } from './AppearanceSection';
import { LayerList } from './LayerList';
import { PinSection, RollSection, StylesSection, TimeSection } from './MoreSections';
import { TextSection } from './TextSection';
import { TransformSection } from './TransformSection';

/** What is set of one layer. Each section is drawn again only for its own part: a hand that drags changes the layer with every frame. */
function LayerSections({ doc: { id: graphicId }, layer, fonts }: { doc: Graphic; layer: GraphicLayer; fonts: readonly string[] }) {
  const { id: layerId, kind, children, text, textStyle, appearance, styleId, responsive } = layer;
  // A fresh object on each render would defeat the `memo` of sections such as AppearanceSection,
  // which compare props by identity.
  const place = useMemo(() => ({ graphicId, layerId }), [graphicId, layerId]);
  const { position, anchor, scale, lockAspect, rotation, opacity, keyframes } = layer;
  // A layer with children is a group: it has a transform, but no paint, style or pin of its own.
  // Vertical text doesn't count as aligned.
  return (
    <>
      <TransformSection
        place={place} isGroup={children !== undefined} isAligned={isTextKind(kind) && textStyle?.orientation !== 'vertical'}
        {...{ position, anchor, scale, lockAspect, rotation, opacity, keyframes }}
      />
      {isTextKind(kind) && <TextSection place={place} text={text} textStyle={textStyle} fonts={fonts} />}
      {!children && (
        <>
          <AppearanceSection place={place} kind={kind} appearance={appearance} />
          <StylesSection place={place} styleId={styleId} />
          <PinSection place={place} responsive={responsive} />
        </>
      )}
    </>
  );
}

/** Everything that a title is made of. The sections below the list edit the first selected layer, else the front one. */
export function GraphicLayerEditor({ doc, fonts }: { doc: Graphic; fonts: readonly string[] }) {
  const layerIds = useApp(({ selection }) => selection.layerIds);
  const clipId = useApp((state) => editedTitleClip(state)?.id);
  useDeleteLayers('essential-graphics');
  const layers = flattenLayers(doc.layers);
  // Searches in the order of the layers, not in that of the presses: with layers a, b, c and a
  // selection of c then b, it is b. A title without layers gives none, and then only the list is
  // drawn.
  const layer = layers.find(({ id }) => layerIds.includes(id)) ?? layers[0];
  return (
    <Lockable id={clipId} className="gfx-editor">
      <LayerList graphicId={doc.id} layers={doc.layers} edited={layer} />
      {layer && (
        <>
          <LayerSections doc={doc} layer={layer} fonts={fonts} />
          <TimeSection graphicId={doc.id} responsiveTime={doc.responsiveTime} />
          <RollSection graphicId={doc.id} roll={doc.roll} />
        </>
      )}
    </Lockable>
  );
}
