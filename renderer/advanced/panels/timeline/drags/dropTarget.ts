import type { DragEvent } from 'react';
import { isProjectFile } from '../../../../../src/core/project/endings';
import { createTrack } from '../../../../../src/core/model/sequence';
import { pathForFile } from '../../../../bridge/files';
import type { DragData } from '../../../../ui';
import { EdgeScroll } from '../../../../ui';
import { editAndSelect } from '../../../core/commands/editSequence';
import type { DragValues } from '../../../core/dragData';
import { dragDataOf } from '../../../core/dragData';
import { getState } from '../../../core/store/store';
import type { TrackRow } from '../rows';
import { rowAt, rowsHeight } from '../rows';
import type { Scene } from '../scene';
import { Lanes, presentScene } from '../scene';
import { stage } from '../stage';
import { showSnap } from '../view';
import { planDrop } from './dropPlans';
import type { Plan } from './plan';
import { preview } from './plan';
import { STILL } from './useClipDrag';

/** Below all others, sounds get a track of their own. */
const NEW_ROW: TrackRow = { kind: 'audio', track: createTrack('audio', 0, { id: 'new' }), top: 0, height: 0 };

interface Offer {
  scene: Scene;
  plan: Plan;
}

/** Files from outside have no paths before they are dropped. The window takes those that land beside the tracks, and opens projects. */
const isFromOutside = ({ types }: DataTransfer): boolean => types.includes('Files');

function dataOf(dataTransfer: DataTransfer): DragData<DragValues> | undefined {
  if (!isFromOutside(dataTransfer)) return dragDataOf(dataTransfer);
  const files = [...dataTransfer.files];
  return files.some(({ name }) => isProjectFile(name)) ? undefined : { kind: 'files', value: files.map(pathForFile).filter(Boolean) };
}

function offerFor({ dataTransfer, currentTarget, clientX, clientY, ctrlKey, metaKey }: DragEvent<HTMLElement>): Offer | undefined {
  const lanes = new Lanes(currentTarget);
  const data = dataOf(dataTransfer);
  const scene = data && presentScene();
  const { x, y } = lanes.place({ x: clientX, y: clientY });
  const row = scene && x >= 0 ? rowAt(scene.rows, y) ?? (y >= rowsHeight(scene.rows) ? NEW_ROW : undefined) : undefined;
  if (!scene || !row || row.kind === 'caption') return undefined;
  const plan = planDrop(scene, data!, { row, frame: lanes.frame(clientX), isInserting: ctrlKey || metaKey });
  return plan && { scene, plan };
}

/** Lets things from other panels, and files from outside, be dropped on the tracks, and shows what would come of it. */
export function dropTarget() {
  let shown: { key: string; on: unknown } | undefined;
  let edge: EdgeScroll | undefined;

  const clear = () => {
    edge?.stop();
    [shown, edge] = [undefined, undefined];
    stage.set({ drag: null });
    showSnap(null);
  };

  const follow = (event: DragEvent<HTMLElement>) => {
    if (!dataOf(event.dataTransfer)) return;
    event.preventDefault();
    edge ??= new EdgeScroll(new Lanes(event.currentTarget).scrolled, STILL, () => { shown = undefined; });
    edge.follow({ x: event.clientX, y: event.clientY }, true);
    const offer = offerFor(event);
    const { project } = getState();
    if (!offer) {
      if (shown) stage.set({ drag: null });
      shown = undefined;
    } else if (shown?.key !== offer.plan.key || shown.on !== project) {
      shown = { key: offer.plan.key, on: project };
      stage.set({ drag: preview(offer.scene, offer.plan).view });
    }
    showSnap(offer?.plan.snapped ?? null);
    // What can't land here is let go of all the same: only then it can be told why.
    event.dataTransfer.dropEffect = offer || isFromOutside(event.dataTransfer) ? 'copy' : 'none';
  };

  return {
    // Entering an element is a step of the way too: a drop right after it is refused unless it was taken.
    onDragEnter: follow,
    onDragOver: follow,
    onDragLeave({ currentTarget, relatedTarget }: DragEvent<HTMLElement>) {
      if (!(relatedTarget instanceof Node) || !currentTarget.contains(relatedTarget)) clear();
    },
    onDrop(event: DragEvent<HTMLElement>) {
      const offer = offerFor(event);
      clear();
      if (offer || dragDataOf(event.dataTransfer)) event.preventDefault();
      if (offer?.plan.carryOut) offer.plan.carryOut();
      else if (offer) editAndSelect(offer.plan.label, offer.plan.edit);
    },
  };
}
