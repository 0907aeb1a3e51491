/*
 * Chooses between an empty state, while no sequence is open, and the toolbar, track area and
 * navigator, which each read the sequence from the store themselves.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { Button, EmptyState } from '../../../ui';
import { commandExists, dispatch } from '../../core/registry/commands';
import { activeOf } from '../../core/store/edits';
import { useApp } from '../../core/store/useApp';
import { Navigator } from './Navigator';
import './timeline.css';
import { TimelineToolbar } from './TimelineToolbar';
import { TrackArea } from './TrackArea';

/** The open sequence: tracks under a ruler, its tools above, all of it at once below. */
export function TimelinePanel() {
  // Selecting a boolean instead of the sequence keeps the value equal through edits; it changes
  // only when a sequence opens or closes.
  const isOpen = useApp(({ project }) => activeOf(project) !== null);
  if (!isOpen) return (
    <EmptyState icon="film" title={t('No sequence open')}>
      {commandExists('file.new.sequence') && (
        <Button variant="primary" onClick={() => dispatch('file.new.sequence')}>{t('New Sequence…')}</Button>
      )}
    </EmptyState>
  );
  return (
    <div className="tracks">
      <TimelineToolbar />
      <TrackArea />
      <Navigator />
    </div>
  );
}
