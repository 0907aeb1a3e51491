/*
 * Draws one frame of the docking tree: a tab for each of its panels, a menu button, a maximize
 * button and the place into which the shown panel's element is moved. The frame keeps no state of
 * its own; the tree is handed down, and clicks write to the store, from which the next drawing
 * comes. The section carries the frame's id and panel as data attributes, which takeFocus reads on
 * a press and walkToFrame uses to find the element.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import { classes, EditorIcon, Tabs } from '../../../ui';
import { useKeysInTips } from '../keys/commandKeys';
import { openPanelMenu } from '../menus/menuEntries';
import { set } from '../store/store';
import { useApp } from '../store/useApp';
import { openContextMenu } from '../store/windows';
import { dockPanels } from './dockPanels';
import type { LayoutFrame } from './layout';
import { closePanel, showPanel } from './layout';
import { PanelPlace } from './panelPlaces';
import type { PanelId } from './panels';
import { PANEL_TITLES } from './panels';

/** Panels that share a place as tabs. */
export function WorkspaceFrame({ frame: { id, panels, active }, flexBasis }: { frame: LayoutFrame; flexBasis: string }) {
  const isActive = useApp((state) => state.activeFrame === id);
  const isMaximized = useApp((state) => state.maximizedFrame === id);
  // The shown panel names the whole frame, so the section's label and the menu button's change
  // with the tab.
  const title = PANEL_TITLES[active];
  const withKeys = useKeysInTips();
  // Works as a switch for the button and for the tabs' onOpen. The frame becomes the active one
  // both ways, also when it is restored.
  const maximize = () => set({ maximizedFrame: isMaximized ? null : id, activeFrame: id });
  return (
    <div className="advanced-place" style={{ flexBasis }}>
      <i className="advanced-place__name" aria-hidden="true">{title}</i>
      <section
        className={classes('mv-panel advanced-frame', isActive && 'is-active', isMaximized && 'is-maximized')} aria-label={title}
        data-frame={id} data-panel={active} tabIndex={-1}
      >
        <Tabs
          label={t('Panels')} tabs={panels.map((panel) => ({ id: panel, label: PANEL_TITLES[panel] }))} current={active} opensForDrags
          onSelect={(tab) => {
            // The tabs are built from the frame's panels, so an id that comes back is one of them.
            const panel = tab as PanelId;
            // Layout, active frame and focused panel change in one step, so the keys go to the
            // panel that has just come into sight. That is why this can do without dockPanels,
            // which closing a tab needs: there the focused panel may vanish.
            set(({ layout }) => ({ layout: showPanel(layout, id, panel), activeFrame: id, focusedPanel: panel }));
          }}
          onClose={panels.length > 1 ? (tab) => dockPanels((layout) => closePanel(layout, id, tab as PanelId)) : undefined}
          onMenu={(panel, event) => openContextMenu('panel-tab', event, { panel, frameId: id })} onOpen={maximize}
        >
          <button
            type="button" className="advanced-frame__button" aria-label={t('{item} panel menu', { item: title })} aria-haspopup="menu"
            data-tip={t('{item} panel menu', { item: title })}
            onClick={(event) => openPanelMenu(active, id, event.currentTarget.getBoundingClientRect())}
          >
            <EditorIcon name="panel-menu" />
          </button>
          <button
            type="button" className="advanced-frame__button" aria-label={isMaximized ? t('Restore frame') : t('Maximize frame')}
            data-tip={isMaximized ? t('Restore frame') : withKeys(t('Maximize frame'), 'window.maximizeFrame')}
            onClick={maximize}
          >
            <EditorIcon name={isMaximized ? 'restore' : 'maximize'} />
          </button>
        </Tabs>
        <PanelPlace panel={active} />
      </section>
    </div>
  );
}
