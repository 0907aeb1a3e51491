/*
 * Draws the curves section: four RGB curves with eyedroppers for the white and the black point,
 * then five curves that work by hue, brightness or saturation. Nothing is kept here, as each
 * CurveSetting gets the id of its setting and each button the dropper it picks up. The five ids in
 * the lower list serve as React keys too, so they have to differ.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { EYEDROPPERS } from './picks/eyedroppers';
import { CurveSetting, EyedropperButton, EyedropperIcon, GradeSection, Heading } from './settings';

/**
 * Taken out once when the module loads, so eyedroppers has to be evaluated before this module.
 */
const { white, black } = EYEDROPPERS;

export const Curves = () => (
  <GradeSection section="curves" title={t('Curves')} switchId="curvesEnabled">
    <Heading
      actions={(
        <>
          <EyedropperButton dropper={white} tip={t('White point — click the brightest pixel that should be white')}><EyedropperIcon />{t('White')}</EyedropperButton>
          <EyedropperButton dropper={black} tip={t('Black point — click the darkest pixel that should be black')}><EyedropperIcon />{t('Black')}</EyedropperButton>
        </>
      )}
    >
      {t('RGB CURVES')}
    </Heading>
    <div className="grade-curves">
      <CurveSetting id="rgbCurve" label={t('Master')} height={110} />
      <CurveSetting id="redCurve" label={t('Red')} channel="red" height={110} />
      <CurveSetting id="greenCurve" label={t('Green')} channel="green" height={110} />
      <CurveSetting id="blueCurve" label={t('Blue')} channel="blue" height={110} />
    </div>
    <Heading>{t('HUE SATURATION CURVES')}</Heading>
    <div className="grade-curves">
      {['hueVsSat', 'hueVsHue', 'hueVsLuma', 'lumaVsSat', 'satVsSat'].map((id) => <CurveSetting key={id} id={id} channel="hue" height={100} />)}
    </div>
  </GradeSection>
);
