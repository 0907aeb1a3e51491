/*
 * Draws the undo history as a list and lets a press on a row go back to the moment before that
 * step. Undo and redo are dispatched as commands, while a row calls jumpToHistoryEntry directly.
 * Only the first press of a double click counts, because the list has moved by the second and
 * another step lies under the pointer. Rows are keyed by their place in the list, as steps have no
 * id that is used here.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { HistoryEntry } from '../../../model/history/undoHistory';
import { Button, EmptyState, isFirstPress, ListBox } from '../../../ui';
import { keepingInHand } from '../../core/commands/keepingInHand';
import { dispatch } from '../../core/registry/commands';
import type { PanelViews } from '../../core/registry/panels';
import { jumpToHistoryEntry } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { openContextMenu } from '../../core/store/windows';
import '../browse/browse.css';
import './info.css';
import { timeOfDay } from './timeOfDay';

/** The steps that can be undone, the newest first. */
function useSteps(): readonly HistoryEntry[] {
  // Every change of the list changes one of these.
  useApp(({ history }) => history.depth);
  // The depth alone misses a change that leaves the length as it was, such as a new edit after an
  // Undo; the newest entry differs then. Both results are thrown away and serve only to have the
  // panel redrawn.
  useApp(({ history }) => history.entries.at(-1));
  // Entries run from the oldest to the newest, so they are turned round for the list.
  return getState().history.entries.reverse();
}

/** What was done, and the way back to any moment of it. */
function HistoryPanel() {
  const steps = useSteps();
  // Undefined means that nothing can be redone, which disables the button.
  const redoLabel = useApp(({ history }) => history.redoLabel);
  return (
    <div className="browse" onContextMenu={(event) => openContextMenu('history-panel', event, {})}>
      <div className="browse-bar">
        <Button variant="ghost" size="sm" disabled={steps.length === 0} onClick={() => void dispatch('edit.undo')}>{t('Undo')}</Button>
        <Button variant="ghost" size="sm" disabled={redoLabel === undefined} onClick={() => void dispatch('edit.redo')}>{t('Redo')}</Button>
        <span className="info-count mv-cut">{steps.length === 1 ? t('1 step') : t('{entries} steps', { entries: steps.length })}</span>
      </div>
      {steps.length === 0 ? <EmptyState icon="history" title={t('Nothing yet')} text={t('Edits you make appear here.')} /> : (
        <ListBox
          label={t('History')} className="mv-list--rows info-list" items={steps} keyOf={(step) => String(steps.indexOf(step))}
          onPress={(step, event) => { if (isFirstPress(event)) keepingInHand(() => jumpToHistoryEntry(step)); }}
        >
          {(step) => (
            <>
              <i className="info-bullet">{step === steps[0] && '•'}</i>
              <span className="mv-cut" dir="auto">{step.label}</span>
              <time>{timeOfDay(step.at)}</time>
            </>
          )}
        </ListBox>
      )}
    </div>
  );
}

export default { history: HistoryPanel } satisfies PanelViews;
