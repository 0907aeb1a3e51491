/*
 * Holds the built-in workspaces as translated names and one docking tree for each. A tree is a
 * root split with further splits inside, down to frames whose panels share a place as tabs; a
 * frame made here shows the first panel in its list. Sizes are shares relative to siblings, and
 * here siblings add up to 1: in "editing" the top row gets 0.58 of the height without the gap, and
 * its frames 0.26, 0.37 and 0.37 of the width without two gaps. Each tree shows the timeline, to
 * which dockPanels returns the keys when the focused panel goes out of sight.
 */
import { t } from '../../../../packages/app-core/i18n/translator';
import type { WorkspaceLayout } from './layout';
import { layoutFrame, layoutSplit } from './layout';

/** In the order in which they are offered. */
export const WORKSPACE_NAMES = {
  'all-panels': t('All Panels'),
  assembly: t('Assembly'),
  audio: t('Audio'),
  'captions-and-graphics': t('Captions and Graphics'),
  color: t('Color'),
  editing: t('Editing'),
  effects: t('Effects'),
  essentials: t('Essentials'),
  vertical: t('Vertical'),
};

/**
 * These ids are also keys in the preferences. workspacesOf looks there for a layout saved under
 * the same id and prefers it to the tree below, while isOwnWorkspace counts an id that is not
 * among the names as the person's own. So if an id changes here, a readable layout saved under the
 * old one is listed as a workspace of the person's, beside the built-in one with its new id.
 * "editing" has to stay, because workspaceIn falls back on it without a further check. A new name
 * needs a tree below as well, or the Record type doesn't compile.
 */
export type WorkspaceId = keyof typeof WORKSPACE_NAMES;

/** The workspaces as they come with the program. */
export const WORKSPACE_LAYOUTS: Readonly<Record<WorkspaceId, WorkspaceLayout>> = {
  'all-panels': layoutSplit('root', 'column', [
    layoutSplit('top', 'row', [
      layoutFrame('left', ['project', 'media-browser', 'effects', 'markers', 'history', 'info', 'metadata', 'events'], 0.22),
      layoutFrame('source', ['source-monitor', 'effect-controls', 'ruzudod-color', 'essential-sound', 'essential-graphics', 'captions', 'text', 'properties'], 0.3),
      layoutFrame('program', ['program-monitor', 'reference-monitor'], 0.3),
      layoutFrame('scopes', ['ruzudod-scopes', 'timecode', 'progress'], 0.18),
    ], 0.56),
    layoutSplit('bottom', 'row', [
      layoutFrame('tools', ['tools'], 0.03),
      layoutFrame('timeline', ['timeline'], 0.72),
      layoutFrame('mixer', ['audio-track-mixer', 'audio-clip-mixer'], 0.19),
      layoutFrame('meters', ['audio-meters'], 0.06),
    ], 0.44),
  ]),
  assembly: layoutSplit('root', 'column', [
    layoutSplit('top', 'row', [
      layoutFrame('left', ['project', 'media-browser'], 0.45),
      layoutFrame('source', ['source-monitor'], 0.275),
      layoutFrame('program', ['program-monitor'], 0.275),
    ], 0.6),
    layoutSplit('bottom', 'row', [
      layoutFrame('tools', ['tools'], 0.035),
      layoutFrame('timeline', ['timeline'], 0.965),
    ], 0.4),
  ]),
  audio: layoutSplit('root', 'column', [
    layoutSplit('top', 'row', [
      layoutFrame('left', ['essential-sound', 'effects'], 0.26),
      layoutFrame('mixer', ['audio-track-mixer', 'audio-clip-mixer'], 0.46),
      layoutFrame('program', ['program-monitor'], 0.28),
    ], 0.55),
    layoutSplit('bottom', 'row', [
      layoutFrame('timeline', ['timeline'], 0.92),
      layoutFrame('meters', ['audio-meters'], 0.08),
    ], 0.45),
  ]),
  'captions-and-graphics': layoutSplit('root', 'column', [
    layoutSplit('top', 'row', [
      layoutFrame('left', ['captions', 'text', 'project'], 0.26),
      layoutFrame('program', ['program-monitor'], 0.44),
      layoutFrame('graphics', ['essential-graphics', 'properties'], 0.3),
    ], 0.6),
    layoutSplit('bottom', 'row', [
      layoutFrame('tools', ['tools'], 0.035),
      layoutFrame('timeline', ['timeline'], 0.965),
    ], 0.4),
  ]),
  color: layoutSplit('root', 'column', [
    layoutSplit('top', 'row', [
      layoutFrame('scopes', ['ruzudod-scopes'], 0.32),
      layoutFrame('program', ['program-monitor'], 0.42),
      layoutFrame('ruzudod', ['ruzudod-color', 'color-nodes', 'effect-controls'], 0.26),
    ], 0.62),
    layoutSplit('bottom', 'row', [
      layoutFrame('tools', ['tools'], 0.035),
      layoutFrame('timeline', ['timeline'], 0.965),
    ], 0.38),
  ]),
  editing: layoutSplit('root', 'column', [
    layoutSplit('top', 'row', [
      layoutFrame('left', ['project', 'media-browser', 'effects', 'markers', 'history', 'info'], 0.26),
      layoutFrame('source', ['source-monitor', 'effect-controls', 'audio-clip-mixer'], 0.37),
      layoutFrame('program', ['program-monitor', 'reference-monitor'], 0.37),
    ], 0.58),
    layoutSplit('bottom', 'row', [
      layoutFrame('tools', ['tools'], 0.035),
      layoutFrame('timeline', ['timeline'], 0.9),
      layoutFrame('meters', ['audio-meters'], 0.065),
    ], 0.42),
  ]),
  effects: layoutSplit('root', 'column', [
    layoutSplit('top', 'row', [
      layoutFrame('left', ['effects', 'project'], 0.24),
      layoutFrame('controls', ['effect-controls'], 0.34),
      layoutFrame('program', ['program-monitor'], 0.42),
    ], 0.6),
    layoutSplit('bottom', 'row', [
      layoutFrame('tools', ['tools'], 0.035),
      layoutFrame('timeline', ['timeline'], 0.965),
    ], 0.4),
  ]),
  essentials: layoutSplit('root', 'column', [
    layoutSplit('top', 'row', [
      layoutFrame('left', ['project', 'effects'], 0.22),
      layoutFrame('program', ['program-monitor', 'source-monitor'], 0.52),
      layoutFrame('right', ['effect-controls', 'ruzudod-color', 'essential-sound'], 0.26),
    ], 0.58),
    layoutSplit('bottom', 'row', [
      layoutFrame('tools', ['tools'], 0.035),
      layoutFrame('timeline', ['timeline'], 0.965),
    ], 0.42),
  ]),
  vertical: layoutSplit('root', 'row', [
    layoutSplit('left', 'column', [
      layoutFrame('program', ['program-monitor'], 0.62),
      layoutFrame('timeline', ['timeline'], 0.38),
    ], 0.62),
    layoutSplit('right', 'column', [
      layoutFrame('project', ['project', 'media-browser'], 0.4),
      layoutFrame('controls', ['effect-controls', 'essential-graphics', 'captions'], 0.6),
    ], 0.38),
  ]),
};
