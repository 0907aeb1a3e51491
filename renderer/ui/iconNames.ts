/** The icons of the home screen and the simple editor, on a 24 × 24 grid. */
export const ICON_NAMES = [
  'text', 'transition', 'looks', 'adjust', 'rotate', 'flip', 'speed', 'volume', 'magnet', 'zoom-in', 'zoom-out',
  'fit-width', 'redo', 'fullscreen', 'skip-start', 'skip-end', 'frame-back', 'frame-fwd', 'marker', 'mic',
  'captions', 'aspect', 'fade', 'split-clip', 'align-left', 'align-center', 'align-right', 'bold', 'offline',
  'crop', 'compress', 'chip', 'music', 'target', 'gif', 'mute', 'tracks', 'disc', 'record', 'upscale', 'tape',
  'wave', 'archive', 'back', 'broom', 'calendar', 'check', 'chevron-down', 'chevron-left', 'chevron-right',
  'chevron-up', 'clock', 'close', 'convert', 'copy', 'download', 'drive-usb', 'drive', 'edit', 'error', 'external',
  'eye', 'file-audio', 'file-image', 'file-text', 'file-video', 'file', 'film', 'filter', 'folder-open', 'folder',
  'grid', 'help', 'history', 'home', 'image', 'info', 'key', 'layers', 'list', 'lock', 'menu', 'minus', 'monitor',
  'more', 'pane', 'pause', 'play', 'plus', 'refresh', 'restore', 'scan', 'scissors', 'phone', 'sd-card', 'search',
  'settings', 'shield-check', 'shield', 'sort', 'stop', 'success', 'trash', 'undo', 'upload', 'warning', 'power',
  'pie', 'apps', 'globe', 'gauge', 'wrench', 'key2', 'cpu', 'sliders', 'arrow-right',
] as const;

/** The icons of the advanced editor, on a 16 × 16 grid; in the sprite their ids begin with "editor-". */
export const EDITOR_ICON_NAMES = [
  'selection', 'track-select-forward', 'track-select-backward', 'ripple-edit', 'rolling-edit', 'rate-stretch',
  'razor', 'slip', 'slide', 'pen', 'rectangle', 'ellipse', 'polygon', 'hand', 'zoom', 'type', 'vertical-type', 'play', 'pause',
  'stop', 'step-back', 'step-forward', 'mark-in', 'mark-out', 'go-to-in', 'go-to-out', 'play-in-to-out', 'loop',
  'marker', 'insert', 'overwrite', 'lift', 'extract', 'export-frame', 'safe-margins', 'multicam', 'comparison',
  'bin', 'search-bin', 'media', 'sequence', 'color-matte', 'black-video', 'transparent-video', 'bars-tone',
  'counting-leader', 'adjustment-layer', 'captions', 'subclip', 'merged', 'offline', 'star', 'eye', 'eye-off',
  'stopwatch', 'keyframe', 'keyframe-hollow', 'group', 'text', 'shape', 'bring-forward', 'send-backward',
  'align-left', 'align-center-h', 'align-right', 'align-top', 'align-center-v', 'align-bottom', 'distribute-h',
  'distribute-v', 'leading', 'lock', 'sync-lock', 'frame-hold', 'audio', 'video', 'check', 'bullet', 'caret-right',
  'caret-left', 'caret-down', 'caret-up', 'arrow-up', 'arrow-down', 'minus', 'plus', 'maximize', 'restore', 'link',
  'unlink', 'eyedropper', 'level-up', 'file', 'panel-menu', 'crosshair', 'warning', 'comment', 'drag-handle',
] as const;

/**
 * A union of the literal names, taken from the list itself, so that list and type can't drift
 * apart. It depends on `as const`: without that, the elements would widen to `string`, and a
 * misspelt name would compile. A name added to the list also needs a `<symbol>` with that id in
 * `icons.svg`, as `icons.ts` looks up all names while it loads and throws for one without a
 * drawing.
 */
export type IconName = (typeof ICON_NAMES)[number];
/**
 * Overlaps with `IconName`: "stop" and "file" belong to both, so the compiler can't tell which set
 * such a name was meant for. The table it is looked up in decides: `ICONS.stop` comes from the
 * symbol "stop", `EDITOR_ICONS.stop` from "editor-stop". The names here go without the prefix,
 * which is added only for the lookup.
 */
export type EditorIconName = (typeof EDITOR_ICON_NAMES)[number];
