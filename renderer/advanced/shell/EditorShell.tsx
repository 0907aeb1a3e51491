/*
 * Lays out the editor's window from its bars, the workspace and what appears over them, and keeps
 * shortcuts and appearance going while it is mounted. The exports given from outside go into the
 * status bar, and all other surroundings pass on to the title bar.
 */
import { Workspace } from '../core/workspace/Workspace';
import { ContextMenu } from './ContextMenu';
import { DialogHost } from './DialogHost';
import { MenuBar } from './MenuBar';
import './shell.css';
import { StatusBar } from './StatusBar';
import type { Surroundings } from './TitleBar';
import { TitleBar } from './TitleBar';
import { ToastStack } from './ToastStack';
import { useAppearance } from './useAppearance';
import { useShortcuts } from './useShortcuts';
import { WorkspaceBar } from './WorkspaceBar';

/** The frame of the advanced editor. */
export function EditorShell({ exports, ...ways }: Surroundings) {
  useShortcuts();
  useAppearance();
  return (
    <main className="advanced" data-density="compact">
      <TitleBar {...ways} />
      <MenuBar />
      <WorkspaceBar />
      <Workspace />
      <StatusBar>{exports}</StatusBar>
      <ToastStack />
      <ContextMenu />
      <DialogHost />
    </main>
  );
}
