/*
 * Swaps between the sight and the sound of one shot. The partner is the first clip of the shot on
 * the other side of 'audio'; without a sequence or a partner no button is drawn.
 */
import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { shotsOf } from '../../model/timeline/shots';
import { Button } from '../../ui';
import { setSelection } from '../core/store/selection';
import { getState } from '../core/store/store';
import { useSequence } from '../core/store/useApp';

/** From a picture to its sound or back, for panels that are only for the other one. */
export function OtherHalf({ clip }: { clip: Clip }) {
  const sequence = useSequence();
  const isSound = clip.kind === 'audio';
  const other = sequence && shotsOf(sequence)(clip).clips.find(({ kind }) => (kind === 'audio') !== isSound);
  const show = ({ id }: Clip) => {
    const { clipIds } = getState().selection;
    // A partner that is already selected keeps the whole selection and only takes the focus.
    setSelection({ clipIds: clipIds.includes(id) ? clipIds : [id], focusedClipId: id });
  };
  return other && <Button onClick={() => show(other)}>{isSound ? t('Show its picture') : t('Show its sound')}</Button>;
}
