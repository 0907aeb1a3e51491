import type { PointerEvent } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import { addEditAt } from '../../../model/timeline/addEdit';
import type { TrimSide } from '../../../model/timeline/edges';
import { allTracks } from '../../../model/timeline/lookup';
import { keepingLeftHalf } from '../../core/commands/keepingLeftHalf';
import type { ToolId } from '../../core/state/timeline';
import { activeSequence, mutate } from '../../core/store/edits';
import { setStatus } from '../../core/store/notices';
import { selectClips, setSelection } from '../../core/store/selection';
import { getState } from '../../core/store/store';
import type { PlanOf } from './drags/clipPlans';
import { planSlide, planSlip, planStretch, planTrim } from './drags/clipPlans';
import type { ClipDrag } from './drags/useClipDrag';
import { dragAlong, dragClips } from './drags/useClipDrag';
import { Lanes } from './scene';
import { gather, selectClip, withPartners } from './selecting';
import type { ClipThing } from './things';

function cut({ clip, track }: ClipThing, frame: number, everywhere: boolean): void {
  const isCut = keepingLeftHalf(() => mutate(t('Razor'), (project, sequence) => sequence && addEditAt({ project, sequence }, frame, track.id, everywhere)));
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

/** Tools that do the same to a clip wherever it is pressed. Some pull the nearer end. */
const PLANS: Partial<Record<ToolId, (clip: Clip, end: TrimSide, isAlone: boolean) => PlanOf>> = {
  'ripple-edit': (clip, end, isAlone) => planTrim(clip, end, 'ripple', isAlone),
  'rolling-edit': (clip, end, isAlone) => planTrim(clip, end, 'rolling', isAlone),
  slip: planSlip,
  slide: planSlide,
  'rate-stretch': planStretch,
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
  const plan = PLANS[tool]?.(clip, near ?? 'out', altKey) ?? (near && planTrim(clip, near, 'normal', altKey));
  // Of several that are selected, a drag takes all along. A click means this one.
  const onClick = () => {
    if (!shiftKey) selectClips(altKey ? [clip.id] : withPartners(clip.id));
    else if (selection.clipIds.includes(clip.id)) gather(clip.id, 'clip');
  };
  if (!plan) return dragClips(thing, getState().selection.clipIds, altKey, frame, onClick);
  // It changes this one alone.
  if (!shiftKey) onClick();
  return { ...dragAlong(plan, frame), onClick };
}
