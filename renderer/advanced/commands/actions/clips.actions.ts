import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import { changeEffect } from '../../../model/attributes/changeEffect';
import { deleteEffects, resetEffect } from '../../../model/attributes/clipEffects';
import { findClip, findTransition } from '../../../model/timeline/lookup';
import { removeTransition, setTransitionAlignment } from '../../../model/timeline/transitions';
import { makeDefaultTransition } from '../../core/commands/defaultTransition';
import type { ActionSubject, ContextAction, ContextActions } from '../../core/registry/actions';
import { activeSequence, mutate } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { revealPanel } from '../../core/workspace/revealPanel';

/** An action on the clicked transition. */
const onTransition = (run: (id: string, subject: ActionSubject) => void): ContextAction => ({
  run(subject) {
    const id = subject.id('transitionId');
    if (id !== undefined) run(id, subject);
  },
  isEnabled: (_, subject) => subject.id('transitionId') !== undefined,
});

const ALIGNMENTS: Readonly<Record<string, 'start-at-cut' | 'end-at-cut'>> = { start: 'start-at-cut', end: 'end-at-cut' };

const clipIdOf = (subject: ActionSubject): string => subject.id('clipId') ?? getState().selection.focusedClipId ?? '';

/** One step on the clicked effect; `edit` answers false to leave it alone. */
const onEffect = (label: string, edit: (clip: Clip, effect: EffectInstance) => unknown): ContextAction => ({
  run: (subject) => mutate(label, (project, sequence) => {
    const clip = sequence && findClip(sequence, clipIdOf(subject));
    const effect = clip?.effects.find(({ id }) => id === subject.id('effectInstanceId'));
    return clip && effect ? changeEffect(project, sequence, clip, effect, () => edit(clip, effect)) : false;
  }),
  isEnabled: (_, subject) => subject.id('effectInstanceId') !== undefined,
});

/** Shows the clip's item in the Project panel. */
function revealInProject(subject: ActionSubject): void {
  const sequence = activeSequence();
  const clip = sequence && findClip(sequence, subject.id('clipId') ?? '');
  const { items, rootBinId } = getState().project;
  const item = items[clip?.itemId ?? ''];
  if (!clip || !item) return;
  setSelection({ itemIds: [item.id] });
  set({ currentBinId: item.parentId ?? rootBinId, projectSearch: '' });
  revealPanel('project');
  toast('info', t('Revealed {name} in the Project panel.', { name: clip.name }));
}

function makeClickedDefault(id: string): void {
  const sequence = activeSequence();
  const transition = sequence && findTransition(sequence, id);
  if (transition) makeDefaultTransition(transition);
}

export default {
  'reveal-in-project': { run: revealInProject, isEnabled: (_, subject) => subject.id('clipId') !== undefined },
  'trim-edit-numeric': { dialog: 'trim-edit', run: () => openDialog('trim-edit') },

  'transition-duration': { dialog: 'transition-duration', ...onTransition((transitionId) => openDialog('transition-duration', { transitionId })) },
  'transition-align': onTransition((id, { choice = '' }) => {
    mutate(t('Transition Alignment'), (_, sequence) => (sequence ? setTransitionAlignment(sequence, id, ALIGNMENTS[choice] ?? 'center-at-cut') : false));
  }),
  'transition-default': onTransition(makeClickedDefault),
  'transition-delete': onTransition((id) => {
    mutate(t('Clear Transition'), (_, sequence) => (sequence ? removeTransition(sequence, id) : false));
  }),

  'fx-toggle': onEffect(t('Toggle Effect'), (_, effect) => { effect.enabled = !effect.enabled; }),
  'fx-delete': onEffect(t('Delete Effect'), (clip, effect) => !effect.fixed && deleteEffects(clip, ({ id }) => id === effect.id)),
  'fx-reset': onEffect(t('Reset Effect'), resetEffect),
  'fx-rename': {
    dialog: 'rename-effect',
    run: (subject) => openDialog('rename-effect', { clipId: clipIdOf(subject), effectInstanceId: subject.id('effectInstanceId') }),
    isEnabled: (_, subject) => subject.id('effectInstanceId') !== undefined,
  },
  'fx-save-preset': { dialog: 'save-effect-preset', run: (subject) => openDialog('save-effect-preset', { clipId: clipIdOf(subject) }) },
} satisfies ContextActions;
