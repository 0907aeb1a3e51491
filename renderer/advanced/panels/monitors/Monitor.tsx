import type { DragEvent } from 'react';
import { dragDataOf } from '../../core/dragData';
import { openInSource, opensInSource } from '../../core/project/openInSource';
import { getState, set } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { openContextMenu } from '../../core/store/windows';
import { MonitorToolbar } from './MonitorToolbar';
import { MonitorTransportBar } from './MonitorTransportBar';
import './monitors.css';
import type { MonitorKind } from './kinds';
import { panelOf } from './kinds';
import { MulticamGrid } from './MulticamGrid';
import { PictureArea } from './PictureArea';

/** The item that is dragged here from the project, if the source monitor can show it. */
function draggedItem({ dataTransfer }: DragEvent): string | undefined {
  const dragged = dragDataOf(dataTransfer);
  return dragged?.kind === 'item' && opensInSource(getState().project.items[dragged.value]) ? dragged.value : undefined;
}

const followItem = (event: DragEvent) => { if (draggedItem(event) !== undefined) event.preventDefault(); };

const takesItems = {
  onDragEnter: followItem,
  onDragOver: followItem,
  onDrop(event: DragEvent) {
    followItem(event);
    const itemId = draggedItem(event);
    if (itemId !== undefined) openInSource(itemId);
  },
};

/** A picture of the open project, with the controls that play it. */
export function Monitor({ kind }: { kind: MonitorKind }) {
  const panel = panelOf(kind);
  const hasCameras = useApp(({ monitor }) => kind === 'program' && monitor.multicamView);
  const surface = kind === 'source' ? 'source-monitor' : 'program-monitor';
  return (
    <div
      className="monitor" onContextMenu={(event) => openContextMenu(surface, event, { kind })}
      // Commands act on the monitor in use, also when it is used by keyboard.
      onFocus={() => { if (getState().focusedPanel !== panel) set({ focusedPanel: panel }); }}
      {...kind === 'source' && takesItems}
    >
      <MonitorToolbar kind={kind} />
      <PictureArea kind={kind} />
      {hasCameras && <MulticamGrid />}
      <MonitorTransportBar kind={kind} />
    </div>
  );
}
