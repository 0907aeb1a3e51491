export interface FileFilter {
  name: string;
  /** Without points; `*` means every file. */
  extensions: readonly string[];
}

export interface OpenDialogOptions {
  title?: string;
  /** Folder or file to start from; without it, where something was opened last that had none either. */
  start?: string;
  filters?: readonly FileFilter[];
  /** Chooses folders instead of files. */
  folder?: boolean;
  /** Lets the person choose more than one. */
  multiple?: boolean;
}

export interface SaveDialogOptions {
  title?: string;
  /** The proposed file, with its folder. */
  start?: string;
  /** A name without one of the first filter's extensions gets the first of them. */
  filters?: readonly FileFilter[];
}

export interface MessageOptions {
  type?: 'none' | 'info' | 'question' | 'warning' | 'error';
  title?: string;
  message: string;
  detail?: string;
  /** "OK" alone without them. */
  buttons?: readonly string[];
  /** Index of the button that Enter presses; 0 without it. */
  defaultId?: number;
  /** Index that is answered when the box is dismissed; the last button without it. */
  cancelId?: number;
}

/** The desktop's own dialogs. The window takes no input while one is open. */
export interface Dialogs {
  /** The chosen paths, none when cancelled. */
  open(options: OpenDialogOptions): Promise<string[]>;
  /** The chosen path, or null when cancelled. Overwriting was agreed to. */
  save(options: SaveDialogOptions): Promise<string | null>;
  /** Index of the pressed button. */
  message(options: MessageOptions): Promise<number>;
}
