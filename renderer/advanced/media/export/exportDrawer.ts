import { t } from '../../../../packages/app-core/i18n/translator';
import type { FrameGraph } from '../../../../src/core/model/frameGraph';
import type { RendererChoice } from '../../../model/housekeeping/renderer';
import type { RenderOptions } from '../../../render/compositor';
import { hasWebGl2 } from '../../../render/gpu/gpuName';
import { leftOutInSoftware } from '../../../render/software/leftOut';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import type { OpenDrawer } from '../playback/drawer';
import { chosenRenderer, openDrawer } from '../playback/drawer';
import { SoftwareDrawer } from '../playback/softwareDrawer';

/** Whoever exports without the graphics card hears once what his films lack. */
let isTold = false;

function tellLeftOut(graph: FrameGraph): void {
  const names = isTold ? [] : leftOutInSoftware(graph);
  if (names.length === 0) return;
  isTold = true;
  toast('warning', t('Software renderer: some effects are skipped.'), names.join(', '));
}

class TellingDrawer extends SoftwareDrawer {
  override image(graph: FrameGraph, options: RenderOptions): Promise<ImageData> {
    tellLeftOut(graph);
    return super.image(graph, options);
  }
}

/** Which renderer draws films and stills of the open project. Where the graphics card can't be used, the processor stands in. */
export const exportRenderer = (): RendererChoice => (hasWebGl2() ? chosenRenderer(getState()) : 'software');

/** Draws one export. */
export const exportDrawer = (renderer: RendererChoice): OpenDrawer => (renderer === 'software' ? new TellingDrawer() : openDrawer(renderer));
