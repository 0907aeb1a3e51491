/*
 * Shows the grading controls for the focused clip, or a notice where there is no clip or only
 * sound. `RuzudodColorPanel` finds the clip and keeps which of its grades is in view; `Grade`
 * resolves both into a target and shares clip, target and grade with the sections through a
 * provider. A change of scope or grade goes from the toolbar back up through `onView`, and comes
 * down again as props.
 */
import { useEffect, useMemo, useState } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { Sequence } from '../../../../src/core/model/sequence';
import { EmptyState } from '../../../ui';
import { Lockable, OtherHalf, useLocked } from '../../controls';
import { focusedClip } from '../../core/commands/subjects';
import type { PanelViews } from '../../core/registry/panels';
import type { RuzudodTarget } from '../../core/state/color';
import { useApp, useSequence } from '../../core/store/useApp';
import { cancelPicker } from '../../core/store/windows';
import { BasicCorrection } from './BasicCorrection';
import './color.css';
import { Creative } from './Creative';
import { Curves } from './Curves';
import { GradeToolbar } from './GradeToolbar';
import { HslSecondary } from './HslSecondary';
import { useReceivedPicture } from './picks/useReceivedPicture';
import { GradeSection, SliderSetting, SliderSettings } from './settings';
import { ShownGradeProvider } from './shownGrade';
import { gradesOf, ruzudodTargetFor } from './target';
import { Wheels } from './Wheels';

/**
 * The amount has a finer step of its own; the other three take theirs from the catalogue.
 */
const Vignette = () => (
  <GradeSection section="vignette" title={t('Vignette')} switchId="vignetteEnabled">
    <SliderSetting id="vignetteAmount" step={0.05} />
    <SliderSettings ids={['vignetteMidpoint', 'vignetteRoundness', 'vignetteFeather']} />
  </GradeSection>
);

/** Which of a clip's grades is shown. */
interface View {
  scope: RuzudodTarget['scope'];
  /**
   * Counts within the scope, so it goes back to 0 when the scope changes.
   */
  index: number;
}

interface GradeProps extends View {
  clip: Clip;
  sequence: Sequence;
  onView(view: View): void;
}

function Grade({ clip, sequence, scope, index, onView }: GradeProps) {
  const project = useApp((state) => state.project);
  const item = project.items[clip.itemId ?? ''];
  const grades = item ? gradesOf({ clip, item }, scope) : [];
  // Kept as text so that it can be compared by content: an equal target gives the same string, and
  // the object parsed from it stays the same between renders. Otherwise the shared value below
  // could change with every render.
  const targetKey = JSON.stringify(ruzudodTargetFor(project, sequence.id, clip.id, scope, index));
  const target = useMemo(() => JSON.parse(targetKey) as RuzudodTarget | null, [targetKey]);
  /** What all clips of an item share can be changed whatever lies on a locked track. */
  const lockedWith = scope === 'clip' ? clip.id : undefined;
  const isLocked = useLocked(lockedWith);
  // Undefined while the target is null or names no effect among these grades.
  const grade = grades.find(({ id }) => id === target?.effectId);
  const shown = useMemo(() => ({ clip, target, grade }), [clip, target, grade]);
  // An eyedropper is armed for one target. It is put away when the target changes and when the
  // panel goes, so that no click is left waiting for a grade that isn't shown any more.
  useEffect(() => {
    cancelPicker();
    return cancelPicker;
  }, [targetKey]);
  useReceivedPicture();
  return (
    <ShownGradeProvider value={shown}>
      <div className="grade">
        <GradeToolbar isLocked={isLocked} grades={grades} onScope={(next) => onView({ scope: next, index: 0 })} onIndex={(next) => onView({ scope, index: next })} scope={scope} />
        <Lockable id={lockedWith} className="grade-list">
          <BasicCorrection targetKey={targetKey} />
          <Creative />
          <Curves />
          <Wheels />
          <HslSecondary />
          <Vignette />
        </Lockable>
      </div>
    </ShownGradeProvider>
  );
}

/** Grades the focused clip. */
function RuzudodColorPanel() {
  // All hooks come before the early returns, as React needs the same ones in the same order at
  // each render.
  const sequence = useSequence();
  const clip = useApp(focusedClip);
  // Stays while nothing is selected: the next shot is graded in the same place.
  const [view, setView] = useState<View>({ scope: 'clip', index: 0 });
  if (!sequence || !clip) return <EmptyState icon="looks" title={t('No clip selected')} text={t('Select a clip in the Timeline to grade it.')} />;
  if (clip.kind === 'audio') return <EmptyState icon="looks" title={t('Ruzudod Color applies to video clips')}><OtherHalf clip={clip} /></EmptyState>;
  // Without a `key`, `Grade` stays mounted from clip to clip. What belongs to one target has to be
  // cleared by `targetKey`, as the picker is.
  return <Grade clip={clip} sequence={sequence} {...view} onView={setView} />;
}

/**
 * The key is the id under which the panel is shown.
 */
export default { 'ruzudod-color': RuzudodColorPanel } satisfies PanelViews;
