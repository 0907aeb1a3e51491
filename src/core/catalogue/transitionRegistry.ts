import type { TransitionDef } from '../model/transitions';
import { groupsOf } from './groups';
import { AUDIO_TRANSITIONS } from './transitions/audio';
import { DISSOLVE_TRANSITIONS } from './transitions/dissolve';
import { IMMERSIVE_TRANSITIONS, ZOOM_TRANSITIONS } from './transitions/immersive';
import { IRIS_TRANSITIONS } from './transitions/iris';
import { PAGE_PEEL_TRANSITIONS, SLIDE_TRANSITIONS } from './transitions/slide';
import { WIPE_TRANSITIONS } from './transitions/wipe';

/** In the order of the browser's families. Ids, parameter ids and option values are stored in projects. */
export const VIDEO_TRANSITIONS: readonly TransitionDef[] = [
  ...DISSOLVE_TRANSITIONS,
  ...IRIS_TRANSITIONS,
  ...PAGE_PEEL_TRANSITIONS,
  ...SLIDE_TRANSITIONS,
  ...WIPE_TRANSITIONS,
  ...ZOOM_TRANSITIONS,
  ...IMMERSIVE_TRANSITIONS,
];

export const ALL_TRANSITIONS: readonly TransitionDef[] = [...VIDEO_TRANSITIONS, ...AUDIO_TRANSITIONS];

const byId = new Map(ALL_TRANSITIONS.map((transition) => [transition.id, transition]));

export const getTransition = (id: string): TransitionDef | undefined => byId.get(id);

export interface TransitionCategory {
  /** The English category. */
  name: string;
  kind: TransitionDef['kind'];
  transitions: TransitionDef[];
}

/** The families in the catalogue's order, the transitions of each by name. */
export const transitionCategories = (): TransitionCategory[] => groupsOf(ALL_TRANSITIONS).flatMap((transitions) =>
  (transitions[0] ? [{ name: transitions[0].category, kind: transitions[0].kind, transitions }] : []));
