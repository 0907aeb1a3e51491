import { expect, test } from 'vitest';
import { storageNode, streamNode } from '../compound/compoundFile';
import { writeCompoundFile } from '../compound/writeCompoundFile';
import { AafDictionaryBuilder } from './aafDefinitions';
import { decodeAafFile, encodeAafFile } from './aafFile';
import { aafModel, StoredForm } from './aafModel';
import { AafObject } from './aafObject';
import { serializeAafTree, shortenEntryName } from './aafTree';
import type { AafValue } from './aafValues';
import { aafValueSize, decodeAafValue, encodeAafValue } from './aafValues';
import { auidToBytes, newMobId } from './auid';
import { buildMetaDictionary } from './metaDictionary';

const RATIONAL = '03010100-0000-0000-060e-2b3401040101';
const typeOf = (name: string) => aafModel.typeByName(name).auid;
const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex');

test('properties without a number of their own get the highest ones, in the order of the table', () => {
  // The color of markers was added to the published model, below them.
  const numbered = aafModel.classes.flatMap(({ props }) => props).filter(({ pid, name }) => pid >= 0x8000 && name !== 'CommentMarkerColor');
  expect(numbered.map(({ pid }) => pid)).toEqual(Array.from({ length: 68 }, (_, i) => 0xffff - i));
  expect([numbered[0]!.name, numbered.at(-1)!.name]).toEqual(['SubDescriptors', 'CharacterSize']);
  expect([aafModel.classes.length, aafModel.classes.flatMap(({ props }) => props).length, aafModel.types.size]).toEqual([116, 383, 165]);
});

test('the model knows how properties are stored and what they refer to', () => {
  const forms = ['aafPositionType', 'kAAFTypeID_MobStrongReferenceSet', 'kAAFTypeID_ParameterStrongReferenceVector', 'MobWeakReference', 'Stream'];
  expect(forms.map((name) => aafModel.storeFormat(typeOf(name)))).toEqual([
    StoredForm.DATA, StoredForm.STRONG_SET, StoredForm.STRONG_VECTOR, StoredForm.WEAK, StoredForm.STREAM,
  ]);
  expect(aafModel.weakPath(typeOf('PropertyDefinitionWeakReference'))).toEqual([1, 3, 9]);
  expect(aafModel.weakPath(typeOf('kAAFTypeID_DataDefinitionWeakReferenceVector'))).toEqual([2, 0x3b04, 0x2605]);
  expect(aafModel.allProps(aafModel.cls('SourceClip')).map(({ name }) => name).slice(0, 3)).toEqual(['ObjClass', 'Generation', 'DataDefinition']);
  expect(() => aafModel.refClass(typeOf('aafString'))).toThrow('aafString is not a reference');
  expect(() => aafModel.cls('Clip')).toThrow('unknown AAF class Clip');
});

test.each<[type: string, value: AafValue, bytes: string]>([
  ['aafString', 'aß', '6100df000000'],
  ['aafISO7', 'abc', '61626300'],
  ['Rational', { Numerator: 30_000, Denominator: 1001 }, '30750000e9030000'],
  ['Boolean', true, '01'],
  ['ProductReleaseType', 'VersionReleased', '01'],
  ['ProductReleaseType', 9, '09'],
  ['UsageType', 'Usage_TopLevel', hex(auidToBytes('0d010102-0101-0700-060e-2b3404010101'))],
  ['UsageType', '0d010102-0101-0f00-060e-2b3404010101', '0201010d0101000f060e2b3404010101'],
  ['AUIDSet', [], ''],
  ['aafStringArray', ['a', 'bc'], '6100000062006300' + '0000'],
  ['aafInt64', -3, 'fdffffffffffffff'],
  ['aafIndirect', { type: RATIONAL, value: { Numerator: 1, Denominator: 2 } }, '4c0001010300000000060e2b34010401010100000002000000'],
  ['TimeStamp', { date: { year: 2026, month: 2, day: 3 }, time: { hour: 4, minute: 5, second: 6, fraction: 7 } }, 'ea07020304050607'],
])('a value of the type %s is stored and read back: %j', (type, value, bytes) => {
  expect(hex(encodeAafValue(type, value))).toBe(bytes);
  expect(decodeAafValue(typeOf(type), Buffer.from(bytes, 'hex'))).toEqual(value);
  expect([0, bytes.length / 2]).toContain(aafValueSize(typeOf(type)));
});

