/** What a folder holds. */
export interface DirectoryEntry {
  name: string;
  path: string;
  directory: boolean;
  sizeBytes: number;
  /** Milliseconds since the epoch. */
  modifiedAt: number;
}
