import { t, translateValue } from '../../../packages/app-core/i18n/translator';
import { useThumbnail } from '../../media/strips/thumbnails';
import type { AdjustSliders } from '../../model/simple/adjust';
import { getAdjust, setAdjust } from '../../model/simple/adjust';
import { getLook, resetColours, setLook } from '../../model/simple/look';
import { LOOKS } from '../../model/simple/looks';
import { Button, ChoiceGroup, Group, SliderRow, Tile } from '../../ui';
import { commitOnOthers } from '../editing/clipSteps';
import { LOOK_PREVIEW_FILTERS } from '../editing/lookPreviewFilters';
import { shotOf } from '../library/shots';
import type { TabProps } from './clipEdits';
import { editPicture, livePicture } from './clipEdits';
import { percent } from './values';

/** The library has them all. */
const FIRST_LOOKS = LOOKS.slice(0, 6).map(({ id, name }) => ({ value: id, name: translateValue(name) }));

const SLIDERS: readonly { id: keyof AdjustSliders; label: string }[] = [
  { id: 'brightness', label: t('Brightness') },
  { id: 'contrast', label: t('Contrast') },
  { id: 'saturation', label: t('Saturation') },
  { id: 'warmth', label: t('Warmth') },
  { id: 'tint', label: t('Tint') },
  { id: 'exposure', label: t('Exposure') },
  { id: 'highlights', label: t('Highlights') },
  { id: 'shadows', label: t('Shadows') },
  { id: 'vignette', label: t('Vignette') },
];

function LookGroup({ project, clip }: TabProps) {
  const look = getLook(clip);
  // The very first picture is often black.
  const shot = shotOf(project, clip, 0.5);
  const picture = useThumbnail(shot?.path, shot?.seconds);
  const applyToAll = () => commitOnOthers(clip.id, t('Apply to all clips'), (other) => {
    setLook(other, look.id, look.strength);
    setAdjust(other, getAdjust(clip));
  });
  return (
    <Group
      title={t('Look')}
      actions={<Button size="sm" variant="ghost" onClick={applyToAll}>{t('Apply to all clips')}</Button>}
    >
      <ChoiceGroup
        label={t('Look')} className="mv-tiles" options={FIRST_LOOKS} value={look.id}
        onChange={(id) => editPicture(clip, t('Apply look'), (draft) => setLook(draft, id))}
      >
        {({ value, name }) => (
          <Tile name={name}>
            {picture && <img src={picture} alt="" style={{ filter: LOOK_PREVIEW_FILTERS[value] }} />}
          </Tile>
        )}
      </ChoiceGroup>
      {look.id !== 'none' && (
        <SliderRow
          label={t('Strength')} min={0} max={100} reset={100} format={percent} value={look.strength}
          {...livePicture<number>(clip, t('Look strength'), (draft, value) => setLook(draft, look.id, value))}
        />
      )}
      <p className="mv-hint">{t('More looks and effects are in Filters.')}</p>
    </Group>
  );
}

export function ColorTab({ project, clip }: TabProps) {
  const values = getAdjust(clip);
  const reset = () => editPicture(clip, t('Reset colour'), resetColours);
  return (
    <>
      <LookGroup project={project} clip={clip} />
      <Group
        title={t('Adjust')}
        actions={<Button size="sm" variant="ghost" icon="undo" onClick={reset}>{t('Reset')}</Button>}
      >
        {SLIDERS.map(({ id, label }) => (
          <SliderRow
            key={id} label={label} min={id === 'vignette' ? 0 : -100} max={100} reset={0} center={id !== 'vignette'}
            value={values[id]}
            {...livePicture<number>(clip, label, (draft, value) => setAdjust(draft, { [id]: value }))}
          />
        ))}
      </Group>
    </>
  );
}
