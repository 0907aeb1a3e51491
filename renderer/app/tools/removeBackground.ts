import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Mask } from '../../../src/core/model/effects';
import { invokeMain } from '../../bridge/invoke';
import { newEffect, removeEffects } from '../../model/effects/effects';
import { NAMES, placeEffect } from '../../model/simple/effects';
import { forgetMattePictures } from '../../render/files/mattes';
import { commitOnClip } from '../editing/clipSteps';
import { simpleStore } from '../store/simpleStore';
import { ensureMattes } from './ensureMattes';
import { runHelperJob } from './helperJob';
import { framesASecond, usedSpan } from './sourceSpan';
import { commitResult, toolClip } from './toolClip';

/** Matte pictures a second. */
const RATE = 6;

export const hasRemovedBackground = (clip: Clip): boolean => clip.effects.some(({ name }) => name === NAMES.background);

const dropEffect = (clip: Clip): void => removeEffects(clip, ({ name }) => name === NAMES.background);

/** Covers everything but the subject. */
const aroundSubject = (matte: NonNullable<Mask['matte']>): Mask => ({
  id: `matte-${Date.now()}`,
  name: t('Subject'),
  kind: 'matte',
  points: [],
  feather: 2,
  opacity: 100,
  expansion: 0,
  inverted: true,
  matte,
});

/**
 * Leaves the person of a clip and makes the rest transparent. False when nothing was changed; fails with the reason,
 * also when the clip was changed meanwhile.
 */
export async function removeBackground(
  clipId: string, report: (share: number) => void = () => undefined, isStopped: () => boolean = () => false,
): Promise<boolean> {
  const found = toolClip(clipId);
  if (!found) return false;
  const { clip, path } = found;
  const { start, seconds } = usedSpan(clip, framesASecond(found.project, clip));
  const name = [clip.itemId, Math.round(start * 1000), Math.round(seconds * 1000)].join('-');
  const out = `${await invokeMain<string>('matte:dir')}/${name}.mvmt`;
  const job = { path, start, seconds, rate: RATE, out };
  const { isCancelled, result } = await runHelperJob<NonNullable<Mask['matte']>>('bg', job, report, isStopped);
  if (isCancelled || isStopped() || !result) return false;

  const { file, rate, count, width, height } = result;
  // It may have taken the place of an older one, as after another footage came into the clip.
  forgetMattePictures(file);
  const isDone = commitResult(found, t('Remove the background'), (now) => {
    dropEffect(now);
    const mask = aroundSubject({ file, rate, start: result.start, count, width, height });
    placeEffect(now, { ...newEffect('alpha-adjust', NAMES.background, { opacity: 0 }), masks: [mask] });
  });
  const { project } = simpleStore.get();
  if (isDone && project) await ensureMattes(project);
  return isDone;
}

export function keepBackground(clipId: string): void {
  commitOnClip(clipId, t('Keep the background'), dropEffect);
}
