import { t } from '../../../../packages/app-core/i18n/translator';
import { hostErrorMessage } from '../../../bridge/host';
import { writeParam } from '../../../model/attributes/writeParam';
import { applyEdit } from '../../../model/store/edit';
import { clipEnd } from '../../../model/timeline/lookup';
import type { RuzudodTarget } from '../../core/state/color';
import { activeOf } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { measureFrame } from '../../media/playback/measureFrame';
import type { LumaStats, MeasuredPixels } from '../scopes/lumaStats';
import { lumaStats } from '../scopes/lumaStats';
import { autoToneFromStats } from './autoToneFromStats';
import { isolate, receivedBy } from './received';
import { focusedRuzudodTarget, isRuzudodTargetCurrent, resolveRuzudodTarget, updateRuzudod } from './target';

/** The pixels that a clip covers, in one row: the bars beside an upright picture aren't dark parts of it. */
function pixelsOf({ data }: ImageData): MeasuredPixels {
  const pixels = new Uint32Array(data.buffer, data.byteOffset, data.length / 4);
  const opacity = (pixel: number) => pixel >>> 24;
  const most = pixels.reduce((highest, pixel) => Math.max(highest, opacity(pixel)), 0);
  // The colours of soft edges are too coarse.
  const covered = pixels.filter((pixel) => opacity(pixel) > most / 2);
  return { data: new Uint8Array(covered.buffer), width: covered.length, height: 1 };
}

/** The frame under the playhead as the tone settings receive it. Fails in words for people. */
async function measuredTone(target: RuzudodTarget): Promise<LumaStats> {
  const { project, playhead, scopes } = getState();
  const clip = resolveRuzudodTarget(project, target)?.clip;
  // Another clip's frame would say nothing of this one.
  if (!clip || playhead < clip.start || playhead >= clipEnd(clip)) throw new Error(t('Move the playhead to a visible frame first.'));
  const received = applyEdit(project, (draft) => {
    isolate(draft, target);
    return receivedBy(target, 'tone')(draft, null);
  }) ?? project;
  const sequence = activeOf(received);
  const measured = sequence && await measureFrame({ project: received, sequence }, playhead, 'transparent');
  if (!measured || measured.isEmpty) throw new Error(t('Move the playhead to a visible frame first.'));
  if (measured.missing.length > 0) throw new Error(t('This frame contains unavailable media or a source unsupported by Auto Tone.'));
  const pixels = pixelsOf(measured.picture);
  if (pixels.width === 0) throw new Error(t('Move the playhead to a visible frame first.'));
  return lumaStats(pixels, scopes.options.colorspace);
}

let newest = 0;

/** Sets the tone from the frame under the playhead. Answers whether it did. A newer run, or `isWanted`, makes it give up. */
export async function autoTone(target = focusedRuzudodTarget(), isWanted = () => true): Promise<boolean> {
  if (!target || !isRuzudodTargetCurrent(target)) {
    toast('warning', t('Select a video clip first.'));
    return false;
  }
  const run = ++newest;
  const { project, playhead } = getState();
  try {
    const values = autoToneFromStats(await measuredTone(target));
    const now = getState();
    if (run !== newest || now.project !== project || now.playhead !== playhead || !isRuzudodTargetCurrent(target) || !isWanted()) {
      toast('info', t('Auto Tone cancelled because the frame or colour target changed.'));
      return false;
    }
    updateRuzudod(target, t('Auto Tone'), (grade, time) => {
      for (const [id, value] of Object.entries({ basicEnabled: true, ...values })) writeParam(grade, id, value, time);
    });
    const { exposure } = values;
    toast('success', t('Auto tone from the measured frame: exposure {value}{exposure}.', { value: exposure >= 0 ? '+' : '', exposure }));
    return true;
  } catch (error) {
    if (run === newest && isWanted()) toast('error', t('Auto Tone could not read this frame.'), hostErrorMessage(error));
    return false;
  }
}
