interface Grouped {
  name: string;
  category: string;
  kind: 'video' | 'audio';
}

/** Definitions of one kind and category, by name; the groups stand in the order of their first members. */
export function groupsOf<Definition extends Grouped>(definitions: readonly Definition[]): Definition[][] {
  const groups = new Map<string, Definition[]>();
  for (const definition of definitions) {
    const key = `${definition.kind} ${definition.category}`;
    const group = groups.get(key);
    if (group) group.push(definition);
    else groups.set(key, [definition]);
  }
  return [...groups.values()].map((group) => group.sort((a, b) => a.name.localeCompare(b.name)));
}
