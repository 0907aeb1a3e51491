/*
 * Draws the three colour wheels, each with its brightness slider, below a toolbar that compares
 * frames in the program monitor. The wheels change settings of the shown grade by id. The toolbar
 * changes the monitor's state in the store instead, so it leaves the grade alone.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { Button } from '../../../ui';
import { changeMonitor } from '../../core/store/monitors';
import { getState } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { GradeSection, WheelSetting } from './settings';

/**
 * Pairs of the value that the monitor state stores and its label.
 */
const VIEWS = [['side-by-side', t('Side by Side')], ['vertical-split', t('Vertical Split')], ['horizontal-split', t('Horizontal Split')]] as const;

/** Lets the program monitor show the graded frame beside another one. */
function ComparisonViewToolbar() {
  // Only the comparison is subscribed to. The playhead is read at the click on Set Reference, so
  // the toolbar doesn't render again for each frame played.
  const comparison = useApp(({ monitor }) => monitor.comparison);
  // The first button toggles: off from whichever view is on, and on again as side by side, even
  // after a split view.
  const isOn = comparison !== 'off';
  return (
    <div className="grade-compare" role="toolbar" aria-label={t('Comparison View')}>
      <Button size="sm" variant="ghost" pressed={isOn} onClick={() => changeMonitor({ comparison: isOn ? 'off' : 'side-by-side' })}>{t('Comparison View')}</Button>
      {VIEWS.map(([view, label]) => (
        <Button key={view} size="sm" variant="ghost" pressed={comparison === view} onClick={() => changeMonitor({ comparison: view })}>{label}</Button>
      ))}
      <Button size="sm" variant="ghost" tip={t('Use the current frame as the reference')} onClick={() => changeMonitor({ referenceFrame: getState().playhead })}>
        {t('Set Reference')}
      </Button>
    </div>
  );
}

export const Wheels = () => (
  <GradeSection section="wheels" title={t('Color Wheels & Match')} switchId="wheelsEnabled">
    <ComparisonViewToolbar />
    <div className="grade-wheels">
      <WheelSetting id="shadowsWheel" size={92} lumaId="shadowsLuma" />
      <WheelSetting id="midtonesWheel" size={92} lumaId="midtonesLuma" />
      <WheelSetting id="highlightsWheel" size={92} lumaId="highlightsLuma" />
    </div>
  </GradeSection>
);
