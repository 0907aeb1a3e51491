import { t } from '../../../../packages/app-core/i18n/translator';
import type { ExportJob } from '../../../../src/core/export/exportJob';
import type { ExportSettings } from '../../../../src/core/export/exportSettings';
import { defaultExportSettings } from '../../../../src/core/export/exportSettings';
import type { HostInfo } from '../../../../src/core/host/hostInfo';
import { createCaptionStyle } from '../../../../src/core/model/captions';
import type { Project } from '../../../../src/core/model/project';
import { createProject } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import type { Preferences } from '../../../../src/core/project/preferences';
import { defaultPreferences } from '../../../../src/core/project/preferences';
import { UndoHistory } from '../../../model/history/undoHistory';
import type { RecentEntry } from '../../../model/housekeeping/recentProjects';
import type { Edit } from '../../../model/store/edit';
import type { TransitionDefaults } from '../../../model/timeline/transitions';
import { defaultTransitionSettings } from '../../../model/timeline/transitions';
import type { KeyboardLayout } from '../keys/keyboardLayout';
import { DEFAULT_KEYBOARD_LAYOUT } from '../keys/keyboardLayout';
import type { ContextMenuState } from '../menus/contextMenu';
import type { ClipboardContent } from '../../../model/placing/clipboard';
import type { ClipQuery } from '../../../model/placing/findClips';
import type { PickerRequest, ScopeOptions, ScopePresetId } from '../state/color';
import { defaultScopeOptions } from '../state/color';
import type { MonitorSettings, PlaybackState, SourceMonitorState } from '../state/monitors';
import { initialMonitor, initialSource } from '../state/monitors';
import type { DialogEntry, Toast } from '../state/notices';
import type { Selection } from '../state/selection';
import { emptySelection } from '../state/selection';
import type { EssentialSoundState } from '../state/sound';
import type { HeldCut, TimelineViewState, ToolId, TrimModeState } from '../state/timeline';
import { WORKSPACE_LAYOUTS } from '../workspace/builtIn';
import type { WorkspaceLayout } from '../workspace/layout';
import type { PanelId } from '../workspace/panels';

/**
 * Everything that the advanced editor knows. Replaced on every change, never changed in place. Ids in it may point at
 * nothing after an undo, a deletion or the opening of another project.
 */
export interface AppState {
  /** Counts the changes, for caches outside. No component selects it: it would be drawn at every change. */
  version: number;

  /** The playhead of its active sequence stands in `playhead`; `currentProject()` has it inside. */
  project: Project;
  /** Frames of the active sequence. Apart from the project, which would otherwise be a new one for each frame played. */
  playhead: number;
  /** An edit that a hand still moves: monitors show the film with it. See `previewEdit`. */
  tried: Edit<Project> | null;
  history: UndoHistory;
  /** The project has changes that are not in its file. */
  dirty: boolean;
  /** Names the project's recovery copy. Empty while no project is open. */
  recoveryKey: string;
  /** Paths of its media at which nothing was found. */
  lostFiles: ReadonlySet<string>;

  /** A built-in one or one of the person's own; see `workspace/workspaces.ts`. */
  workspace: string;
  layout: WorkspaceLayout;
  /** Ids of frames: the one drawn over all others, and the one pressed last. */
  maximizedFrame: string | null;
  activeFrame: string | null;
  /** Whose keys are tried first. */
  focusedPanel: PanelId;

  tool: ToolId;
  selection: Selection;
  clipboard: ClipboardContent | null;
  /** Items that Cut took, which Paste moves into the bin that is shown. */
  cutItemIds: readonly string[];
  transitionDefaults: TransitionDefaults;
  trimMode: TrimModeState | null;
  heldCut: HeldCut | null;
  timelineView: TimelineViewState;

  source: SourceMonitorState;
  monitor: MonitorSettings;
  playback: PlaybackState;
  scopes: { preset: ScopePresetId; options: ScopeOptions };
  picker: PickerRequest | null;
  /** By clip id. */
  essentialSound: Record<string, EssentialSoundState>;

  /** What was searched last in the sequence: Find Next goes on with it. */
  clipQuery: ClipQuery;
  effectSearch: string;
  effectsFilter: 'all' | 'video' | 'audio' | 'transitions';
  effectsAcceleratedOnly: boolean;
  projectView: 'list' | 'icon' | 'freeform';
  projectSort: { column: string; ascending: boolean };
  /** Narrows what the Project panel lists, as long as that is open. */
  projectSearch: string;
  /** May be a search bin, or gone: what adds items asks `targetBin()`. */
  currentBinId: string;
  mediaBrowserPath: string | null;
  /**
   * The title that Essential Graphics edits while no title clip is focused. `overClips`: the selected clips when it was picked
   * in the panel. While they are selected, it is edited in place of theirs.
   */
  graphicsTarget: { clipId: string; documentId: string; overClips?: readonly string[] } | null;
  captionTrackId: string | null;
  transcriptView: 'captions' | 'transcript';

  prefs: Preferences;
  shortcuts: KeyboardLayout;
  /** Null until the main process has answered. */
  info: HostInfo | null;
  /** Newest first, at most 20. */
  recents: RecentEntry[];
  /** A copy of the main process's render queue. */
  exportJobs: ExportJob[];
  lastExportSettings: ExportSettings;
  /** The film that they name and in whose frames their custom range was chosen. Copies of a project share its sequences' ids, and often names. */
  lastExported: Pick<Sequence, 'id' | 'name'> & { projectPath: string | null } | null;

  /** The last one is on top. */
  dialogs: DialogEntry[];
  contextMenu: ContextMenuState | null;
  /** At most 5, oldest first. */
  toasts: Toast[];
  statusText: string;
  busy: boolean;
}

/** What stands in the state while no project is open. */
export function placeholderProject(): Project {
  const project = createProject(t('Untitled Project'));
  const style = createCaptionStyle();
  project.captionStyles[style.id] = style;
  return project;
}

export function initialAppState(): AppState {
  const project = placeholderProject();
  return {
    version: 0,
    project,
    playhead: 0,
    tried: null,
    history: new UndoHistory(200),
    dirty: false,
    recoveryKey: '',
    lostFiles: new Set(),
    workspace: 'editing',
    layout: WORKSPACE_LAYOUTS.editing,
    maximizedFrame: null,
    activeFrame: null,
    focusedPanel: 'timeline',
    tool: 'selection',
    selection: emptySelection(),
    clipboard: null,
    cutItemIds: [],
    transitionDefaults: defaultTransitionSettings(),
    trimMode: null,
    heldCut: null,
    timelineView: { scale: 2, scroll: 0, snapIndicator: null },
    source: initialSource(),
    monitor: initialMonitor(),
    playback: { playing: false, rate: 0 },
    scopes: { preset: 'waveform-rgb', options: defaultScopeOptions() },
    picker: null,
    essentialSound: {},
    clipQuery: { query: '' },
    effectSearch: '',
    effectsFilter: 'all',
    effectsAcceleratedOnly: false,
    projectView: 'list',
    projectSort: { column: 'name', ascending: true },
    projectSearch: '',
    currentBinId: project.rootBinId,
    mediaBrowserPath: null,
    graphicsTarget: null,
    captionTrackId: null,
    transcriptView: 'captions',
    prefs: defaultPreferences(),
    shortcuts: DEFAULT_KEYBOARD_LAYOUT,
    info: null,
    recents: [],
    exportJobs: [],
    lastExportSettings: defaultExportSettings(),
    lastExported: null,
    dialogs: [],
    contextMenu: null,
    toasts: [],
    statusText: t('Ready'),
    busy: false,
  };
}
