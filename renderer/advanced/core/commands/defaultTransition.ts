import { t } from '../../../../packages/app-core/i18n/translator';
import { getTransition } from '../../../../src/core/catalogue/transitionRegistry';
import type { Transition } from '../../../../src/core/model/transitions';
import { toast } from '../store/notices';
import { set } from '../store/store';

/** Lets a transition be applied from now on where nobody names another. Pictures and sounds have one each. */
export function makeDefaultTransition({ kind, effectId }: Transition): void {
  const isSound = kind === 'audio';
  set(({ transitionDefaults }) => ({ transitionDefaults: { ...transitionDefaults, [isSound ? 'audioEffectId' : 'videoEffectId']: effectId } }));
  toast('success', t('{label} is the default {value} transition.', { label: getTransition(effectId)?.name ?? effectId, value: isSound ? t('audio') : t('video') }));
}
