/*
 * Turns something dragged from the library, or files from outside, into a plan for the place under
 * the pointer. A plan's edit may run many times, for the preview during the drag and again when it
 * is carried out, so it must work only on the project it is given. What an edit learns, such as
 * new clip ids, it leaves in variables of its planner, which `after` and `refused` read once the
 * commit is through. Files are imported first and planned afterwards.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import { isStill } from '../../model/media/media';
import { addItem, isSoundOnly, trackEnd } from '../../model/simple/addItem';
import { setFx } from '../../model/simple/fx';
import { mainIndexAt, mainTrack, seqOf } from '../../model/simple/lanes';
import { endOnVideo } from '../../model/simple/length';
import { setLook } from '../../model/simple/look';
import { takeRate } from '../../model/simple/takeRate';
import { addTitle } from '../../model/simple/titles/simpleText';
import { nearestCut, setTransition } from '../../model/simple/transitions';
import { clipAt, clipEnd } from '../../model/timeline/lookup';
import { putDownLate, tellLocked } from '../editing/addToTimeline';
import { onClip } from '../editing/clipSteps';
import { finishNewTitle } from '../editing/commands';
import type { DragData } from '../editing/dragData';
import { itemsOfFiles } from '../editing/importPaths';
import { showClip, showTransition } from '../editing/showInPlayer';
import { simpleStore } from '../store/simpleStore';
import type { LaneView } from './lanes';
import type { Plan } from './plan';
import { carryOut } from './plan';
import { presentScene } from './scene';
import type { Magnet } from './snapping';
import { snapPoint } from './snapping';

/** Where something is dropped. */
export interface DropPlace {
  lane: LaneView;
  frame: number;
  /** The cut on whose marker the pointer is. */
  cut?: number;
}

function planTransition(id: string, cut: number): Plan {
  return {
    label: t('Add transition'),
    key: String(cut),
    takesCut: cut,
    // A `null` from `setTransition` makes the edit answer `false`, so that it counts as having
    // changed nothing.
    edit: (project) => setTransition(project, cut, id, 1) !== null,
    after: () => {
      simpleStore.set({ selection: [], cut });
      showTransition(cut);
    },
  };
}

function planTitle(styleId: string, frame: number): Plan {
  // Overwritten by each run of the edit, previews included. `after` needs the id from the
  // committed run, so it must read this late and not copy it earlier.
  let made = '';
  return {
    label: t('Add text'),
    key: String(frame),
    edit: (project) => {
      const title = addTitle(project, styleId, frame);
      endOnVideo(project, title);
      made = title.id;
    },
    after: () => {
      simpleStore.set({ selection: [made], cut: null });
      showClip(made);
      finishNewTitle();
    },
  };
}

/** `reference` is "look:" and the id of a look, or "fx:" and that of an effect. */
function planLook(reference: string, clipId: string): Plan {
  // "look:warm" gives "look" and "warm". Any kind other than "look" is handled as an effect, and
  // an id must not contain a colon, as the rest after it would be lost.
  const [kind, id = ''] = reference.split(':');
  const isLook = kind === 'look';
  return {
    label: isLook ? t('Apply look') : t('Apply effect'),
    key: clipId,
    takesClip: clipId,
    edit: onClip(clipId, (clip) => {
      if (isLook) setLook(clip, id);
      else setFx(clip, id, true);
    }),
    after: () => showClip(clipId),
  };
}

/** Pictures go between the main clips, or on top of them; those and sounds to where they are dropped, one after the other. */
function planItems(magnet: Magnet, ids: readonly string[], { lane, frame }: DropPlace): Plan {
  const snapped = snapPoint(magnet, frame);
  const at = snapped ?? frame;
  // Counted from the pointer's own frame, not the snapped one, so snapping can't change the place
  // in the order.
  const index = mainIndexAt(magnet.sequence, frame);
  const hasFrame = lane.kind === 'music' || lane.kind === 'voice' || lane.kind === 'overlay';
  // The lane is passed on only if it suits the item, a sound on an audio lane or a picture on
  // another; otherwise `addItem` gets no lane.
  const trackFor = (item: ProjectItem) => ((lane.track.kind === 'audio') === isSoundOnly(item) ? lane.track.id : undefined);
  let isRefused = false;
  let selection: string[] = [];
  const tell = () => { if (isRefused) tellLocked(); };
  return {
    label: t('Add to timeline'),
    key: `${lane.track.id} ${index} ${at}`,
    snapped,
    edit: (project) => {
      const items = ids.flatMap((id) => project.items[id] ?? []);
      takeRate(project, items);
      const main = mainTrack(seqOf(project));
      // Advances only for pictures that go into the main lane. With index 2, a picture, a song and
      // a picture, the pictures get 2 and 3.
      let next = index;
      // A song that comes with pictures begins with them.
      let heardFrom = hasFrame || items.every(isSoundOnly) ? at : main.clips[index]?.start ?? trackEnd(main);
      const made = items.map((item) => {
        const start = isSoundOnly(item) ? heardFrom : at;
        const clips = addItem(project, item, hasFrame || isSoundOnly(item) ? { frame: start, trackId: trackFor(item) } : { index: next++ });
        // The next sound starts where this one ends: dropped at 50 and 100 frames long, it moves
        // the next to 150. A sound that wasn't placed leaves the start as it was.
        if (isSoundOnly(item) && clips[0]) heardFrom = clipEnd(clips[0]);
        if (lane.kind === 'overlay' && isStill(item) && clips[0]) endOnVideo(project, clips[0]);
        return clips;
      });
      // One item without clips is enough to tell the user, yet the edit still succeeds if another
      // item was placed. Then `after` does the telling, otherwise `refused`.
      isRefused = made.some(({ length }) => length === 0);
      selection = made.flatMap((clips) => clips.slice(0, 1).map(({ id }) => id));
      return made.some(({ length }) => length > 0);
    },
    after: () => {
      tell();
      if (selection.length) simpleStore.set({ selection, cut: null });
    },
    refused: tell,
  };
}

/** What a drag from the library does at a place. Nothing where it can't land. */
export function planDrop(project: Project, magnet: Magnet, { kind, value }: DragData, place: DropPlace): Plan | undefined {
  switch (kind) {
    case 'transition': {
      // The marker under the pointer wins over the nearest cut; `??` lets a cut of 0 count too.
      const cut = place.cut ?? nearestCut(magnet.sequence, place.frame);
      return cut === undefined || mainTrack(magnet.sequence).locked ? undefined : planTransition(value, cut);
    }
    case 'style': return planTitle(value, place.frame);
    case 'look': {
      // A locked lane, an empty spot or a clip that isn't video gives no plan, so the drop can't
      // land there.
      const clip = place.lane.track.locked ? undefined : clipAt(place.lane.track, place.frame);
      return clip?.kind === 'video' ? planLook(value, clip.id) : undefined;
    }
    case 'item': return project.items[value] && planItems(magnet, [value], place);
    default: return undefined;
  }
}

/** Places files in the film. */
export async function dropFiles(paths: readonly string[], place: DropPlace): Promise<void> {
  // Kept from before the import, to notice if `opening` has changed meanwhile; the files are then
  // not placed.
  const { opening } = simpleStore;
  const ids = (await itemsOfFiles(paths)).map(({ id }) => id);
  // Fetched after the wait, so that the plan snaps and counts in the film as it is now, while
  // `place` is still that of the drop.
  const scene = presentScene();
  if (!scene || simpleStore.opening !== opening) return;
  if (ids.length) putDownLate(() => carryOut(planItems(scene.magnet, ids, place)));
}
