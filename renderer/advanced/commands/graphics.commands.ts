import { t } from '../../../packages/app-core/i18n/translator';
import type { Graphic } from '../../../src/core/model/graphics';
import { isSame } from '../../model/store/isSame';
import type { LayerEdge, SeenTitle } from '../../model/titles/alignment';
import { alignLayers, distributeLayers } from '../../model/titles/alignment';
import type { Arrangement } from '../../model/titles/layerTree';
import { adjacentLayerId, arrangeLayer } from '../../model/titles/layerTree';
import { seenTitle } from '../../render/overlay/itemBox';
import { editedTitle, isTitleLocked, titleFrame, titleTime } from '../core/commands/subjects';
import type { CommandHandler, Commands } from '../core/registry/commands';
import { opensDialog } from '../core/registry/commands';
import { mutate } from '../core/store/edits';
import { toast } from '../core/store/notices';
import { setSelection } from '../core/store/selection';
import { getState } from '../core/store/store';

/** One step on that title, with the ids of its selected layers, unless they lie as wanted. A locked one stays as it is. */
const edits = (label: string, edit: (graphic: Graphic, layerIds: readonly string[], seen: SeenTitle) => void): CommandHandler => ({
  run: () => {
    const { selection: { layerIds }, project } = getState();
    const id = editedTitle();
    const shown = project.graphics[id];
    if (!shown || layerIds.length === 0 || isTitleLocked()) return;
    const seen = seenTitle(shown, titleTime(), titleFrame());
    mutate(label, ({ graphics }) => {
      edit(graphics[id]!, layerIds, seen);
      return !isSame(graphics[id], shown);
    });
  },
});

const aligns = (edge: LayerEdge): CommandHandler => edits(t('Align'), (graphic, layerIds, seen) => alignLayers(graphic, layerIds, edge, seen));
const distributes = (along: 'horizontal' | 'vertical'): CommandHandler =>
  edits(t('Distribute'), (graphic, layerIds, seen) => distributeLayers(graphic, layerIds, along, seen));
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
  'graphics.distribute.horizontal': distributes('horizontal'),
  'graphics.distribute.vertical': distributes('vertical'),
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
