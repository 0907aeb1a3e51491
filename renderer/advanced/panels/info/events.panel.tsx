/*
 * Lists the notices held in the store with their time, kind and text, and a second line where
 * there is one. The store has them oldest first; toReversed makes a turned copy for drawing,
 * whereas reverse would turn the array of the store itself.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { EmptyState, Icon } from '../../../ui';
import type { PanelViews } from '../../core/registry/panels';
import type { Toast } from '../../core/state/notices';
import { useApp } from '../../core/store/useApp';
import '../browse/browse.css';
import './info.css';
import { timeOfDay } from './timeOfDay';

/**
 * The type asks for a word for each kind of toast, so a kind added later without one fails to
 * compile.
 */
const KINDS: Readonly<Record<Toast['kind'], string>> = { info: t('info'), success: t('success'), warning: t('warning'), error: t('error') };

/** What the person is being told, the newest first. */
function EventsPanel() {
  const toasts = useApp((state) => state.toasts);
  if (toasts.length === 0) {
    return <EmptyState icon="list" title={t('No events')} text={t('Warnings and errors from imports, renders and exports appear here.')} />;
  }
  return (
    <ul className="browse-scroll info-events" tabIndex={0}>
      {toasts.toReversed().map(({ id, kind, at, text, detail }) => (
        <li key={id} className={`is-${kind}`}>
          <Icon name={kind} size={14} />
          <p><time>{timeOfDay(at)}</time> <small>{KINDS[kind]}</small></p>
          <p className="mv-told">{text}</p>
          {detail && <p className="mv-hint mv-told">{detail}</p>}
        </li>
      ))}
    </ul>
  );
}

export default { events: EventsPanel } satisfies PanelViews;