test('numbers are cut to their size, and AUIDs are taken as others write them', () => {
  expect([hex(encodeAafValue('aafUInt8', 300)), hex(encodeAafValue('aafInt16', Number.NaN))]).toEqual(['2c', '0000']);
  const auid = '0d010101-0101-2f00-060e-2b3402060101';
  for (const text of [auid, `{${auid}}`, ` urn:uuid:${auid.toUpperCase()}`]) expect(hex(auidToBytes(text))).toBe('0101010d0101002f060e2b3402060101');
});

test.each<[message: string, fails: () => unknown]>([
  ['not an AUID: 0d01', () => auidToBytes('0d01')],
  ['Released is not a ProductReleaseType', () => encodeAafValue('ProductReleaseType', 'Released')],
  ['Rational needs Denominator', () => encodeAafValue('Rational', { Numerator: 1 })],
  ['cannot encode a streams value (Stream)', () => encodeAafValue('Stream', 1)],
  ['A value of the type aafInt32 is cut short.', () => decodeAafValue(typeOf('aafInt32'), new Uint8Array(3))],
  ['Mob has no property Title', () => new AafObject('Mob').set('Title', 'x')],
  ['ConstantValue in Parameters has no key', () => serializeAafTree(new AafObject('OperationGroup').addTo('Parameters', new AafObject('ConstantValue')))],
  ['required AAF properties missing: CompositionMob.MobID', () => serializeAafTree(new AafObject('CompositionMob').vector('Slots', []))],
  ['Comment.Value is too long'.replace('Comment', 'TaggedValue'), () => serializeAafTree(new AafObject('TaggedValue').setRaw('Value', new Uint8Array(65_536)))],
])('%s', (message, fails) => expect(fails).toThrow(message));

test.each([
  ['Header', 0x0002, 32, 'Header-2'], ['IdentificationList', 0x3b06, 22, 'Identifi-ionList-3b06'],
  ['ParametersDefined', 0x1e09, 22, 'Paramete-Defined-1e09'], ['ClassDefinitions', 3, 22, 'ClassDefinitions-3'],
])('%s is stored under a name that fits', (name, pid, limit, expected) => expect(shortenEntryName(name, pid, limit)).toBe(expected));

const IDENTIFICATION = { company: 'A', product: 'B', version: '1.2.3-beta', productId: '5e2f8c71-9a4d-4b3e-b6c0-2d1a7f9e4c58' };

const mobOf = (name: string) => {
  const now = { date: { year: 2026, month: 1, day: 1 }, time: { hour: 0, minute: 0, second: 0, fraction: 0 } };
  return new AafObject('CompositionMob').set('MobID', newMobId()).set('Name', name).set('LastModified', now).set('CreationTime', now).vector('Slots', []);
};

test('a file gives back its mobs, what they refer to and who wrote it', () => {
  const builder = new AafDictionaryBuilder();
  expect(builder.use('VideoDissolve')).toBe('0c3bea40-fc05-11d2-8a29-0050040ef7d2');
  const mobs = [mobOf('first'), mobOf('second')];
  const file = decodeAafFile(encodeAafFile(mobs, builder, IDENTIFICATION, mobs[1]!.key()));
  expect(file.mobs.map((mob) => mob.get('Name'))).toEqual(['first', 'second']);
  expect([...file.definitions.values()].map((object) => object.get('Name')).toSorted()).toEqual(['External', 'Level', 'Picture', 'Video Dissolve']);
  expect(file.header.get('PrimaryMob')).toEqual(mobs[1]!.key());
  expect(file.header.objs('IdentificationList')[0]!.get('ProductVersion')).toEqual({
    major: 1, minor: 2, tertiary: 3, patchLevel: 0, type: 'VersionReleased',
  });
  expect(decodeAafFile(encodeAafFile([], new AafDictionaryBuilder(), IDENTIFICATION)).mobs).toEqual([]);
});

test('a file describes every class and type but its root', () => {
  const dictionary = buildMetaDictionary();
  const classes = dictionary.objs('ClassDefinitions');
  expect([classes.length, dictionary.objs('TypeDefinitions').length]).toEqual([115, 165]);
  expect(classes[0]!.get('ParentClass')).toEqual(classes[0]!.key());
});

test.each([
  ['Not an AAF file (no header).', storageNode('', [])],
  ['big-endian AAF files are not supported', storageNode('', [streamNode('properties', Uint8Array.of(0x42, 0x20, 0, 0))])],
])('%s', (message, tree) => expect(() => decodeAafFile(writeCompoundFile(tree))).toThrow(message));
