import type { Graphic } from '../../../../src/core/model/graphics';
import { isTextKind } from '../../../model/titles/graphic';
import { flattenLayers } from '../../../model/titles/layerTree';
import { useApp } from '../../core/store/useApp';
import { AppearanceSection } from './AppearanceSection';
import { LayerList } from './LayerList';
import { PinSection, RollSection, StylesSection, TimeSection } from './MoreSections';
import { TextSection } from './TextSection';
import { TransformSection } from './TransformSection';

/** Everything that a title is made of. The sections below the list edit the first selected layer, else the front one. */
export function GraphicLayerEditor({ doc, fonts }: { doc: Graphic; fonts: readonly string[] }) {
  const layerIds = useApp(({ selection }) => selection.layerIds);
  const layers = flattenLayers(doc.layers);
  const layer = layers.find(({ id }) => layerIds.includes(id)) ?? layers[0];
  const place = layer && { graphicId: doc.id, layerId: layer.id };
  return (
    <div className="gfx-editor">
      <LayerList doc={doc} edited={layer} />
      {layer && place && (
        <>
          <TransformSection doc={doc} layer={layer} />
          {isTextKind(layer.kind) && <TextSection layer={layer} place={place} fonts={fonts} />}
          {!layer.children && (
            <>
              <AppearanceSection layer={layer} place={place} />
              <StylesSection layer={layer} place={place} />
              <PinSection layer={layer} place={place} />
            </>
          )}
          <TimeSection doc={doc} />
          <RollSection doc={doc} />
        </>
      )}
    </div>
  );
}
