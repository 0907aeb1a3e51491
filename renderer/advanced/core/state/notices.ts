export interface Offer {
  commandId: string;
  args?: unknown;
}

export interface Toast {
  id: string;
  kind: 'info' | 'success' | 'warning' | 'error';
  text: string;
  /** A second line. */
  detail?: string;
  /** A command that the notice offers, by its own name. */
  offer?: Offer;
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
