export interface Toast {
  id: string;
  kind: 'info' | 'success' | 'warning' | 'error';
  text: string;
  /** A second line. */
  detail?: string;
  /** Milliseconds since the epoch. */
  at: number;
}

/** A dialog that is open. One dialog may be open twice. */
export interface DialogEntry {
  id: string;
  props?: Readonly<Record<string, unknown>>;
}
