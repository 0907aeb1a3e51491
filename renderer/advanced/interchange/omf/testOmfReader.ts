/** Reads OMF files for tests by what is published of them. Shares nothing with the writer. */

/** A property's bytes with the name of their type. */
interface Value {
  type: string;
  bytes: Buffer;
}

/**
 * Drops one closing zero byte, which strings and names have and class ids don't.
 */
const text = (bytes: Buffer) => bytes.toString('latin1').replace(/\0$/, '');

/** Object, property and type of each value in the table, with the value or its place. */
function* tableOf(file: Buffer): Generator<{ ids: [number, number, number]; bytes: Buffer }> {
  const label = file.subarray(-24);
  if (label.subarray(0, 8).toString('hex') !== 'a4434da5486472d7') throw new Error('no Bento label');
  // The block size is stored in units of 1024 bytes: a 4 means 4096.
  const [blockSize, start, size] = [1024 * label.readUInt16LE(10), label.readUInt32LE(16), label.readUInt32LE(20)];
  // The table has to end right where the label begins.
  if (start + size + 24 !== file.length) throw new Error('the table is not where it should be');
  const table = file.subarray(start, start + size);
  let [object, property, type] = [0, 0, 0];
  for (let at = 0; at < size;) {
    // Ids carry over from one entry to the next, but not into a new block. Forgetting them here
    // makes an entry that leaves out its object at the start of a block show up under object 0.
    if (at % blockSize === 0) [object, property, type] = [0, 0, 0];
    const opcode = table[at++]!;
    // Moves on first and then reads the four bytes just passed. Array literals are evaluated from
    // left to right, so several calls in one yield the words in file order.
    const word = () => (at += 4, table.readUInt32LE(at - 4));
    if (opcode === 1) [object, property, type] = [word(), word(), word()];
    else if (opcode === 2) [property, type] = [word(), word()];
    else if (opcode === 3) type = word();
    else if (opcode === 4) word();
    else if (opcode === 5) {
      // The place counts from the start of the file, not of the table.
      const [offset, length] = [word(), word()];
      yield { ids: [object, property, type], bytes: file.subarray(offset, offset + length) };
    } else if (opcode >= 9 && opcode <= 13) {
      // The opcode itself holds the length: 9 stands for an empty value, 13 for four bytes.
      const length = opcode - 9;
      yield { ids: [object, property, type], bytes: table.subarray(at, at + length) };
      // A value in the table fills four bytes even when it is shorter, while an empty one has no
      // such field.
      if (length) at += 4;
    } else if (opcode !== 255) throw new Error(`opcode ${opcode} at ${at - 1}`);
  }
}

export class OmfReader {
  private readonly objects = new Map<number, Map<string, Value>>();
  /** The object that says what is in the file. */
  readonly head: number;

  constructor(file: Uint8Array) {
    // Shares the memory of the given file instead of copying it, and the values are views into it
    // too.
    const entries = [...tableOf(Buffer.from(file.buffer, file.byteOffset, file.byteLength))];
    // An entry with the property 23 or 24 holds the name of its own object. Names are gathered
    // from the whole table first, so it doesn't matter whether they stand before or after their
    // use.
    const names = new Map(entries.filter(({ ids }) => ids[1] === 23 || ids[1] === 24).map(({ ids, bytes }) => [ids[0], text(bytes)]));
    for (const { ids: [object, property, type], bytes } of entries) {
      const name = names.get(property);
      // Skips the container's entries about itself and about names, whose properties have no name.
      if (!name) continue;
      const values = this.objects.get(object) ?? new Map<string, Value>();
      this.objects.set(object, values.set(name.replace('OMFI:', ''), { type: names.get(type) ?? '', bytes }));
    }
    // Works inside the constructor because classOf is a field, and fields are set before this body
    // runs.
    this.head = [...this.objects.keys()].find((id) => this.classOf(id) === 'HEAD')!;
  }

  bytes(id: number, property: string): Buffer {
    const value = this.objects.get(id)?.get(property);
    if (!value) throw new Error(`${this.classOf(id)} ${id} has no ${property}`);
    return value.bytes;
  }

