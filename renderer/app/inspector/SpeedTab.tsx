import { fixed, t } from '../../../packages/app-core/i18n/translator';
import { formatTime } from '../../bridge/formatTime';
import { seconds } from '../../model/simple/clips';
import { seqOf } from '../../model/simple/lanes';
import type { SpeedOptions } from '../../model/simple/length';
import { setSpeed } from '../../model/simple/length';
import { Group, SegmentedControl, SliderRow, ToggleRow, typedNumber } from '../../ui';
import type { TabProps } from './clipEdits';
import { editClip, liveEdit } from './clipEdits';

const RATES = [0.25, 0.5, 1, 2, 4].map((value) => ({ value, label: `${fixed(value, 2, 0)}×` }));
const sameRate = (a: number, b: number): boolean => Math.abs(a - b) < 1e-6;

/** The slider runs over powers of ten, so that half and double speed are equally far from the middle. */
const rateAt = (power: number): number => Math.round(10 ** power * 100) / 100;

const writtenRate = (power: number): string => `${fixed(10 ** power, 2)}×`;

/** Of a typed speed: none of the slider's steps is exactly 0.75× or 1.5×. */
function readPower(text: string): number | null {
  const rate = typedNumber(text, 2, '×');
  return rate !== null && rate > 0 ? Math.log10(rate) : null;
}

export function SpeedTab({ project, clip }: TabProps) {
  const sequence = seqOf(project);
  const { rate, maintainAudioPitch, reverse } = clip.speed;
  const set = (action: string, next: number, options?: SpeedOptions) =>
    editClip(clip, action, ({ id }, draft) => setSpeed(draft, id, next, options));
  return (
    <Group title={t('Speed')}>
      <SegmentedControl
        label={t('Speed')} options={RATES} value={RATES.find(({ value }) => sameRate(value, rate))?.value ?? rate}
        onChange={(next) => set(t('Speed'), next)}
      />
      <SliderRow
        label={t('Exact speed')} min={-1} max={1} step={0.01} reset={0} value={Math.log10(rate)}
        format={writtenRate} field={{ format: writtenRate, read: readPower, width: 60 }}
        {...liveEdit<number>(clip, t('Speed'), ({ id }, power, draft) => setSpeed(draft, id, rateAt(power)))}
      />
      <ToggleRow
        label={t('Keep the voice pitch')} checked={maintainAudioPitch}
        onChange={(keepPitch) => set(t('Keep the voice pitch'), rate, { keepPitch })}
      />
      <ToggleRow
        label={t('Play backwards')} checked={reverse}
        onChange={(backwards) => set(t('Play backwards'), rate, { reverse: backwards })}
      />
      <p className="mv-hint">{t('New length: {len}', { len: formatTime(seconds(sequence, clip.duration), true) })}</p>
    </Group>
  );
}
