/*
 * Shows the range and the codec of the previews to be rendered, and renders them once confirmed.
 * The range is worked out while drawing and handed to `render` together with the sequence's id, so
 * the work doesn't depend on which sequence is active later. `render` then reports the outcome and
 * may start playback.
 */
import { t, translateValue } from '../../../../packages/app-core/i18n/translator';
import { formatFramesAs } from '../../../../src/core/time/timecode';
import { sequenceDuration } from '../../../model/timeline/lookup';
import { EditorDialog } from '../../controls';
import { workOn } from '../../core/commands/laterWork';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { activeSequence, currentProject } from '../../core/store/edits';
import { toast } from '../../core/store/notices';
import { getState } from '../../core/store/store';
import { useSequence } from '../../core/store/useApp';
import { unrenderedGaps } from '../../media/export/previews/renderedRanges';
import { renderPreviewsInRange } from '../../media/export/previews/renderPreviews';
import { play } from '../../media/transport';

async function render(sequenceId: string, from: number, to: number): Promise<void> {
  const sequence = currentProject().sequences[sequenceId]!;
  // Has to be asked before rendering: afterwards, filled gaps would look as if they had been
  // rendered all along. It also tells the two meanings of 0 frames apart, as a run that made
  // nothing though gaps were open gets neither notice nor playback.
  const isRendered = unrenderedGaps(currentProject(), sequence, from, to).length === 0;
  const frames = await renderPreviewsInRange(sequenceId, from, to);
  if (frames > 0) toast('success', t('Rendered {frames} frames of previews.', { frames: String(frames) }));
  else if (isRendered) toast('info', t('That range was already rendered.'));
  // Another sequence may have been opened during the wait, and `play` is given frames without a
  // sequence, so it would play them in the wrong one.
  const isShown = activeSequence()?.id === sequenceId;
  if (isShown && (frames > 0 || isRendered) && getState().prefs.timeline.playAfterRenderingPreviews) play({ from, stopAt: to });
}

/** `scope`: the command that opened it. */
const RenderPreviewsDialog: DialogView = ({ props: { scope }, onClose }) => {
  const sequence = useSequence();
  if (!sequence) return null;
  const { id, inPoint, outPoint, settings: { timebase, displayFormat, previewFileFormat, previewCodec } } = sequence;
  const isSound = scope === 'sequence.renderAudio';
  // Sound is rendered for the whole sequence, whatever is marked. Otherwise a missing mark falls
  // back to that end of the sequence: with an in point of 20, no out point and 300 frames, the
  // range is 20 to 300.
  const [from, to] = isSound ? [0, sequenceDuration(sequence)] : [inPoint ?? 0, outPoint ?? sequenceDuration(sequence)];
  const [start, end] = [from, to].map((frame) => formatFramesAs(frame, timebase, displayFormat));
  return (
    <EditorDialog
      title={isSound ? t('Render Audio') : t('Render In to Out')} confirmLabel={t('Render')} onClose={onClose}
      onConfirm={() => void workOn('Rendering previews', () => render(id, from, to))}
    >
      <p>{t('Range: {value} →{value2}', { value: start!, value2: ' ' })}{end}</p>
      <p>{t('Preview codec: {previewFileFormat} / {previewCodec}', {
        previewFileFormat: translateValue(previewFileFormat), previewCodec: translateValue(previewCodec),
      })}</p>
    </EditorDialog>
  );
};

/**
 * The key is the name by which `openDialog` finds the view.
 */
export default { 'render-previews': RenderPreviewsDialog } satisfies DialogViews;
