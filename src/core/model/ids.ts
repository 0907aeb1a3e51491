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

/** From now on {@link newId} draws no id that this document holds. Called whenever a project is opened. */
export function reserveIds(document: object): void {
  reserved.clear();
  collectIds(document);
}

function collectIds(record: object): void {
  for (const key in record) {
    const member = (record as Record<string, unknown>)[key];
    if (typeof member === 'object' && member !== null) collectIds(member);
    else if (typeof member === 'string' && (key === 'id' || key.endsWith('Id'))) reserved.add(member);
  }
}
