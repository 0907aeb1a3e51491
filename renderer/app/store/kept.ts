/** A number that the window keeps between starts, or 1 when it holds none. */
export function keptNumber(name: string): number {
  try {
    const text = localStorage.getItem(name);
    const value = text === null || text.trim() === '' ? Number.NaN : Number(text);
    return Number.isFinite(value) ? value : 1;
  } catch {
    return 1;
  }
}

/** Keeps a number for the next start, where the window can keep anything. */
export function keepNumber(name: string, value: number): void {
  try {
    localStorage.setItem(name, String(value));
  } catch {
    // The next start begins as usual.
  }
}
