/**
 * A table that is made when it is first read. Tables translate their texts while they are made, and the main process
 * loads its modules before it knows its language.
 */
export function lazyTable<Row>(make: () => Row[]): readonly Row[] {
  const rows: Row[] = [];
  let made = false;
  const filled = () => {
    if (!made) {
      made = true;
      rows.push(...make());
    }
    return rows;
  };
  return new Proxy(rows, {
    get: (_, key) => Reflect.get(filled(), key) as unknown,
    has: (_, key) => Reflect.has(filled(), key),
    ownKeys: () => Reflect.ownKeys(filled()),
    getOwnPropertyDescriptor: (_, key) => Reflect.getOwnPropertyDescriptor(filled(), key),
  });
}
