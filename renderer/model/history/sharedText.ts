/** An effect on a clip lies this deep in a project. Whatever lies deeper is measured together with it. */
const RECORD_DEPTH = 8;

/** What JSON writes with a backslash, or may. */
const ESCAPED = /["\\\p{Cc}\p{Cs}]/u;

interface HeldRecord {
  /** How many documents and records hold it. */
  holders: number;
  /** Of its JSON text, without that of its parts. */
  length: number;
  parts: readonly object[];
}

/**
 * How much JSON text some documents hold, without building it. A record that several of them share counts once, so that
 * after an edit only what changed is measured. Takes immutable data only.
 */
export class SharedText {
  private readonly records = new Map<object, HeldRecord>();
  private documents: ReadonlySet<object> = new Set();
  private length = 0;

  /** The length for these documents. Those of the call before are forgotten, except for what these share with them. */
  lengthOf(documents: Iterable<object>): number {
    const before = this.documents;
    this.documents = new Set(documents);
    for (const document of this.documents) if (!before.has(document)) this.hold(document, 0);
    for (const document of before) if (!this.documents.has(document)) this.release(document);
    return this.length;
  }

  private hold(record: object, depth: number): void {
    const held = this.records.get(record);
    if (held) {
      held.holders++;
      return;
    }
    const measured = depth === RECORD_DEPTH ? { length: JSON.stringify(record).length, parts: [] } : measure(record);
    this.records.set(record, { holders: 1, ...measured });
    this.length += measured.length;
    for (const part of measured.parts) this.hold(part, depth + 1);
  }

  private release(record: object): void {
    const held = this.records.get(record);
    if (!held || --held.holders > 0) return;
    this.records.delete(record);
    this.length -= held.length;
    for (const part of held.parts) this.release(part);
  }
}

/** The length of a record's text without that of the records in it, which are its parts. */
function measure(record: object): Omit<HeldRecord, 'holders'> {
  const parts: object[] = [];
  const isList = Array.isArray(record);
  let length = 0;
  for (const [key, member] of Object.entries(record) as [string, unknown][]) {
    if (member === undefined && !isList) continue;
    if (typeof member === 'object' && member !== null) parts.push(member);
    else length += lengthOfPlain(member);
    length += (isList ? 0 : lengthOfPlain(key) + ':'.length) + ','.length;
  }
  // Two brackets, and no comma after the last member.
  return { length: length === 0 ? 2 : length + 1, parts };
}

function lengthOfPlain(value: unknown): number {
  switch (typeof value) {
    case 'string': return ESCAPED.test(value) ? JSON.stringify(value).length : value.length + 2;
    case 'number': return Number.isFinite(value) ? String(value).length : 'null'.length;
    case 'boolean': return String(value).length;
    default: return 'null'.length;
  }
}
