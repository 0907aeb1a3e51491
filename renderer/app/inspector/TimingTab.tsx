import { t } from '../../../packages/app-core/i18n/translator';
import { formatTime } from '../../bridge/formatTime';
import { frames, seconds } from '../../model/simple/clips';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { trim } from '../../model/simple/length';
import { moveFree } from '../../model/simple/move';
import { Button, Group, SliderRow } from '../../ui';
import type { TabProps } from './clipEdits';
import { editClip, liveEdit, setLength } from './clipEdits';
import { tenths } from './values';

/** Seconds that one drag moves a title later at most: enough to be exact in a long film. */
const REACH = 30;

/** When a title or a sticker is shown. */
export function TimingTab({ project, clip }: TabProps) {
  const sequence = seqOf(project);
  const start = seconds(sequence, clip.start);
  const showAllTheTime = () => editClip(clip, t('Text length'), ({ id, duration }, draft) => {
    const length = filmLength(seqOf(draft));
    const isMoved = moveFree(draft, id, 0);
    return trim(draft, id, 'end', length - duration) || isMoved;
  });
  return (
    <Group title={t('Timing')}>
      <SliderRow
        label={t('Starts at')} min={0} max={start + REACH} step={0.1} value={start}
        format={(value) => formatTime(value, true)}
        {...liveEdit<number>(clip, t('Move text'), ({ id }, value, draft) =>
          moveFree(draft, id, frames(seqOf(draft), value)))}
      />
      <SliderRow
        label={t('Length')} min={0.5} max={60} step={0.1} reset={4} format={tenths}
        value={seconds(sequence, clip.duration)}
        {...liveEdit(clip, t('Text length'), setLength)}
      />
      <Button variant="ghost" icon="fit-width" onClick={showAllTheTime}>{t('Show for the whole video')}</Button>
    </Group>
  );
}
