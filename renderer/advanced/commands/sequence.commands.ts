import { t } from '../../../packages/app-core/i18n/translator';
import { formatFramesAs } from '../../../src/core/time/timecode';
import { applyDefaultTransitionAtPlayhead } from '../../model/attributes/placeTransition';
import { ownTitles } from '../../model/placing/projectItems';
import { addEdit, addEditAllTracks } from '../../model/reshaping/addEdit';
import { cutAtCamera } from '../../model/reshaping/cameraCuts';
import { closeSharedGaps } from '../../model/reshaping/closeSharedGaps';
import { makeSubsequence } from '../../model/reshaping/nesting';
import { extractInOut, liftInOut, rippleDeleteGap } from '../../model/reshaping/removal';
import { extendEditToPlayhead } from '../../model/reshaping/trimToPlayhead';
import { editPointTarget } from '../../model/timeline/editPoint';
import { sequenceGaps, trackGaps } from '../../model/timeline/gaps';
import { allTracks, clipAt, editedTracks, trackById } from '../../model/timeline/lookup';
import { applyDefaultTransitionsToClips } from '../../model/timeline/transitions';
import { editOrTell, editSequence } from '../core/commands/editSequence';
import { keepingLeftHalf } from '../core/commands/keepingLeftHalf';
import { requireSelection, requireSequence, sequenceFps, targetedTrackIds } from '../core/commands/subjects';
import type { CommandHandler, Commands } from '../core/registry/commands';
import { activeSequence, touchProject } from '../core/store/edits';
import { setStatus, toast } from '../core/store/notices';
import { getState, set } from '../core/store/store';
import { enterTrimMode, openDialog } from '../core/store/windows';
import { revealPanel } from '../core/workspace/revealPanel';
import { addCaption } from './addCaption';
import { goToGap, matchFrame } from './navigation';

/** Opens a dialog for the open sequence. */
const opensSequenceDialog = (dialog: string): CommandHandler => ({ dialog, run: () => { if (requireSequence()) openDialog(dialog); } });

/** One step on the open sequence. */
const edits = (...step: Parameters<typeof editOrTell>): CommandHandler => ({ run: () => editOrTell(...step) });

/** Changes how the sequence behaves, which is no step. */
const flips = (key: 'snap' | 'linkedSelection'): CommandHandler =>
  ({ run: () => { if (activeSequence()) touchProject((_, sequence) => { sequence![key] = !sequence![key]; }); } });

/** Tells where the nearest cuts were: they may be out of sight. */
function applyTransitionAtPlayhead(label: string, kind: 'video' | 'audio'): void {
  if (!requireSequence()) return;
  const { timebase, displayFormat } = activeSequence()!.settings;
  const cuts = new Set<number>();
  editSequence(label, ({ sequence }) => {
    for (const { cutAt } of applyDefaultTransitionAtPlayhead(sequence, kind, getState().transitionDefaults, sequenceFps())) cuts.add(cutAt);
    return cuts.size > 0 && {};
  });
  if (cuts.size === 0) toast('warning', t('No edit point near the playhead on a targeted track.'));
  else setStatus(`${label}: ${[...cuts].map((cut) => formatFramesAs(cut, timebase, displayFormat)).join(', ')}`);
}

/** Cuts at the playhead. Whoever meant a selected clip on another track would delete all of it next. */
function cutTargetedTracks(): void {
  const trackIds = targetedTrackIds();
  const { playhead, selection: { clipIds } } = getState();
  if (!keepingLeftHalf(() => editOrTell(t('Add Edit'), (context) => addEdit(context, playhead, trackIds)))) return;
  const others = allTracks(activeSequence()!).filter(({ id }) => !trackIds.includes(id));
  if (others.some((track) => clipIds.includes(clipAt(track, playhead)?.id ?? ''))) setStatus(t('Only targeted tracks were cut. What is selected on others stays whole.'));
}

function trimEdit(): void {
  const sequence = requireSequence() && activeSequence();
  if (!sequence) return;
  const { playhead, focusedPanel, prefs } = getState();
  const nearest = editPointTarget(sequence, playhead);
  const track = nearest && trackById(sequence, nearest.trackId);
  // Two clips are trimmed there, also where one changed to another camera.
  const isCut = track !== undefined && editSequence(t('Add Edit'), (context) => cutAtCamera(context.sequence, track, nearest!.cutAt) && {}) !== undefined;
  const point = isCut ? editPointTarget(activeSequence()!, playhead) : nearest;
  if (point) {
    enterTrimMode({ ...point, side: point.outgoingId === undefined ? 'in' : 'out', kind: 'ripple', delta: 0, from: focusedPanel });
    revealPanel('program-monitor');
    // Somebody wants the keys to stay where they are.
    if (!prefs.trim.focusFollowsTrimSelection) set({ focusedPanel });
  } else {
    toast('warning', t('No edit point on the targeted tracks.'));
  }
}

