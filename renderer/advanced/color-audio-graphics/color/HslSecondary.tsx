/*
 * Draws the section that keys a range of colours and corrects only that. Three eyedroppers set,
 * widen or narrow the key, six sliders show its bounds, and a mask view helps to judge it.
 * Refinement and the correction itself follow. All values belong to the shown grade and are
 * reached by id through the setting components.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { EditorIcon } from '../../../ui';
import { EYEDROPPERS } from './picks/eyedroppers';
import { EyedropperButton, EyedropperIcon, GradeSection, Heading, SelectSetting, SliderSetting, SliderSettings, WheelSetting } from './settings';

/**
 * The three droppers differ in what a click does to the key: replace it, add to it or take from
 * it.
 */
const { setKey, addToKey, subtractFromKey } = EYEDROPPERS;

/**
 * A low and a high bound each for hue, saturation and brightness. Each id names a setting of the
 * grade and is the React key of its slider, and the sliders appear in this order.
 */
const KEY = [
  ['keyHueLow', t('H low')], ['keyHueHigh', t('H high')], ['keySatLow', t('S low')], ['keySatHigh', t('S high')], ['keyLumaLow', t('L low')],
  ['keyLumaHigh', t('L high')],
] as const;

/**
 * The values are what the maskView setting stores; only the labels are translated.
 */
const MASK_VIEWS = [
  { value: 'off', label: t('Mask: Off') }, { value: 'color-gray', label: t('Color/Gray') }, { value: 'color-black', label: t('Color/Black') },
  { value: 'white-black', label: t('White/Black') },
];

export const HslSecondary = () => (
  <GradeSection section="hsl" title={t('HSL Secondary')} switchId="hslEnabled">
    <Heading
      actions={(
        <>
          <EyedropperButton dropper={setKey} tip={t('Set color — click the colour to key in the monitor')}><EyedropperIcon />{t('Set color')}</EyedropperButton>
          <EyedropperButton dropper={addToKey} tip={t('Add to the key')} label={t('Add to the key')}><EditorIcon name="plus" size={12} /></EyedropperButton>
          <EyedropperButton dropper={subtractFromKey} tip={t('Subtract from the key')} label={t('Subtract from the key')}><EditorIcon name="minus" size={12} /></EyedropperButton>
        </>
      )}
    >
      {t('KEY')}
    </Heading>
    <SelectSetting id="maskView" label={t('Mask view')} named options={MASK_VIEWS} />
    {KEY.map(([id, label]) => <SliderSetting key={id} id={id} label={label} />)}
    <Heading>{t('REFINE')}</Heading>
    <SliderSettings ids={['keyDenoise', 'keyBlur']} />
    <Heading>{t('CORRECTION')}</Heading>
    <div className="grade-wheels"><WheelSetting id="hslCorrection" size={96} /></div>
    <SliderSettings ids={['hslTemperature', 'hslTint', 'hslContrast', 'hslSharpen', 'hslSaturation']} />
  </GradeSection>
);
