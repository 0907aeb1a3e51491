import { t } from '../../../packages/app-core/i18n/translator';
import { getSticker, setSticker } from '../../model/simple/titles/simpleSticker';
import { getTitle, moveTitle } from '../../model/simple/titles/simpleTitle';
import { FieldRow, Group, SliderRow, Swatches } from '../../ui';
import type { TabProps } from './clipEdits';
import { livePicture } from './clipEdits';
import { degrees, percent } from './values';

const COLOURS = ['#FFFFFF', '#F2C94C', '#FF6B5B', '#4CC38A', '#5AA9FF', '#141C3F'];

export function StickerTab({ project, clip }: TabProps) {
  const sticker = getSticker(project, clip);
  // A text behind a shape gives both their size.
  const title = getTitle(project, clip);
  if (!sticker || !title) return null;
  return (
    <Group>
      <FieldRow label={t('Colour')}>
        <Swatches
          label={t('Colour')} otherLabel={t('Other colour')} colors={COLOURS} value={sticker.color}
          {...livePicture<string>(clip, t('Sticker colour'), (draft, color, all) => setSticker(all, draft, { color }))}
        />
      </FieldRow>
      <SliderRow
        label={t('Size')} min={20} max={400} reset={100} format={percent} value={title.scale}
        {...livePicture<number>(clip, t('Sticker size'), (draft, scale, all) => moveTitle(all, draft, { scale }))}
      />
      <SliderRow
        label={t('Turn')} min={-180} max={180} reset={0} center format={degrees} value={sticker.rotation}
        {...livePicture<number>(clip, t('Turn sticker'), (draft, rotation, all) => setSticker(all, draft, { rotation }))}
      />
      <p className="mv-hint">{t('Drag the sticker on the picture to place it; drag a corner to make it bigger.')}</p>
    </Group>
  );
}