/** Closes the gap that was clicked, or every one that all tracks share; without such, the one at the playhead on a targeted track. */
function closeGap(place: unknown): void {
  const { trackId, frame } = (place ?? {}) as { trackId?: unknown; frame?: unknown };
  if (!requireSequence()) return;
  const sequence = activeSequence()!;
  const { playhead } = getState();
  const closeOn = (id: string, at: number) => editOrTell(t('Close Gap'), (context) => rippleDeleteGap(context, id, at));
  const reached = editedTracks(sequence).find((track) => trackGaps(track).some(([from, to]) => from <= playhead && playhead < to));
  if (typeof trackId === 'string' && typeof frame === 'number') closeOn(trackId, frame);
  else if (sequenceGaps(sequence).length > 0) editSequence(t('Close Gap'), closeSharedGaps);
  else if (reached) closeOn(reached.id, playhead);
  else toast('info', t('No more gaps in the sequence.'));
}

export default {
  'sequence.settings': opensSequenceDialog('sequence-settings'),
  'sequence.matchFrame': { run: (clicked) => matchFrame(false, clicked), panel: 'source-monitor' },
  'sequence.reverseMatchFrame': { run: (clicked) => matchFrame(true, clicked), panel: 'source-monitor' },
  'sequence.addEdit': { run: cutTargetedTracks },
  'sequence.addEditToAllTracks': {
    run: () => { keepingLeftHalf(() => editOrTell(t('Add Edit'), (context) => addEditAllTracks(context, context.sequence.playhead))); },
  },
  'sequence.trimEdit': { run: trimEdit, panel: 'program-monitor' },
  'sequence.makeSplitEdit': { dialog: 'split-edit', run: () => { if (requireSequence() && requireSelection()) openDialog('split-edit'); } },
  'sequence.extendSelectedEditToPlayhead': edits(t('Extend Selected Edit to Playhead'), (context) => extendEditToPlayhead(context, targetedTrackIds())),
  'sequence.applyVideoTransition': { run: () => applyTransitionAtPlayhead(t('Apply Video Transition'), 'video') },
  'sequence.applyAudioTransition': { run: () => applyTransitionAtPlayhead(t('Apply Audio Transition'), 'audio') },
  'sequence.applyDefaultTransitionsToSelection': {
    run() {
      const { selection: { clipIds }, transitionDefaults } = getState();
      if (requireSelection()) editSequence(t('Apply Default Transitions to Selection'), ({ sequence }) => (
        applyDefaultTransitionsToClips(sequence, clipIds, transitionDefaults, sequenceFps()).length > 0 && {}
      ));
    },
  },
  'sequence.lift': edits(t('Lift'), liftInOut),
  'sequence.extract': edits(t('Extract'), extractInOut),
  'sequence.goToGap.nextInSequence': { run: () => goToGap('next', 'sequence') },
  'sequence.goToGap.previousInSequence': { run: () => goToGap('previous', 'sequence') },
  'sequence.goToGap.nextInTrack': { run: () => goToGap('next', 'track') },
  'sequence.goToGap.previousInTrack': { run: () => goToGap('previous', 'track') },
  'sequence.snap': flips('snap'),
  'sequence.linkedSelection': flips('linkedSelection'),
  'sequence.normalizeMasterTrack': opensSequenceDialog('normalize-master'),
  'sequence.makeSubsequence': edits(t('Make Subsequence'), (context) => {
    const { sequence, result } = makeSubsequence(context, getState().selection.clipIds);
    if (sequence.id !== context.sequence.id) ownTitles(context.project, sequence);
    return result;
  }),
  'sequence.closeGap': { run: closeGap },
  'sequence.captions.addTrack': opensSequenceDialog('new-caption-track'),
  'sequence.captions.addCaption': { run: addCaption, dialog: 'new-caption-track' },
  'sequence.addTracks': opensSequenceDialog('add-tracks'),
  'sequence.deleteTracks': opensSequenceDialog('delete-tracks'),
} satisfies Commands;
