/** The window's only way to the main process. */
export interface Bridge {
  /** One request, answered by one result or one error. Names that were not handed to the window are refused. */
  invoke(name: string, payload?: unknown): Promise<unknown>;
  /** Subscribes to a named event; the answer ends the subscription. */
  on(name: string, listener: (payload: unknown) => void): () => void;
  platform: string;
  /** The full path of a file that was dropped on the window or chosen in it. */
  pathForFile(file: File): string;
}
