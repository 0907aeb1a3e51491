import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import { getFades, setFades } from '../../model/simple/fades';
import { seqOf } from '../../model/simple/lanes';
import { Group, SliderRow } from '../../ui';
import { liveEdit } from './clipEdits';
import { tenths } from './values';

/** The fades that a picture and its sound share. `longest`: seconds. */
export function FadeGroup({ clip, longest }: { clip: Clip; longest: number }) {
  const { fadeIn, fadeOut } = getFades(clip);
  const range = { min: 0, max: longest, step: 0.1, reset: 0, format: tenths };
  return (
    <Group title={t('Fade')}>
      <SliderRow
        label={t('Fade in')} {...range} value={fadeIn}
        {...liveEdit<number>(clip, t('Fade in'), (draft, value, project) => setFades(seqOf(project), draft, { fadeIn: value }))}
      />
      <SliderRow
        label={t('Fade out')} {...range} value={fadeOut}
        {...liveEdit<number>(clip, t('Fade out'), (draft, value, project) => setFades(seqOf(project), draft, { fadeOut: value }))}
      />
    </Group>
  );
}
