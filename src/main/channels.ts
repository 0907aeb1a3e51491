/** Every request name that a window may use. The main process refuses any other, whatever the page thinks. */

const names = (area: string, actions: string) => actions.split(' ').map((action) => `${area}${action}`);

/** Of the advanced editor. They take a list of positional arguments. */
const HOST_REQUESTS: readonly string[] = [
  ...names('sx:', 'respond info'),
  ...names('sx:dialog.', 'open save message'),
  ...names('sx:project.', 'read write autosave backup listAutosaves recents setRecents'),
  ...names('sx:prefs.', 'load save reset'),
  ...names('sx:shortcuts.', 'load save'),
  ...names('sx:media.', 'probe decodeFrame decodeStill decodeAudio waveform thumbnail exportStill transcode releaseDecoders'),
  ...names('sx:media.', 'readFile writeFile appendFile copyFile deleteFile makeDirectory exists stamp listDirectory homeDirectory fonts'),
  ...names('sx:exports.', 'expect start cancel list clearFinished'),
  ...names('sx:window.', 'minimize maximize setFullScreen isFullScreen setTitle setDocumentEdited allowClose'),
  ...names('sx:shell.', 'openPath showItemInFolder openExternal'),
];

/** Of both editors. They take one payload. */
const SERVICE_REQUESTS: readonly string[] = [
  ...names('app:', 'pending ready info closing awake restartSound'),
  ...names('settings:', 'get set'),
  'helper',
  ...names('project:', 'save read changed opened autosave recoverable discardAutosave versions backups readVersion'),
  ...names('project:', 'defaultDir trash rename collect proxyDir'),
  ...names('media:', 'url fingerprint search expand missing changed replaced'),
  ...names('clipboard:', 'files clear'),
  'fonts:added',
  ...names('export:', 'open write close defaultDir'),
  ...names('exports:', 'list add brokenOff'),
  ...names('rec:', 'sources start pause stop'),
  ...names('voice:', 'save kept brokenOff'),
  ...names('temp:', 'remove'),
  ...names('matte:', 'dir'),
  ...names('library:', 'audio sample'),
  ...names('shell:', 'show open notices'),
  ...names('dialog:', 'openProject saveProject import importFolder exportTarget locate folder files'),
  ...names('i18n:', 'languages load'),
  ...names('update:', 'safety state preferences downloads check install'),
];

/**
 * Both groups in one list of full names, compared as whole strings: sx:project.autosave and
 * project:autosave are two requests, and so are areas as alike as export: and exports:. The list
 * no longer tells which form of arguments a name takes; that shows only in the group it came from,
 * so a new request belongs in the group whose form it uses. The area passed to names carries its
 * own separator, a colon or a dot, since nothing is put between the parts. Actions need exactly
 * one space between them: a second one would add a name that is just the area.
 */
export const CHANNELS: readonly string[] = [...HOST_REQUESTS, ...SERVICE_REQUESTS];
