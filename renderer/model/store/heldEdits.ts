const held = new Set<() => void>();

/** A control that still holds a change (typed text) registers here how to commit it; the answer ends that. */
export function holdEdit(apply: () => void): () => void {
  held.add(apply);
  return () => { held.delete(apply); };
}

/** Commits what controls still hold. Runs before saves, exports, undo and changes of screen. */
export function applyHeldEdits(): void {
  for (const apply of Array.from(held)) apply();
}
