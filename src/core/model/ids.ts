let counter = 0;
const reserved = new Set<string>();

/** A new record id: the kind's prefix, "_", a running counter and a random number. Ids are never parsed. */
export function newId(prefix = 'id'): string {
  let id: string;
  do {
    counter++;
    id = `${prefix}_${counter.toString(36)}${Math.floor(Math.random() * 16_777_215).toString(36)}`;
  } while (reserved.has(id));
  return id;
}

/** Replaces the ids that {@link newId} must not draw: those of the project that is open. */
export function reserveIds(ids: Iterable<string>): void {
  reserved.clear();
  for (const id of ids) reserved.add(id);
}
