/*
 * Draws the section for input table, HDR, white balance and tone, and runs Auto Tone from a button
 * of its own. The settings are named by id, and the setting components read and write them on the
 * shown grade. Resetting the tone goes through updateRuzudod as one named edit, while Auto Tone is
 * asynchronous and has to notice when its button has gone. A new targetKey remounts that button,
 * which gives up the run for the earlier target.
 */
import { useEffect, useRef, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { RUZUDOD_TONE_PARAMS } from '../../../../src/core/color/gradeSections';
import { Button } from '../../../ui';
import { autoTone } from './autoTone';
import { InputLut } from './InputLut';
import { EYEDROPPERS } from './picks/eyedroppers';
import { resetSettings } from './received';
import { EyedropperButton, EyedropperIcon, GradeSection, Heading, SliderSetting, SliderSettings, SwitchSetting } from './settings';
import { useSetting, useShownGrade } from './shownGrade';
import { updateRuzudod } from './target';

/** Sets the tone from the frame. What it began for another clip is dropped. */
function AutoToneButton() {
  const { target } = useShownGrade();
  const [isBusy, setBusy] = useState(false);
  // Marks the run that still counts. A ref outlives renders without causing any, and a running
  // start() reads its present value.
  const run = useRef<object | null>(null);
  // On unmount no run counts any more, so isWanted answers false and autoTone writes nothing.
  useEffect(() => () => { run.current = null; }, []);
  const start = async () => {
    // Each click makes a new object, and no two are equal by ===, so only the latest run
    // recognises itself.
    const own = run.current = {};
    setBusy(true);
    await autoTone(target, () => run.current === own);
    // After an unmount, or a later run, the busy state isn't this run's to change.
    if (run.current === own) setBusy(false);
  };
  return (
    <Button
      variant="ghost" size="sm" disabled={isBusy} tip={t('Set the tone sliders from the measured frame (histogram stretch, no estimation)')}
      onClick={() => void start()}
    >
      {isBusy ? t('Measuring…') : t('Auto')}
    </Button>
  );
}

export function BasicCorrection({ targetKey }: { targetKey: string }) {
  const { target } = useShownGrade();
  const { value: isHdr } = useSetting<boolean>('hdrEnabled');
  const resetTone = () => {
    if (target) updateRuzudod(target, t('Reset Tone'), (grade) => resetSettings(grade, RUZUDOD_TONE_PARAMS));
  };
  return (
    <GradeSection section="basic" title={t('Basic Correction')} switchId="basicEnabled" undo={t('Basic Correction')} defaultOpen>
      <InputLut />
      <SwitchSetting id="hdrEnabled" />
      {isHdr && <SliderSetting id="hdrWhite" label={t('HDR White')} unit={t(' nits')} />}
      <Heading
        actions={(
          <EyedropperButton dropper={EYEDROPPERS.balance} tip={t('WB Selector — click a neutral pixel in the Program Monitor')}><EyedropperIcon />{t('WB')}</EyedropperButton>
        )}
      >
        {t('WHITE BALANCE')}
      </Heading>
      <SliderSettings ids={['temperature', 'tint']} />
      <Heading actions={<><Button variant="ghost" size="sm" onClick={resetTone}>{t('Reset Tone')}</Button><AutoToneButton key={targetKey} /></>}>{t('TONE')}</Heading>
      <SliderSettings ids={['exposure', 'contrast', 'highlights', 'shadows', 'whites', 'blacks']} />
      <SliderSetting id="saturation" unit="%" />
    </GradeSection>
  );
}
