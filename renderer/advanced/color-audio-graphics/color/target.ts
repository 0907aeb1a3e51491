import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { EffectInstance } from '../../../../src/core/model/effects';
import type { Project, ProjectItem } from '../../../../src/core/model/project';
import { newEffect } from '../../../model/effects/effects';
import { findClip, openClips } from '../../../model/timeline/lookup';
import { focusedClip } from '../../core/commands/subjects';
import type { RuzudodTarget } from '../../core/state/color';
import type { ProjectEdit } from '../../core/store/edits';
import { activeOf, mutate } from '../../core/store/edits';
import { getState } from '../../core/store/store';

/**
 * Where an edit of colours goes: one of a clip's grades, or one that all clips of its item share. It is looked up before each
 * edit, so that nothing lands on another clip, another project or another grade than the one that a person sees.
 */

interface Graded {
  clip: Clip;
  item: ProjectItem;
}

const isGrade = ({ effectId }: EffectInstance) => effectId === 'ruzudod';

const effectsOf = ({ clip, item }: Graded, scope: RuzudodTarget['scope']): readonly EffectInstance[] =>
  (scope === 'master' ? item.masterEffects ?? [] : clip.effects);

/** The grades of a clip or of its item, in the order in which they are applied. */
export const gradesOf = (graded: Graded, scope: RuzudodTarget['scope']): EffectInstance[] => effectsOf(graded, scope).filter(isGrade);

function gradedClip(project: Project, sequenceId: string, clipId: string): Graded | undefined {
  const sequence = project.sequences[sequenceId];
  const clip = sequence && findClip(sequence, clipId);
  const item = project.items[clip?.itemId ?? ''];
  return clip && item && clip.kind !== 'audio' ? { clip, item } : undefined;
}

/** Null for sounds, and for clips whose item has gone. An index past the last grade means that one. */
export function ruzudodTargetFor(
  project: Project, sequenceId: string, clipId: string, scope: RuzudodTarget['scope'] = 'clip', index = 0,
): RuzudodTarget | null {
  const graded = gradedClip(project, sequenceId, clipId);
  if (!graded) return null;
  const grades = gradesOf(graded, scope);
  const grade = grades[Math.min(Math.max(0, index), grades.length - 1)];
  return { projectId: project.id, sequenceId, clipId, itemId: graded.item.id, scope, effectId: grade?.id ?? null };
}

export interface ResolvedTarget extends Graded {
  /** Null while there is none. */
  effect: EffectInstance | null;
}

/** Null when the target has gone, or when a grade has come where there was none. */
export function resolveRuzudodTarget(project: Project, target: RuzudodTarget): ResolvedTarget | null {
  const graded = project.id === target.projectId ? gradedClip(project, target.sequenceId, target.clipId) : undefined;
  if (graded?.item.id !== target.itemId) return null;
  const grades = gradesOf(graded, target.scope);
  const effect = grades.find(({ id }) => id === target.effectId) ?? null;
  return (target.effectId === null ? grades.length === 0 : effect) ? { ...graded, effect } : null;
}

export function focusedRuzudodTarget(): RuzudodTarget | null {
  const { project } = getState();
  const clip = focusedClip();
  return clip && project.activeSequenceId ? ruzudodTargetFor(project, project.activeSequenceId, clip.id) : null;
}

/** Whether the target is what a person has in front of them. */
export const isRuzudodTargetCurrent = (target: RuzudodTarget): boolean =>
  activeOf(getState().project)?.id === target.sequenceId && focusedClip()?.id === target.clipId
  && resolveRuzudodTarget(getState().project, target) !== null;

/**
 * Where an edit of the grade goes. Null when the target has gone, or its clip lies on a locked track; a grade that all clips of the item
 * share isn't that track's.
 */
function editedRuzudodTarget(project: Project, target: RuzudodTarget): ResolvedTarget | null {
  const found = resolveRuzudodTarget(project, target);
  const isOpen = target.scope === 'master' || (found && openClips(project.sequences[target.sequenceId]!, [target.clipId]).length > 0);
  return isOpen ? found : null;
}

export const newRuzudodInstance = (): EffectInstance => newEffect('ruzudod');

function addGrade({ clip, item }: Graded, scope: RuzudodTarget['scope'], grade: EffectInstance): void {
  if (scope === 'master') item.masterEffects = [...item.masterEffects ?? [], grade];
  else clip.effects.push(grade);
}

/** `time`: the playhead, in frames from the clip's start, within the clip. */
export type GradeEdit = (grade: EffectInstance, time: number) => void;

export const timeIn = ({ start, duration }: Pick<Clip, 'start' | 'duration'>, playhead: number): number =>
  Math.min(duration - 1, Math.max(0, playhead - start));

/** The edit for `mutate` and `previewEdit`. The first one that changes anything makes the grade. */
export function ruzudodEdit(target: RuzudodTarget, edit: GradeEdit): ProjectEdit {
  const { playhead } = getState();
  return (project) => {
    const found = editedRuzudodTarget(project, target);
    if (!found) return false;
    const grade = found.effect ?? newRuzudodInstance();
    const before = JSON.stringify(grade);
    edit(grade, timeIn(found.clip, playhead));
    if (JSON.stringify(grade) === before) return false;
    if (!found.effect) addGrade(found, target.scope, grade);
    return true;
  };
}

/** One step. False, and no trace, when the target isn't what a person sees, or when nothing changes. */
export const updateRuzudod = (target: RuzudodTarget, label: string, edit: GradeEdit): boolean =>
  isRuzudodTargetCurrent(target) && mutate(label, ruzudodEdit(target, edit));

/** Adds a further grade after the others. */
export const addRuzudodPass = (target: RuzudodTarget): boolean =>
  isRuzudodTargetCurrent(target) && mutate(t('Add Ruzudod Color'), (project) => {
    const found = editedRuzudodTarget(project, target);
    if (!found) return false;
    addGrade(found, target.scope, newRuzudodInstance());
    return true;
  });

/** The grade as it is now, or a new one where there is none. Null when the target has gone. */
export function ruzudodInstanceCopy(target: RuzudodTarget): EffectInstance | null {
  const found = resolveRuzudodTarget(getState().project, target);
  return found && structuredClone(found.effect ?? newRuzudodInstance());
}
