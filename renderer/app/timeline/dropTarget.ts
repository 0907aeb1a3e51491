import type { DragEvent } from 'react';
import { isProjectFile } from '../../../src/core/project/endings';
import { pathForFile } from '../../bridge/files';
import { isSoundOnly, trackEnd } from '../../model/simple/addItem';
import { mainIndexAt } from '../../model/simple/lanes';
import { around, EdgeScroll } from '../../ui';
import type { DragData } from '../editing/dragData';
import { dragDataOf } from '../editing/dragData';
import type { DragView } from './dragView';
import type { DropPlace } from './drops';
import { dropFiles, planDrop } from './drops';
import type { Plan } from './plan';
import { carryOut, filmAfter, placedSince } from './plan';
import type { Point, Scene } from './scene';
import { placeAt, presentScene, STILL } from './scene';

/** What is dragged over the timeline, and where it is. */
interface Carried extends Point {
  area: HTMLElement;
  /** Absent for files from outside. */
  data?: DragData;
  /** The cut on whose marker the pointer is. */
  cut?: number;
}

function carriedBy(event: DragEvent<HTMLElement>): Carried | undefined {
  const { dataTransfer, clientX, clientY, currentTarget } = event;
  const data = dragDataOf(dataTransfer);
  if (!data && !dataTransfer.types.includes('Files')) return undefined;
  const marker = around(event, '[data-cut]');
  return { area: currentTarget, x: clientX, y: clientY, data, cut: marker ? Number(marker.dataset.cut) : undefined };
}

/** What would happen if it were dropped now. Nothing where it can't land. */
interface Offer {
  scene: Scene;
  place: DropPlace;
  /** Absent for files, which have to be imported first. */
  plan?: Plan;
}

function offerFor({ area, data, cut, ...point }: Carried): Offer | undefined {
  const scene = presentScene();
  if (!scene) return undefined;
  const { frame, lane } = placeAt(scene, area, point);
  if (!lane) return undefined;
  const place = { lane, frame, cut };
  if (!data || data.kind === 'path') return { scene, place };
  const plan = planDrop(scene.project, scene.magnet, data, place);
  return plan && { scene, place, plan };
}

/** Where media that is dropped on the main lane will begin. Sounds go to a lane of their own. */
function insertedAt({ project, magnet: { sequence } }: Scene, { lane, frame }: DropPlace, data: DragData | undefined): number | undefined {
  const item = data?.kind === 'item' ? project.items[data.value] : undefined;
  if (lane.kind !== 'main' || lane.track.locked || (data && (!item || isSoundOnly(item)))) return undefined;
  return lane.track.clips[mainIndexAt(sequence, frame)]?.start ?? trackEnd(lane.track);
}

function viewOf({ scene: { project }, plan }: Offer, mark: number | undefined): DragView {
  const film = plan ? filmAfter(project, plan) : project;
  return {
    film,
    landing: placedSince(project, film),
    mark,
    line: mark === undefined ? plan?.snapped : undefined,
    takesCut: plan?.takesCut,
    takesClip: plan?.takesClip,
  };
}

/** Takes what is dragged over the lanes: things from the library, and files from outside. */
export function dropTarget(show: (view: DragView | null) => void) {
  let carried: Carried | undefined;
  let edge: EdgeScroll | undefined;
  /** What is shown, so that the same isn't worked out again. */
  let shown: { on: Scene['project']; key: string } | undefined;

  /** Answers whether it can land there. */
  const draw = (): boolean => {
    const offer = carried && offerFor(carried);
    if (!offer) {
      shown = undefined;
      show(null);
      return false;
    }
    const { scene, place, plan } = offer;
    const mark = insertedAt(scene, place, carried?.data);
    const key = `${plan?.key} ${mark}`;
    if (shown?.key !== key || shown.on !== scene.project) show(viewOf(offer, mark));
    shown = { on: scene.project, key };
    return true;
  };

  const end = () => {
    edge?.stop();
    [carried, edge] = [undefined, undefined];
    draw();
  };

  const follow = (event: DragEvent<HTMLElement>) => {
    carried = carriedBy(event);
    if (!carried) return;
    edge ??= new EdgeScroll(event.currentTarget, STILL, draw);
    edge.follow(carried, true);
    const lands = draw();
    // Files may be dropped anywhere in the window.
    if (!lands && !carried.data) return;
    event.preventDefault();
    event.stopPropagation();
    event.dataTransfer.dropEffect = lands ? 'copy' : 'none';
  };

  return {
    // Entering an element is a step of the way too: a drop right after it is refused unless it was taken.
    onDragEnter: follow,
    onDragOver: follow,
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) end();
    },
    onDrop(event: DragEvent<HTMLElement>) {
      const dropped = carriedBy(event);
      const offer = dropped && offerFor(dropped);
      const files = [...event.dataTransfer.files];
      end();
      // The window opens projects, wherever they are dropped.
      if (!offer || files.some(({ name }) => isProjectFile(name))) return;
      event.preventDefault();
      event.stopPropagation();
      const { data } = dropped;
      if (offer.plan) carryOut(offer.plan);
      else void dropFiles((data ? [data.value] : files.map(pathForFile)).filter(Boolean), offer.place);
    },
  };
}
