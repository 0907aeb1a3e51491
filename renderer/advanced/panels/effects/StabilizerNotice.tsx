/*
 * Tells whether a clip has been analysed for the stabiliser, and starts, follows or stops that
 * analysis through the shared analysis store.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import { Button, classes, useStore } from '../../../ui';
import { analysis, stopAnalysis } from '../../media/tracking/analysis';
import { analyseWarpStabilizer, stabilizerState } from '../../media/tracking/steadyClip';

/** Runs the analysis without which the stabiliser has nothing to correct. */
export function StabilizerNotice({ clip }: { clip: Clip }) {
  // Takes the whole run, not just its subject, because the progress in `share` is shown too.
  const running = useStore(analysis, (state) => state.running);
  const isAnalysed = stabilizerState(clip) === 'analysed';
  // Defined just while this clip is the subject. It therefore chooses between progress with Stop
  // and the resting text with Analyse; a run for something else leaves the text and disables the
  // button.
  const share = running?.subject === clip.id ? running.share : undefined;
  // The progress is a fraction of the clip's length: a share of 0.5 with 250 frames reads as frame
  // 125 of 250.
  const total = clip.duration;
  const words = isAnalysed ? t('Analysed. Change Smoothness or Method and analyse again to re-measure.') : t('Analysis needed before this clip can be stabilised.');
  return (
    <div className="fx-stabilizer">
      <p className={classes(!isAnalysed && 'is-warning')}>
        {share === undefined ? words : t('Analysing… frame {done} of {total}', { done: Math.round(share * total), total })}
      </p>
      {share === undefined
        ? <Button once variant="primary" size="sm" disabled={running !== null} onClick={() => void analyseWarpStabilizer(clip.id)}>{isAnalysed ? t('Analyse again') : t('Analyse')}</Button>
        : <Button once size="sm" onClick={stopAnalysis}>{t('Stop')}</Button>}
      <small>{t('Deterministic 2D tracking on the clip\'s own luma — the same clip always gives the same result. No motion estimation between frames, so nothing is invented.')}</small>
    </div>
  );
}
