import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip, ClipFades } from '../../../src/core/model/clip';
import { getFades, setFades } from '../../model/effects/fades';
import { seqOf } from '../../model/simple/lanes';
import { Group, SliderRow } from '../../ui';
import { liveEdit } from './clipEdits';
import { tenths } from './values';

/** The fades that a picture and its sound share. `longest`: seconds. */
export function FadeGroup({ clip, longest }: { clip: Clip; longest: number }) {
  const { fadeIn, fadeOut } = getFades(clip);
  const range = { min: 0, max: longest, step: 0.1, reset: 0, format: tenths };
  const live = (action: string, side: keyof ClipFades) => liveEdit<number>(clip, action, (draft, value, project) =>
    setFades(seqOf(project), draft, { [side]: value }));
  return (
    <Group title={t('Fade')}>
      <SliderRow label={t('Fade in')} {...range} value={fadeIn} {...live(t('Fade in'), 'fadeIn')} />
      <SliderRow label={t('Fade out')} {...range} value={fadeOut} {...live(t('Fade out'), 'fadeOut')} />
    </Group>
  );
}
