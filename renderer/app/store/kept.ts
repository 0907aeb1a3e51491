/** A text that the window keeps between starts. */
export function keptText(name: string): string | null {
  try {
    return localStorage.getItem(name);
  } catch {
    return null;
  }
}

/** Keeps a text for the next start, where the window can keep anything. */
export function keepText(name: string, value: string): void {
  try {
    localStorage.setItem(name, value);
  } catch {
    // The next start begins as usual.
  }
}

/** A number that the window keeps between starts; 1 when none is kept. */
export function keptNumber(name: string): number {
  const text = keptText(name);
  const value = text === null || text.trim() === '' ? Number.NaN : Number(text);
  return Number.isFinite(value) ? value : 1;
}

export const keepNumber = (name: string, value: number): void => keepText(name, String(value));
