import { t } from '../../../../packages/app-core/i18n/translator';
import type { Sequence } from '../../../../src/core/model/sequence';
import { formatFramesAs } from '../../../../src/core/time/timecode';
import { outPointAt } from '../../../model/timeline/marks';
import { Button } from '../../../ui';
import { formDialog, TimecodeField } from '../../controls';
import type { DialogView, DialogViews } from '../../core/registry/dialogs';
import { activeSequence } from '../../core/store/edits';
import { getState } from '../../core/store/store';

const MARKS = { videoIn: t('Video In'), videoOut: t('Video Out'), audioIn: t('Audio In'), audioOut: t('Audio Out') };
type Mark = keyof typeof MARKS;

interface Position {
  mark: Mark;
  /** As the dialog found it. */
  sequence: Sequence;
  /** Frames. */
  position: number;
}

/** Of "markers.markSplit.videoIn": the mark, at its place or at the playhead. */
function markOf({ commandId }: { commandId?: unknown }): Position | string {
  const sequence = activeSequence();
  const mark = String(commandId).split('.').at(-1) as Mark;
  return sequence ? { mark: mark in MARKS ? mark : 'videoIn', sequence, position: sequence.splitMarks?.[mark] ?? getState().playhead } : t('Open a sequence first.');
}

const timeOf = ({ sequence: { splitMarks, settings } }: Position, mark: Mark): string | undefined => {
  const frame = splitMarks?.[mark];
  return frame === undefined ? undefined : formatFramesAs(frame, settings.timebase, settings.displayFormat);
};

/** "Current split marks: Video In 00:00:04:00 · Video Out — · …" */
const currentMarks = (values: Position): string => t('Current split marks:{value}', { value: ' ' })
  + (Object.keys(MARKS) as Mark[]).map((mark) => `${MARKS[mark]} ${timeOf(values, mark) ?? '—'}`).join(' · ');

const MarkSplitDialog = formDialog<Position>({
  title: t('Mark Split'),
  subject: ({ mark }) => MARKS[mark],
  confirmLabel: t('Mark'),
  values: markOf,
  rows: ({ mark, sequence: { settings: { timebase, displayFormat } } }) => [
    {
      label: MARKS[mark],
      draw: ({ position }, change) => (
        <>
          <TimecodeField label={MARKS[mark]} rate={timebase} format={displayFormat} value={position} onCommit={(frame) => change({ position: frame })} />
          <Button size="sm" onClick={() => change({ position: getState().playhead })}>{t('At playhead')}</Button>
        </>
      ),
    },
    { note: currentMarks },
  ],
  undo: t('Mark Split'),
  edit(_, sequence, { mark, position, sequence: found }) {
    if (!sequence) return false;
    sequence.splitMarks = { ...sequence.splitMarks, [mark]: position };
    // What is marked contains the picture and the sound.
    if (mark === 'videoIn' || mark === 'audioIn') sequence.inPoint = Math.min(sequence.inPoint ?? position, position);
    else sequence.outPoint = Math.max(sequence.outPoint ?? 0, outPointAt(found, position));
    return true;
  },
});

const GoToSplitDialog = formDialog<Position>({
  title: t('Go to Split'),
  subject: ({ mark }) => MARKS[mark],
  confirmLabel: t('Go To'),
  values: markOf,
  rows: [
    {
      note(values) {
        const [item, time] = [MARKS[values.mark], timeOf(values, values.mark)];
        return time === undefined ? t('{item} is not marked yet.', { item }) : `${t('{item} is marked at', { item })} ${time}.`;
      },
    },
    { note: currentMarks },
  ],
  undo: t('Go to Split Mark'),
  edit(_, sequence, { mark }) {
    const frame = sequence?.splitMarks?.[mark];
    if (!sequence || frame === undefined) return false;
    sequence.playhead = frame;
    return true;
  },
});

/** `commandId`: the command that opened it. */
const SplitMarksDialog: DialogView = (dialog) => (
  String(dialog.props.commandId).includes('goToSplit') ? <GoToSplitDialog {...dialog} /> : <MarkSplitDialog {...dialog} />
);

export default { 'split-marks': SplitMarksDialog } satisfies DialogViews;
