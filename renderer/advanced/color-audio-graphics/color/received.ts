import { RUZUDOD_EFFECT } from '../../../../src/core/catalogue/effects/ruzudod';
import type { GradeSection } from '../../../../src/core/color/gradeSections';
import { RUZUDOD_TONE_PARAMS, ruzudodSectionParams } from '../../../../src/core/color/gradeSections';
import type { EffectInstance } from '../../../../src/core/model/effects';
import { defaultParamValues } from '../../../../src/core/model/params';
import type { Project } from '../../../../src/core/model/project';
import type { Track } from '../../../../src/core/model/sequence';
import { gradesColours } from '../../../model/effects/effects';
import { isAdjustmentLayer } from '../../../model/frameGraph/effects';
import { forReading } from '../../../model/timeline/reading';
import type { RuzudodTarget } from '../../core/state/color';
import type { ProjectEdit } from '../../core/store/edits';
import { resolveRuzudodTarget } from './target';

/** What measures colours: the white balance, the tone, the RGB curves, and the key of the secondary correction. */
export type Measuring = 'balance' | 'tone' | 'curves' | 'key';

/** In the order in which a grade applies them. */
const SECTIONS: readonly GradeSection[] = ['basic', 'curves', 'creative', 'wheels', 'hsl', 'vignette'];
const from = (section: GradeSection): readonly string[] => SECTIONS.slice(SECTIONS.indexOf(section)).flatMap((each) => ruzudodSectionParams(each) ?? []);

const TONE = [...RUZUDOD_TONE_PARAMS, 'hdrEnabled', ...from('curves')];
/** Each with all that comes after it. */
const FOLLOWING: Record<Measuring, readonly string[]> = { balance: ['temperature', 'tint', ...TONE], tone: TONE, curves: from('curves'), key: from('hsl') };

/** Sets settings of a grade back to how the catalogue has them. */
export function resetSettings(grade: EffectInstance, ids: readonly string[]): void {
  const wanted = new Set(ids);
  Object.assign(grade.params, defaultParamValues({ params: RUZUDOD_EFFECT.params.filter(({ id }) => wanted.has(id)) }));
}

const trackOf = (tracks: readonly Track[], { clipId }: RuzudodTarget): number =>
  tracks.findIndex(({ clips }) => forReading(clips).some(({ id }) => id === clipId));

/** What adjustment layers do to a clip. */
function effectsOver(project: Project, target: RuzudodTarget): EffectInstance[] {
  const { videoTracks } = project.sequences[target.sequenceId]!;
  const over = videoTracks.slice(trackOf(videoTracks, target) + 1).flatMap(({ clips }) => clips);
  return over.filter((clip) => isAdjustmentLayer(project, clip))
    .flatMap(({ itemId, effects }) => [...project.items[itemId!]!.masterEffects ?? [], ...effects]);
}

/**
 * Lets the film show a clip without the titles, captions and other pictures over and under it: they say nothing of its own tone. An
 * adjustment layer has none but that of what lies under it.
 */
export function isolate(project: Project, target: RuzudodTarget): void {
  const { clip } = resolveRuzudodTarget(project, target)!;
  const { videoTracks, captionTracks } = project.sequences[target.sequenceId]!;
  const own = trackOf(videoTracks, target);
  const others = videoTracks.filter((_, at) => at > own || (at < own && !isAdjustmentLayer(project, clip)));
  for (const other of others.flatMap(({ clips }) => clips)) if (!isAdjustmentLayer(project, other)) other.enabled = false;
  for (const track of captionTracks) track.hidden = true;
  // In a dissolve, another clip is seen through it.
  videoTracks[own]!.transitions = [];
  // Blurred bars are darker than the picture.
  if (clip.frameScaling === 'fit-blur') clip.frameScaling = 'set-to-frame';
  // Its matte is one of those pictures.
  for (const effect of clip.effects) if (effect.effectId === 'track-matte-key') effect.enabled = false;
}

/**
 * Lets the film show the picture that a setting receives: what it does itself, and all that is graded after it, left out. So a
 * colour that is measured there doesn't depend on what was set before.
 */
export const receivedBy = (target: RuzudodTarget, measuring: Measuring): ProjectEdit => (project) => {
  const found = resolveRuzudodTarget(project, target);
  if (!found) return false;
  const { clip, item, effect } = found;
  if (effect) {
    resetSettings(effect, FOLLOWING[measuring]);
    // It is switched on with what is measured, and its input LUT with it.
    if (measuring === 'balance' || measuring === 'tone') effect.params.basicEnabled = true;
  }
  const chain = [...item.masterEffects ?? [], ...clip.effects];
  const own = effect ? chain.indexOf(effect) : target.scope === 'master' ? (item.masterEffects?.length ?? 0) - 1 : chain.length;
  for (const later of [...chain.slice(own + 1), ...effectsOver(project, target)]) if (gradesColours(later)) later.enabled = false;
  return true;
};
