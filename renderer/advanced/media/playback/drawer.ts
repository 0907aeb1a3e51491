import type { Drawer } from '../../../media/frames/canvasScreen';
import type { RendererChoice } from '../../../model/housekeeping/renderer';
import { effectiveRenderer } from '../../../model/housekeeping/renderer';
import { GpuCompositor } from '../../../render/compositor';
import type { AppState } from '../../core/store/appState';
import { getState } from '../../core/store/store';
import { SoftwareDrawer } from './softwareDrawer';

/** Milliseconds without a monitor in sight after which the graphics memory is given back. */
const PATIENCE_MS = 30_000;

let current: { choice: RendererChoice; pictureBytes: number; drawer: OpenDrawer } | undefined;
let users = 0;
let resting: ReturnType<typeof setTimeout> | undefined;
const listeners = new Set<() => void>();

/** Which renderer the open project's monitors have. */
export const chosenRenderer = ({ project, prefs }: AppState): RendererChoice => effectiveRenderer(project.settings, prefs);

/** Of graphics memory for pictures that no frame needs at the moment: an eighth of the budget. The rest is for drawing. */
const pictureBytesOf = ({ prefs }: AppState): number => prefs.graphics.vramBudgetMb * 2 ** 17;

export interface OpenDrawer extends Drawer {
  dispose(): void;
}

/** One of its own, for whoever draws apart from the monitors. Fails, in words for people, where the graphics card can't be used. */
export function openDrawer(choice: RendererChoice, onRestored?: () => void): OpenDrawer {
  if (choice === 'software') return new SoftwareDrawer();
  const compositor = new GpuCompositor(new OffscreenCanvas(2, 2), pictureBytesOf(getState()));
  compositor.onRestored = onRestored;
  return compositor;
}

function close(): void {
  current?.drawer.dispose();
  current = undefined;
}

/** What draws all monitors and scopes. Fails, in words for people, where the graphics card can't be used. */
export function monitorDrawer(): Drawer {
  const choice = chosenRenderer(getState());
  const pictureBytes = pictureBytesOf(getState());
  if (current?.choice !== choice || current.pictureBytes !== pictureBytes) close();
  current ??= { choice, pictureBytes, drawer: openDrawer(choice, () => { for (const listener of listeners) listener(); }) };
  return current.drawer;
}

/** Keeps the drawer ready until the answer is called. The listener hears when a lost graphics card is back. */
export function holdDrawer(onRestored: () => void): () => void {
  users += 1;
  listeners.add(onRestored);
  clearTimeout(resting);
  return () => {
    if (!listeners.delete(onRestored)) return;
    users -= 1;
    if (users === 0) resting = setTimeout(close, PATIENCE_MS);
  };
}
