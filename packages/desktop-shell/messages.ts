/** What the window and the main process say to each other over the socket. Both load this file. */

export interface PageRequest {
  request: number;
  name: string;
  payload: unknown;
}

/** From the page. */
export type PageMessage =
  | PageRequest
  /** Asks for the paths of the files that the page holds under this number. */
  | { files: number }
  /** A link leads out of the program. */
  | { external: string }
  /** Someone drags the window: its upper left corner on the screen. */
  | { left: number; top: number }
  /** Whoever types wants the clipboard's content there, as with the key for it. */
  | { paste: true }
  /** The desktop's dark mode: the first message of every page, and again after each change. */
  | { dark: boolean };

/** To the page. */
export type HostMessage =
  | { reply: number; result: unknown }
  | { reply: number; error: string }
  | { event: string; payload: unknown }
  | { files: number; paths: string[] };

/** What a page finds when it starts, before its own scripts run, under {@link START_KEY}. */
export interface PageStart {
  /** Names this window's socket. */
  key: string;
  platform: string;
  /** The request names that this window may use. */
  requests: string[];
  devtools: boolean;
}

export const START_KEY = 'desktopShellStart';
/** Path of the socket beside the pages. */
export const SOCKET_PATH = '/desktop-shell/socket';
/** Where the page keeps files while their paths are looked up: a Map from number to list of files. */
export const HELD_FILES_KEY = 'desktopShellFiles';
