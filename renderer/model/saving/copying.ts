let running = 0;

/** Whether files are being copied that somebody relies on once the editor is closed: on a stick that they take along, or from a card that they empty. */
export const isCopying = (): boolean => running > 0;

/** Copies such files. Closing the window asks first until that has ended. */
export async function whileCopying<Result>(copy: () => Promise<Result>): Promise<Result> {
  running++;
  try {
    return await copy();
  } finally {
    running--;
  }
}