  has = (id: number, property: string): boolean => this.objects.get(id)?.has(property) ?? false;
  /**
   * Answers an empty text for an unknown object, so that the error in bytes can still be put
   * together.
   */
  classOf = (id: number): string => text(this.objects.get(id)?.get('OOBJ:ObjClass')?.bytes ?? Buffer.alloc(0));
  text = (id: number, property: string): string => text(this.bytes(id, property));
  /**
   * Reads as many bytes as the value has, with a sign, so it serves types of one, two and four
   * bytes.
   */
  number = (id: number, property: string): number => this.bytes(id, property).readIntLE(0, this.bytes(id, property).length);

  /** The objects to which a property refers. */
  references(id: number, property: string): number[] {
    const bytes = this.bytes(id, property);
    // Four bytes can't be a list, since lists take 2 + 4n bytes: 2, 6, 10 and so on.
    if (bytes.length === 4) return [bytes.readUInt32LE()];
    return Array.from({ length: bytes.readUInt16LE() }, (_, i) => bytes.readUInt32LE(2 + 4 * i));
  }

  reference = (id: number, property: string): number => this.references(id, property)[0]!;

  /** The mob of an id. */
  mob(id: Buffer): number | undefined {
    return this.references(this.head, 'HEAD:Mobs').find((mob) => this.bytes(mob, 'MOBJ:MobID').equals(id));
  }

  /** The WAV file that a source clip plays in the end, and its name. */
  sound(clip: number): { name: string; wav: Buffer } {
    // Follows the ids in two steps: from the clip to its master mob, then from the source clip in
    // that mob's first slot to the media data with the same mob id.
    const master = this.mob(this.bytes(clip, 'SCLP:SourceID'))!;
    const inner = this.reference(this.references(master, 'MOBJ:Slots')[0]!, 'MSLT:Segment');
    const media = this.references(this.head, 'HEAD:MediaData')
      .find((data) => this.bytes(data, 'MDAT:MobID').equals(this.bytes(inner, 'SCLP:SourceID')))!;
    return { name: this.text(master, 'MOBJ:Name'), wav: this.bytes(media, 'WAVE:AudioData') };
  }

  /** The tracks of the composition: names and components. */
  tracks(): { name: string; length: number; components: number[] }[] {
    const composition = this.reference(this.head, 'HEAD:PrimaryMobs');
    return this.references(composition, 'MOBJ:Slots').map((slot) => {
      const sequence = this.reference(slot, 'MSLT:Segment');
      return {
        name: this.text(this.reference(slot, 'MSLT:TrackDesc'), 'TRKD:TrackName'),
        length: this.number(sequence, 'CPNT:Length'),
        components: this.references(sequence, 'SEQU:Components'),
      };
    });
  }

  /** A component at a glance. */
  describe(id: number): string {
    const length = this.number(id, 'CPNT:Length');
    switch (this.classOf(id)) {
      case 'FILL': return `gap ${length}`;
      case 'TRAN': return `dissolve ${length} cut ${this.number(id, 'TRAN:CutPoint')}`;
      case 'NEST': {
        // A clip with a gain is wrapped: the first slot holds the clip, the second the effect,
        // whose own slots are its input and its gain.
        const [clip, effect] = this.references(id, 'NEST:Slots') as [number, number];
        const [input, gain] = this.references(effect, 'EFFE:EffectSlots').map((slot) => this.reference(slot, 'ESLT:ArgValue')) as [number, number];
        if (this.classOf(input) !== 'SREF') throw new Error('the gain has no input');
        const value = this.bytes(gain, 'CVAL:Value');
        // The gain is a fraction of two 32-bit numbers, so −3 dB reads as × 46396/65536.
        return `${this.describe(clip)} × ${value.readInt32LE()}/${value.readInt32LE(4)}`;
      }
      case 'SCLP': {
        const fades = ['In', 'Out'].filter((side) => this.has(id, `SCLP:Fade${side}Length`))
          .map((side) => ` ${side.toLowerCase()} ${this.number(id, `SCLP:Fade${side}Length`)} type ${this.number(id, `SCLP:Fade${side}Type`)}`);
        return `${this.sound(id).name} ${length} from ${this.number(id, 'SCLP:StartTime')}${fades.join('')}`;
      }
      default: throw new Error(`a component of the class ${this.classOf(id)}`);
    }
  }
}
