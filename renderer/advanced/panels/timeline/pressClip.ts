import type { PointerEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Sequence } from '../../../../src/core/model/sequence';
import { addEditAt } from '../../../model/reshaping/addEdit';
import { allTracks, clipEnd } from '../../../model/timeline/lookup';
import { cameraChanges } from '../../../model/timeline/multicamAngles';
import { snapPoint } from '../../../model/timeline/snap';
import { keepingLeftHalf } from '../../core/commands/keepingLeftHalf';
import type { ToolId } from '../../core/state/timeline';
import { activeSequence, mutate } from '../../core/store/edits';
import { setStatus } from '../../core/store/notices';
import { selectClips, setSelection } from '../../core/store/selection';
import { getState } from '../../core/store/store';
import type { Pull } from './drags/clipPlans';
import { planCameras, planSlide, planSlip, planStretch, planTrim } from './drags/clipPlans';
import type { ClipDrag } from './drags/useClipDrag';
import { dragAlong, dragClips } from './drags/useClipDrag';
import { snapReach } from './geometry';
import { Lanes, presentScene } from './scene';
import { gather, selectClip, withPartners } from './selecting';
import type { ClipThing } from './things';

/** What the place of a razor snaps to, inside the clip. */
export function razorSnap({ clip }: ClipThing, frame: number): number | undefined {
  const scene = presentScene();
  return scene && snapPoint(scene.sequence, frame, snapReach(scene.view), { attracts: (at) => at > clip.start && at < clipEnd(clip) });
}

function cut(thing: ClipThing, frame: number, everywhere: boolean): void {
  const { clip, track } = thing;
  const at = razorSnap(thing, frame) ?? frame;
  const isCut = keepingLeftHalf(() => mutate(t('Razor'), (project, sequence) => sequence && addEditAt({ project, sequence }, at, track.id, everywhere)));
  if (isCut && !everywhere && withPartners(clip.id).length > 1) {
    setStatus(t('Only this track was cut, not the picture or sound linked to the clip. Hold Shift to cut all tracks.'));
  }
}

/** Selects what lies before or behind a clip, on its track or on all. */
function selectFrom({ clip, track }: ClipThing, isForward: boolean, everywhere: boolean): void {
  const tracks = everywhere ? allTracks(activeSequence()!) : [track];
  selectClips(tracks.flatMap(({ clips }) => clips.filter(({ start }) => (isForward ? start >= clip.start : start <= clip.start)).map(({ id }) => id)));
  setSelection({ focusedClipId: clip.id });
  setStatus(everywhere
    ? t('To move these clips together, drag one with the Selection Tool.')
    : t('Clips of this track are selected. Hold Shift to take those of all tracks.'));
}

/** Tools that don't wait for a drag. With Shift they mean all tracks. */
const AT_ONCE: Partial<Record<ToolId, (thing: ClipThing, frame: number, everywhere: boolean) => void>> = {
  razor: cut,
  'track-select-forward': (thing, _, everywhere) => selectFrom(thing, true, everywhere),
  'track-select-backward': (thing, _, everywhere) => selectFrom(thing, false, everywhere),
};

/** The cut that is near, between two clips or two cameras. The middle of a clip stands for its end, unless there are cuts inside. */
function planRoll(sequence: Sequence, { clip, near, change }: ClipThing, isAlone: boolean): Pull | undefined {
  if (near || cameraChanges(clip).length === 0) return planTrim(sequence, clip, near ?? 'out', 'rolling', isAlone);
  return change === undefined ? undefined : planCameras(sequence, clip, change);
}

/** At a change of the camera there is nothing to make longer or shorter. */
const planRipple = (sequence: Sequence, { clip, near, change }: ClipThing, isAlone: boolean): Pull | undefined =>
  (near || change === undefined ? planTrim(sequence, clip, near ?? 'out', 'ripple', isAlone) : undefined);

/** Tools that do the same to a clip wherever it is pressed. Some pull the nearer end, or nothing. */
const PULLS: Partial<Record<ToolId, (sequence: Sequence, thing: ClipThing, isAlone: boolean) => Pull | undefined>> = {
  'ripple-edit': planRipple,
  'rolling-edit': planRoll,
  slip: (_, { clip }) => planSlip(clip),
  slide: (sequence, { clip }) => planSlide(sequence, clip),
  'rate-stretch': (sequence, { clip, near = 'out' }) => planStretch(sequence, clip, near),
};

/** Selects the clip that is pressed, and does what the tool in hand does at once. Answers what a drag will do. */
export function pressClip(event: PointerEvent<HTMLElement>, thing: ClipThing): ClipDrag | undefined {
  const { altKey, shiftKey } = event;
  const { clip, near } = thing;
  const { tool, selection } = getState();
  const frame = new Lanes(event.currentTarget).frame(event.clientX);
  selectClip(clip.id, event);
  const act = AT_ONCE[tool];
  if (act) {
    act(thing, frame, shiftKey);
    return undefined;
  }
  const sequence = activeSequence()!;
  const pullOf = PULLS[tool];
  const pull = pullOf ? pullOf(sequence, thing, altKey) : near && planTrim(sequence, clip, near, 'normal', altKey);
  // Of several that are selected, a drag takes all along. A click means this one.
  const onClick = () => {
    if (!shiftKey) selectClips(altKey ? [clip.id] : withPartners(clip.id));
    else if (selection.clipIds.includes(clip.id)) gather(clip.id, 'clip');
  };
  if (!pull && !pullOf) return dragClips(thing, getState().selection.clipIds, altKey, frame, onClick);
  // It changes this one alone.
  if (!shiftKey) onClick();
  return { ...pull ? dragAlong(pull, frame) : { read: () => undefined }, onClick };
}
