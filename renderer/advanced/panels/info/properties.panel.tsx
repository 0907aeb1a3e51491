import { t } from '../../../../packages/app-core/i18n/translator';
import { Button } from '../../../ui';
import { pressedClip } from '../../core/commands/subjects';
import type { PanelViews } from '../../core/registry/panels';
import { panelRegistry } from '../../core/registry/panels';
import type { AppState } from '../../core/store/appState';
import { useApp } from '../../core/store/useApp';
import { revealPanel } from '../../core/workspace/revealPanel';
import '../browse/browse.css';
import './info.css';
import { InfoPanel } from './InfoPanel';

/** The title that the selected clip shows. */
function selectedGraphic(state: AppState) {
  const { graphics, items } = state.project;
  return graphics[items[pressedClip(state)?.itemId ?? '']?.graphicId ?? ''];
}

/** What a title is made of; the facts of anything else. */
function PropertiesPanel() {
  const graphic = useApp(selectedGraphic);
  if (!graphic) return <InfoPanel />;
  const { name, layers, width, height } = graphic;
  return (
    <div className="browse-scroll info-graphic">
      <strong dir="auto">{name}</strong>
      <p className="mv-hint">{t('{count} layer(s) · {width}×{height}', { count: layers.length, width: String(width), height: String(height) })}</p>
      {panelRegistry.get('essential-graphics') && (
        <Button onClick={() => revealPanel('essential-graphics')}>{t('Open in Essential Graphics')}</Button>
      )}
    </div>
  );
}

export default { properties: PropertiesPanel } satisfies PanelViews;
