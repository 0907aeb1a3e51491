/** A clip's depth in the record of a project file: its pieces take a fraction of a millisecond each. */
const PIECE_DEPTH = 7;

/** The JSON text of plain data, clip by clip. The data must not change meanwhile. */
export function* jsonPieces(value: object, depth = 0): Generator<string> {
  const isList = Array.isArray(value);
  let separator = isList ? '[' : '{';
  // Unlike its entries, a list's keys include its empty slots.
  for (const key of isList ? value.keys() : Object.keys(value)) {
    const member = (value as Record<string | number, unknown>)[key];
    if (member === undefined && !isList) continue;
    yield separator + (isList ? '' : `${JSON.stringify(key)}:`);
    separator = ',';
    if (typeof member === 'object' && member !== null && depth < PIECE_DEPTH) yield* jsonPieces(member, depth + 1);
    else yield JSON.stringify(member) ?? 'null';
  }
  yield (separator === ',' ? '' : separator) + (isList ? ']' : '}');
}
