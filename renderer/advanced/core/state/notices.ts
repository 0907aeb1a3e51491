export interface Toast {
  id: string;
  kind: 'info' | 'success' | 'warning' | 'error';
  text: string;
  /** A second line. */
  detail?: string;
  /** Milliseconds since the epoch. */
  at: number;
}

/** A dialog that is open. */
export interface DialogEntry {
  /** One dialog may be open twice: this tells them apart. */
  key: number;
  id: string;
  props?: Readonly<Record<string, unknown>>;
}
