/*
 * Pins down the bytes that the container writer, its table and the value encoders make.
 * BentoWriter and encodeBentoToc are driven directly for the layout and limits of the table,
 * OmfObjectWriter for the ids and names it draws from its container, and encodeOmfValue for single
 * values. Expected bytes are hex, with the low byte of a number first.
 */
import { expect, test } from 'vitest';
import { joinBytes } from '../shared/bytes';
import { BentoWriter, encodeBentoToc } from './bentoWriter';
import type { OmfType, OmfValues } from './omfObjects';
import { encodeOmfValue, OmfObjectWriter } from './omfObjects';

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex');
const fileOf = (writer: { finish(): { bytes: Uint8Array }[] }) => joinBytes(writer.finish().map(({ bytes }) => bytes));

test('an empty container has a table about itself and a label', () => {
  const file = fileOf(new BentoWriter());
  // Six entries: one names the object, the others only its next property.
  const toc = [
    '01' + '010000000200000013000000' + '0401000000' + '0d00000100', '02' + '0300000013000000' + '0d00000100', '02' + '0400000013000000' + '050000000065000000',
    '02' + '0500000013000000' + '05000000007d000000', '02' + '0600000013000000' + '0d00000000', '02' + '0700000013000000' + '0d00000000',
  ].join('');
  // The six entries take 23 + 14 + 18 + 18 + 14 + 14 = 101 bytes, the 0x65 in the third entry and
  // at the end of the label. With the 24 bytes of the label that makes 125, the 0x7d in the
  // fourth.
  expect(hex(file)).toBe(`${toc}a4434da5486472d700000400020000000000000065000000`);
});

test('names are described once, at their first use', () => {
  const writer = new OmfObjectWriter();
  // The object takes 65,536, and the names of its property and of its type take the next two ids,
  // so 65,539 is the first free one.
  expect([writer.object('HEAD'), writer.bento.newId()]).toEqual([65_536, 65_539]);
  const { size } = writer;
  writer.object('HEAD');
  expect([writer.size, Buffer.from(fileOf(writer)).subarray(0, size).toString()]).toEqual([size, 'OMFI:OOBJ:ObjClass\0omfi:ClassID\0']);
});

test('short values stand in the table, and no entry crosses its blocks', () => {
  const writer = new BentoWriter();
  // Lengths 0 to 4 fit into a table entry; the five bytes of the last value are what dataSize
  // counts.
  for (let length = 0; length <= 5; length++) writer.add(70_000, 80_000 + length, 90_000, new Uint8Array(length), true);
  expect(writer.dataSize).toBe(5);
  const entry = (object: number) => ({ object, property: 1, type: 2, value: { offset: 0, length: 0 } });
  // Two entries fill a block of 54 bytes to its end; the next one begins anew, although it is of the same object.
  const toc = encodeBentoToc([entry(1), entry(2), entry(2), entry(3)], 54);
  // An entry that names its object takes 13 + 5 + 9 = 27 bytes, so a 1 at each of these places
  // means that all four are written in full.
  expect([0, 27, 54, 81].map((at) => toc[at])).toEqual([1, 1, 1, 1]);
  const small = encodeBentoToc([entry(1), entry(2), entry(2)], 60);
  // Six bytes are left after two entries, too few for a third. They are filled with 255, and the
  // third starts the next block in full.
  expect([small.subarray(54, 60).every((byte) => byte === 255), small[60]]).toEqual([true, 1]);
});

test('a container ends at 4 GB, without what would not fit', () => {
  const writer = new BentoWriter();
  writer.reserve(1, 2, 3, 2 ** 32 - 10);
  // Ten more bytes would make exactly 2 ** 32, one above the largest number of 32 bits.
  expect(() => writer.reserve(1, 2, 3, 10)).toThrow('The container is larger than 4 GB.');
  expect(writer.dataSize).toBe(2 ** 32 - 10);
});

/**
 * Encodes while the list of cases is built, so an encoder that throws here stops the whole file
 * and not one test. Type and bytes come first because the title of the test prints them.
 */
const value = <Type extends OmfType>(type: Type, given: OmfValues[Type], bytes: string) => [type, bytes, encodeOmfValue(type, given)] as const;

test.each([
  value('omfi:ClassID', 'SCLP', '53434c50'),
  value('omfi:ArgIDType', -1, 'ffffffff'),
  value('omfi:Boolean', true, '01'),
  value('omfi:String', 'é☺', 'e93f00'),
  value('omfi:TimeStamp', new Date(1_700_000_000_999), '00f1536501'),
  value('omfi:ProductVersion', [1, 2], '01000200000000000000'),
  value('omfi:Rational', { num: -1, den: 2 }, 'ffffffff02000000'),
  value('omfi:ObjRefArray', [65_536], '010000000100'),
  value('omfi:ObjRefArray', [], '0000'),
])('a value of the type %s is stored as %s', (_type, bytes, encoded) => expect(hex(encoded)).toBe(bytes));

test('what no file can hold is refused', () => {
  expect(() => encodeOmfValue('omfi:ClassID', 'CLIP!')).toThrow('class id CLIP!');
  expect(() => encodeOmfValue('omfi:ObjRefArray', Array.from({ length: 65_536 }, () => 1))).toThrow('too many references');
});
