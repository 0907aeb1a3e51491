import type { Ref } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip, PipSettings } from '../../../src/core/model/clip';
import { getPip, PIP_SIZE } from '../../model/effects/pip';
import { placePicture } from '../../model/simple/fit';
import type { GreenScreenSettings } from '../../model/simple/greenScreen';
import { getGreenScreen, setGreenScreen } from '../../model/simple/greenScreen';
import { Button, FieldRow, Group, SegmentedControl, SelectField, SliderRow, ToggleRow } from '../../ui';
import { putIntoMain } from '../editing/commands';
import { editPicture, livePicture } from './clipEdits';
import { percent } from './values';

const CORNERS: readonly { value: PipSettings['corner']; label: string }[] = [
  { value: 'full', label: t('Whole frame') },
  { value: 'tl', label: t('Top left') },
  { value: 'tr', label: t('Top right') },
  { value: 'bl', label: t('Bottom left') },
  { value: 'br', label: t('Bottom right') },
  { value: 'centre', label: t('Middle') },
];
const ENTRANCES: readonly { value: PipSettings['entrance']; label: string }[] = [
  { value: 'none', label: t('Just appears') },
  { value: 'slide', label: t('Slides in') },
  { value: 'pop', label: t('Pops in') },
  { value: 'fade', label: t('Fades in') },
];
const KEY_COLOURS: readonly { value: GreenScreenSettings['colour']; label: string }[] = [
  { value: 'green', label: t('Green') }, { value: 'blue', label: t('Blue') },
];

interface OverlayProps {
  clip: Clip;
  /** Leads to where the clip is placed. */
  ref?: Ref<HTMLElement>;
}

function PictureInPicture({ clip, ref }: OverlayProps) {
  const { corner, size, entrance } = getPip(clip);
  const set = (action: string, part: Partial<PipSettings>) =>
    editPicture(clip, action, (draft, project) => placePicture(project, draft, part));
  return (
    <Group ref={ref} title={t('Picture in picture')}>
      <SelectField
        label={t('Where')} hideLabel options={CORNERS} value={corner}
        onChange={({ target }) => set(t('Picture in picture'), { corner: target.value as PipSettings['corner'] })}
      />
      {corner !== 'full' && (
        <SliderRow
          label={t('Size')} min={15} max={80} reset={PIP_SIZE} format={percent} value={size}
          {...livePicture<number>(clip, t('Picture size'), (draft, value, project) => placePicture(project, draft, { size: value }))}
        />
      )}
      <FieldRow label={t('Comes in')}>
        <SelectField
          label={t('Comes in')} hideLabel options={ENTRANCES} value={entrance}
          onChange={({ target }) => set(t('Entrance'), { entrance: target.value as PipSettings['entrance'] })}
        />
      </FieldRow>
    </Group>
  );
}

function GreenScreen({ clip }: { clip: Clip }) {
  const { on, colour, strength } = getGreenScreen(clip);
  const set = (part: Partial<GreenScreenSettings>) =>
    editPicture(clip, t('Green screen'), (draft) => setGreenScreen(draft, part));
  return (
    <Group title={t('Green screen')}>
      <ToggleRow label={t('Remove the background colour')} checked={on} onChange={(next) => set({ on: next })} />
      {on && (
        <>
          <SegmentedControl
            label={t('Background colour')} options={KEY_COLOURS} value={colour}
            onChange={(next) => set({ colour: next })}
          />
          <SliderRow
            label={t('Strength')} min={0} max={100} reset={50} format={percent} value={strength}
            {...livePicture<number>(clip, t('Green screen'), (draft, value) => setGreenScreen(draft, { strength: value }))}
          />
        </>
      )}
    </Group>
  );
}

/** What only clips on top of the video have. */
export function OverlayGroups({ clip, ref }: OverlayProps) {
  return (
    <>
      <PictureInPicture clip={clip} ref={ref} />
      <GreenScreen clip={clip} />
      <Group>
        <Button variant="ghost" icon="film" onClick={() => putIntoMain(clip)}>{t('Back into the main video')}</Button>
      </Group>
    </>
  );
}
