import { createContext, useContext } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { ParamValue, StoredParam } from '../../../../src/core/model/animation';
import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import { isAnimatedParam } from '../../../../src/core/model/keyframes';
import { writeParam } from '../../../model/attributes/writeParam';
import type { LiveValueProps } from '../../../ui';
import type { RuzudodTarget } from '../../core/state/color';
import { followed } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import { readRuzudodParam } from './gradeValue';
import { ruzudodEdit, timeIn } from './target';

/** The grade that the panel shows. */
export interface ShownGrade {
  clip: Clip;
  /** Null when the clip's item has gone: then nothing can be changed. */
  target: RuzudodTarget | null;
  /** Absent before the first edit: everything stands at its default. */
  grade?: EffectInstance;
}

const Shown = createContext<ShownGrade | null>(null);
export const ShownGradeProvider = Shown.Provider;

export function useShownGrade(): ShownGrade {
  const shown = useContext(Shown);
  if (!shown) throw new Error('No grade is shown here');
  return shown;
}

/** The playhead as the keyframes of a clip's grade count it. Controls without keyframes don't follow it. */
export const useGradeTime = (clip: Clip, stored: StoredParam | undefined): number =>
  useApp(({ playhead }) => (isAnimatedParam(stored) && stored.animated ? timeIn(clip, playhead) : 0));

/** A setting at the playhead, as its control wants it: the film follows the hand and changes once. */
export function useSetting<Value extends ParamValue>(id: string, undo = t('Ruzudod')): Required<LiveValueProps<Value>> {
  const { clip, target, grade } = useShownGrade();
  const stored = grade?.params[id];
  const time = useGradeTime(clip, stored);
  return {
    value: readRuzudodParam<Value>(grade, id, time),
    ...followed(undo, (value: Value) => (target ? ruzudodEdit(target, (now, at) => writeParam(now, id, value, at)) : () => false)),
  };
}
