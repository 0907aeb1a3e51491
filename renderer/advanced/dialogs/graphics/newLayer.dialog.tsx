import { t } from '../../../../packages/app-core/i18n/translator';
import type { GraphicLayer, GraphicLayerKind } from '../../../../src/core/model/graphics';
import { secondsToFrames } from '../../../../src/core/time/rational';
import { titleName } from '../../../model/simple/titles/simpleText';
import { clipEnd } from '../../../model/timeline/lookup';
import { centred, createLayer, isTextKind } from '../../../model/titles/graphic';
import { insertLayer } from '../../../model/titles/layerTree';
import { addTitleItem } from '../../../model/titles/placeTitle';
import { formDialog } from '../../controls';
import { addTitle, titleOf } from '../../core/commands/addTitle';
import { workOn } from '../../core/commands/laterWork';
import { pictureLayer } from '../../core/commands/pictureLayer';
import { editedTitle, editedTitleClip, isTitleLocked } from '../../core/commands/subjects';
import { targetBin } from '../../core/project/targetBin';
import type { DialogViews } from '../../core/registry/dialogs';
import { activeSequence, mutate } from '../../core/store/edits';
import { setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';

interface NewLayer extends Required<Pick<GraphicLayer, 'kind' | 'name' | 'text' | 'polygonSides' | 'filePath'>> {
  /** The frame that the layer is for. */
  frame: { width: number; height: number };
  /** Id of the title that it joins. Empty: it begins one. */
  graphicId: string;
}

/** By the last part of the command: what it makes, and its name at first. */
const KINDS: Readonly<Record<string, [kind: GraphicLayerKind, name: string]>> = {
  text: ['text', t('Text')],
  verticalText: ['vertical-text', t('Vertical Text')],
  rectangle: ['rectangle', t('Rectangle')],
  ellipse: ['ellipse', t('Ellipse')],
  polygon: ['polygon', t('Polygon')],
  fromFile: ['file', t('Image')],
};

/**
 * The title that a new layer joins: the one that is edited. One that isn't seen at the playhead takes only what is asked for
 * among its own layers: elsewhere, nobody would find the layer again.
 */
function joinedTitle(isAskedThere: boolean): string {
  const { playhead } = getState();
  const clip = editedTitleClip();
  return !clip || isAskedThere || (clip.start <= playhead && playhead < clipEnd(clip)) ? editedTitle() : '';
}

/** A title with words is called by them. */
const nameOf = ({ text }: GraphicLayer): string => text === undefined ? t('Graphic') : titleName(text);

/** Keeps a title in its bin, for a sequence that has no track to show it on. Answers its id. */
function keepTitle(layer: GraphicLayer): string {
  let documentId = '';
  mutate(t('New Graphic Layer'), (project, sequence) => {
    const { frameWidth, frameHeight, timebase } = sequence!.settings;
    const title = titleOf(layer)(frameWidth, frameHeight);
    documentId = title.id;
    addTitleItem(project, title, { name: nameOf(layer), duration: secondsToFrames(5, timebase), timebase, binId: targetBin(project) });
  });
  return documentId;
}

/** Puts a layer in front of a title, or begins one with it where there is none. */
function addLayer(layer: GraphicLayer, graphicId: string): void {
  if (getState().project.graphics[graphicId]) mutate(t('New Graphic Layer'), ({ graphics }) => insertLayer(graphics[graphicId]!, layer));
  else if (addTitle(t('New Graphic Layer'), titleOf(layer), { name: nameOf(layer) }) === null) set({ graphicsTarget: { clipId: '', documentId: keepTitle(layer) } });
  setSelection({ layerIds: [layer.id] });
}

const addPicture = ({ filePath, frame, name, graphicId }: NewLayer) => workOn('new-graphic-layer', async (place) => {
  const layer = await pictureLayer(filePath, frame);
  if (place.isOpen()) addLayer({ ...layer, name }, graphicId);
});

export default {
  'new-graphic-layer': formDialog<NewLayer>({
    title: t('New Layer'),
    subject: ({ kind, name }) => (kind === 'vertical-text' ? t('Vertical Text') : name),
    values({ kind: wanted, layerId }) {
      const settings = activeSequence()?.settings;
      if (!settings) return t('Open a sequence first.');
      const graphicId = joinedTitle(layerId !== undefined);
      if (graphicId && isTitleLocked()) return t('This track is locked. Unlock it first.');
      const [kind, name] = KINDS[String(wanted)] ?? KINDS.text!;
      const { frameWidth: width, frameHeight: height } = settings;
      return { kind, name, text: t('New Text Layer'), polygonSides: 5, filePath: '', frame: { width, height }, graphicId };
    },
    rows: ({ kind }) => [
      // First, since one types the words at once.
      { control: 'text', field: 'text', label: t('Text'), shown: () => isTextKind(kind) },
      { control: 'text', field: 'name', label: t('Name') },
      { control: 'number', field: 'polygonSides', label: t('Sides'), min: 3, max: 64, precision: 0, shown: () => kind === 'polygon' },
      {
        control: 'path', field: 'filePath', label: t('File'), placeholder: t('Choose an image'), shown: () => kind === 'file',
        browse: { kind: 'file', title: t('New Layer from File'), filters: [{ name: t('Images'), extensions: ['png', 'jpg', 'jpeg', 'tif', 'tiff', 'webp'] }] },
      },
    ],
    confirm(values) {
      const { kind, name, text, polygonSides, filePath, graphicId } = values;
      if (filePath) void addPicture(values);
      else addLayer(centred(createLayer(kind, { name, ...isTextKind(kind) && { text }, ...kind === 'polygon' && { polygonSides } })), graphicId);
    },
  }),
} satisfies DialogViews;
