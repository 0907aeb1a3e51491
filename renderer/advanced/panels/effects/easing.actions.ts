/*
 * Sets the easing of the keyframe whose menu was opened, and ticks the choice that it has now;
 * both find the keyframe from the ids and the frame in the subject.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Interpolation, Keyframe } from '../../../../src/core/model/animation';
import { isAnimatedParam } from '../../../../src/core/model/keyframes';
import type { Sequence } from '../../../../src/core/model/sequence';
import { findClip } from '../../../model/timeline/lookup';
import type { ActionSubject, ContextActions } from '../../core/registry/actions';
import { activeOf, mutate } from '../../core/store/edits';
import { storedEffect } from './effectEdits';

/** The keyframe whose button was clicked. */
function clickedKey(sequence: Sequence | null, subject: ActionSubject): Keyframe | undefined {
  const [clipId = '', effectId = '', paramId = ''] = ['clipId', 'effectId', 'paramId'].map((field) => subject.id(field));
  const clip = sequence ? findClip(sequence, clipId) : undefined;
  // Without an instance id this finds the effect that every clip has. A missing clip, effect or
  // parameter ends as undefined instead of failing.
  const param = clip && storedEffect(clip, { effectId, instanceId: subject.id('effectInstanceId') })?.params[paramId];
  // `subject.frame` must be the keyframe's own time, since it is compared exactly.
  return isAnimatedParam(param) ? param.keyframes.find(({ time }) => time === subject.frame) : undefined;
}

export default {
  'keyframe-easing': {
    run: (subject) => mutate(t('Keyframe Easing'), (_, sequence) => {
      const key = clickedKey(sequence, subject);
      // The keyframe is changed in place, and Object.assign returns it. If it has gone since the
      // menu opened, false reports that nothing was changed.
      return key ? Object.assign(key, { interpolation: subject.choice as Interpolation }) : false;
    }),
    isChecked: ({ project }, subject) => clickedKey(activeOf(project), subject)?.interpolation === subject.choice,
  },
} satisfies ContextActions;
