import { t } from '../../../packages/app-core/i18n/translator';
import type { Graphic } from '../../../src/core/model/graphics';
import type { LayerEdge } from '../../model/titles/alignment';
import { alignLayers, distributeLayers } from '../../model/titles/alignment';
import type { Arrangement } from '../../model/titles/layerTree';
import { adjacentLayerId, arrangeLayer } from '../../model/titles/layerTree';
import { editedTitle } from '../core/commands/subjects';
import type { CommandHandler, Commands } from '../core/registry/commands';
import { opensDialog } from '../core/registry/commands';
import { mutate } from '../core/store/edits';
import { toast } from '../core/store/notices';
import { setSelection } from '../core/store/selection';
import { getState } from '../core/store/store';

/** One step on that title, with the ids of its selected layers. */
const edits = (label: string, edit: (graphic: Graphic, layerIds: readonly string[]) => void): CommandHandler => ({
  run: () => {
    const { layerIds } = getState().selection;
    const id = editedTitle();
    mutate(label, ({ graphics }) => {
      const graphic = graphics[id];
      if (graphic && layerIds.length) edit(graphic, layerIds);
    });
  },
});

const aligns = (edge: LayerEdge): CommandHandler => edits(t('Align'), (graphic, layerIds) => alignLayers(graphic, layerIds, edge));
const arranges = (where: Arrangement): CommandHandler => edits(t('Arrange'), (graphic, [first]) => arrangeLayer(graphic, first!, where));
const addsLayer = (kind: string): CommandHandler => opensDialog('new-graphic-layer', { kind });

const selects = (step: 'next' | 'previous'): CommandHandler => ({
  run: () => {
    const { project: { graphics }, selection } = getState();
    const graphic = graphics[editedTitle()];
    const id = graphic && adjacentLayerId(graphic, selection.layerIds[0], step);
    if (id !== undefined) setSelection({ layerIds: [id] });
  },
});

export default {
  'graphics.newLayer.text': addsLayer('text'),
  'graphics.newLayer.verticalText': addsLayer('verticalText'),
  'graphics.newLayer.rectangle': addsLayer('rectangle'),
  'graphics.newLayer.ellipse': addsLayer('ellipse'),
  'graphics.newLayer.polygon': addsLayer('polygon'),
  'graphics.newLayer.fromFile': addsLayer('fromFile'),
  'graphics.align.left': aligns('left'),
  'graphics.align.centerH': aligns('center-h'),
  'graphics.align.right': aligns('right'),
  'graphics.align.top': aligns('top'),
  'graphics.align.centerV': aligns('center-v'),
  'graphics.align.bottom': aligns('bottom'),
  'graphics.distribute.horizontal': edits(t('Distribute'), (graphic, layerIds) => distributeLayers(graphic, layerIds, 'horizontal')),
  'graphics.distribute.vertical': edits(t('Distribute'), (graphic, layerIds) => distributeLayers(graphic, layerIds, 'vertical')),
  'graphics.arrange.bringToFront': arranges('front'),
  'graphics.arrange.bringForward': arranges('forward'),
  'graphics.arrange.sendBackward': arranges('backward'),
  'graphics.arrange.sendToBack': arranges('back'),
  'graphics.select.nextLayer': selects('next'),
  'graphics.select.previousLayer': selects('previous'),
  'graphics.upgradeToNewTitle': { run: () => toast('info', t('Legacy titles are already read as graphic documents.')) },
  'graphics.replaceFontsInProject': opensDialog('replace-fonts'),
  'graphics.installMotionGraphicsTemplate': opensDialog('install-graphics-template'),
  'graphics.exportMotionGraphicsTemplate': opensDialog('export-graphics-template'),
  'graphics.createMasterTextStyle': opensDialog('create-text-style'),
} satisfies Commands;
