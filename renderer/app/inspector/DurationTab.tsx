import { t } from '../../../packages/app-core/i18n/translator';
import { frames, seconds } from '../../model/simple/clips';
import { hasKenBurns, setKenBurns } from '../../model/simple/kenBurns';
import { seqOf } from '../../model/simple/lanes';
import { setPhotoLengths } from '../../model/simple/length';
import { Button, Group, SegmentedControl, SliderRow, ToggleRow, typedNumber } from '../../ui';
import type { TabProps } from './clipEdits';
import { editClip, editPicture, liveEdit, setLength } from './clipEdits';
import { tenths } from './values';

const LENGTHS = [2, 3, 5, 8, 10].map((value) => ({ value, label: t('{s} s', { s: value }) }));

/** Seconds that can be typed: slides of a talk stand longer than the slider reaches. */
const LONGEST = 3600;
const readSeconds = (text: string): number | null => typedNumber(text, 2, 's');

/** How long a photo is shown. */
export function DurationTab({ project, clip }: TabProps) {
  const sequence = seqOf(project);
  const length = seconds(sequence, clip.duration);
  // In whole frames: at 29.97 a second, none last for exactly three.
  const chosen = LENGTHS.find(({ value }) => frames(sequence, value) === clip.duration)?.value ?? length;
  const useForAll = () =>
    editClip(clip, t('Same duration for all photos'), ({ duration }, draft) => setPhotoLengths(draft, duration));
  return (
    <Group title={t('Duration')}>
      <SegmentedControl
        label={t('Duration')} options={LENGTHS} value={chosen}
        onChange={(next) => editClip(clip, t('Duration'), (draft, all) => setLength(draft, next, all))}
      />
      <SliderRow
        label={t('Exact')} min={0.5} max={30} step={0.5} reset={5} format={tenths} value={length}
        field={{ format: tenths, read: readSeconds, max: LONGEST }}
        {...liveEdit(clip, t('Duration'), setLength)}
      />
      <ToggleRow
        label={t('Slow zoom and drift')} checked={hasKenBurns(clip)}
        onChange={(on) => editPicture(clip, t('Slow zoom and drift'), (draft, all) => setKenBurns(seqOf(all), draft, on))}
      />
      <Button variant="ghost" icon="image" onClick={useForAll}>{t('Use for all photos')}</Button>
    </Group>
  );
}
