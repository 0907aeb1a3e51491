import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { TitleAnimation } from '../../../src/core/model/graphics';
import { getText } from '../../model/simple/titles/simpleText';
import { getTitle, setTitle } from '../../model/simple/titles/simpleTitle';
import { Group, SelectField, SliderRow } from '../../ui';
import type { TabProps } from './clipEdits';
import { livePicture } from './clipEdits';
import { tenths } from './values';

const ANIMATIONS: readonly { value: TitleAnimation; label: string }[] = [
  { value: 'none', label: t('None') }, { value: 'fade', label: t('Fade') }, { value: 'slide-up', label: t('Slide up') },
  { value: 'pop', label: t('Pop') }, { value: 'typewriter', label: t('Typewriter') },
];
const STICKER_ANIMATIONS = ANIMATIONS.filter(({ value }) => value !== 'typewriter');

interface WayProps {
  clip: Clip;
  title: string;
  /** Of the choice. */
  label: string;
  animations: typeof ANIMATIONS;
  kind: TitleAnimation;
  seconds: number;
  /** The settings that hold this way's kind and length. */
  names: { kind: 'animIn' | 'animOut'; seconds: 'animInSec' | 'animOutSec' };
}

/** One way, in or out. */
function Way({ clip, title, label, animations, kind, seconds, names }: WayProps) {
  const { onCommit: choose } = livePicture<string>(clip, t('Animation'), (draft, value, project) =>
    setTitle(project, draft, { [names.kind]: value }));
  return (
    <Group title={title}>
      <SelectField
        label={label} hideLabel options={animations} value={kind} onChange={({ target }) => choose(target.value)}
      />
      <SliderRow
        label={t('Duration')} min={0.2} max={3} step={0.1} reset={0.5} format={tenths} disabled={kind === 'none'}
        value={seconds}
        {...livePicture<number>(clip, t('Animation'), (draft, value, project) =>
          setTitle(project, draft, { [names.seconds]: value }))}
      />
    </Group>
  );
}

/** How a title or a sticker comes and goes. */
export function MotionTab({ project, clip }: TabProps) {
  const settings = getTitle(project, clip);
  if (!settings) return null;
  const common = { clip, animations: getText(project, clip) ? ANIMATIONS : STICKER_ANIMATIONS };
  return (
    <>
      <Way
        {...common} title={t('In')} label={t('Animation in')} kind={settings.animIn} seconds={settings.animInSec}
        names={{ kind: 'animIn', seconds: 'animInSec' }}
      />
      <Way
        {...common} title={t('Out')} label={t('Animation out')} kind={settings.animOut} seconds={settings.animOutSec}
        names={{ kind: 'animOut', seconds: 'animOutSec' }}
      />
    </>
  );
}
