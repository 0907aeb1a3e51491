import { joinBytes, viewOf } from '../../shared/bytes';
import type { CompoundNode, StorageNode } from '../compound/compoundFile';
import { storageNode, streamNode } from '../compound/compoundFile';
import { decodeWideText, encodeWideText } from '../compound/wideText';
import type { AafClass, AafProperty } from './aafModel';
import { aafModel, StoredForm } from './aafModel';
import type { AafEntry } from './aafObject';
import { AafObject, isParameterSet } from './aafObject';
import { auidToBytes, auidToText } from './auid';

/**
 * How a tree of objects lies in a compound file. An object is a storage. Its stream "properties" lists what is set, with the
 * values; owned objects are storages in it, and each set or vector has a stream with its index.
 */

const LITTLE_ENDIAN = 0x4c;
const FORMAT_VERSION = 0x20;
/** Begins the name of a stream in "properties". */
const STREAM_MARK = 0x55;
const PROPERTIES = 'properties';
const REFERENCED_PROPERTIES = 'referenced properties';
const NO_KEY = 0xffffffff;
/** Letters for the name of a single child, and of a collection, whose elements add a number to it. */
const NAME_LIMIT = 32;
const COLLECTION_LIMIT = 22;
/** The index counts a value's bytes in 16 bits. */
const LONGEST_VALUE = 0xffff;
const MOST_NAMED = 12;
const MOB_ID_TYPE = 'MobIDType';

/** The name of a child storage or stream: the property's, cut in the middle to fit, and its number. */
export function shortenEntryName(name: string, pid: number, limit: number): string {
  const number = pid.toString(16);
  const room = limit - number.length - 2;
  if (name.length <= room) return `${name}-${number}`;
  const half = Math.floor(room / 2);
  return `${name.slice(0, half)}-${name.slice(name.length - (room - half - 1))}-${number}`;
}

const elementName = (collection: string, key: number): string => `${collection}{${key.toString(16)}}`;
const indexName = (collection: string): string => `${collection} index`;

type Field = [value: number, size: 1 | 2 | 4];

/** Numbers one after the other, each of so many bytes. */
function numbers(fields: readonly Field[]): Uint8Array {
  const bytes = new Uint8Array(fields.reduce((sum, [, size]) => sum + size, 0));
  const view = viewOf(bytes);
  let offset = 0;
  for (const [value, size] of fields) {
    if (size === 4) view.setUint32(offset, value, true);
    else if (size === 2) view.setUint16(offset, value, true);
    else view.setUint8(offset, value);
    offset += size;
  }
  return bytes;
}

/** How the objects of a set are told apart. */
interface SetKey {
  pid: number;
  size: number;
}

function keyOf(cls: AafClass): SetKey {
  const prop = aafModel.keyProp(cls);
  return { pid: prop?.pid ?? 0, size: prop && aafModel.type(prop.type).name === MOB_ID_TYPE ? 32 : 16 };
}

class TreeWriter {
  private readonly targetPaths: (readonly number[])[] = [];
  private readonly missing = new Set<string>();

  write(root: AafObject): StorageNode {
    const storage = this.storageOf(root, 'Root Entry');
    if (this.missing.size > 0) {
      throw new Error(`required AAF properties missing: ${[...this.missing].slice(0, MOST_NAMED).join(', ')}`);
    }
    const words = this.targetPaths.reduce((sum, path) => sum + path.length + 1, 0);
    storage.children.push(streamNode(REFERENCED_PROPERTIES, numbers([
      [LITTLE_ENDIAN, 1], [this.targetPaths.length, 2], [words, 4],
      ...this.targetPaths.flatMap((path) => [...path, 0].map((pid): Field => [pid, 2])),
    ])));
    return storage;
  }

  private storageOf(object: AafObject, name: string): StorageNode {
    const index: Field[] = [];
    const values: Uint8Array[] = [];
    const children: CompoundNode[] = [];
    for (const prop of aafModel.allProps(object.cls)) {
      const entry = object.props.get(prop.name);
      if (!entry) {
        const isRequired = !prop.optional && prop.name !== 'ObjClass' && object.cls.name !== 'Root';
        if (isRequired) this.missing.add(`${object.cls.name}.${prop.name}`);
        continue;
      }
      const [form, value] = this.stored(prop, entry, children);
      if (value.length > LONGEST_VALUE) throw new Error(`${object.cls.name}.${prop.name} is too long`);
      index.push([prop.pid, 2], [form, 2], [value.length, 2]);
      values.push(value);
    }
    const head = numbers([[LITTLE_ENDIAN, 1], [FORMAT_VERSION, 1], [values.length, 2], ...index]);
    return storageNode(name, [streamNode(PROPERTIES, joinBytes([head, ...values])), ...children], auidToBytes(object.cls.auid));
  }

  /** A property's form and value. Storages and streams that belong to it are added to the children. */
  private stored(prop: AafProperty, entry: AafEntry, children: CompoundNode[]): [form: number, value: Uint8Array] {
    const child = shortenEntryName(prop.name, prop.pid, NAME_LIMIT);
    const collection = shortenEntryName(prop.name, prop.pid, COLLECTION_LIMIT);
    switch (entry.kind) {
      case 'data': return [StoredForm.DATA, entry.bytes];
      case 'stream':
        children.push(streamNode(child, entry.bytes));
        return [StoredForm.STREAM, joinBytes([Uint8Array.of(STREAM_MARK), encodeWideText(child)])];
      case 'strong':
        children.push(this.storageOf(entry.obj, child));
        return [StoredForm.STRONG, encodeWideText(child)];
      case 'vector':
      case 'set': {
        entry.objs.forEach((obj, i) => children.push(this.storageOf(obj, elementName(collection, i))));
        const index = entry.kind === 'set' ? setIndex(prop, entry.objs) : vectorIndex(entry.objs.length);
        children.push(streamNode(indexName(collection), index));
        return [entry.kind === 'set' ? StoredForm.STRONG_SET : StoredForm.STRONG_VECTOR, encodeWideText(collection)];
      }
      case 'weak': {
        const head = numbers([[this.tagOf(prop), 2], [keyOf(aafModel.refClass(prop.type)).pid, 2], [entry.key.length, 1]]);
        return [StoredForm.WEAK, joinBytes([head, entry.key])];
      }
      case 'weakvec': {
        const { pid } = keyOf(aafModel.refClass(prop.type));
        const head = numbers([[entry.keys.length, 4], [this.tagOf(prop), 2], [pid, 2], [entry.keys[0]?.length ?? 16, 1]]);
        children.push(streamNode(indexName(collection), joinBytes([head, ...entry.keys])));
        return [aafModel.storeFormat(prop.type), encodeWideText(collection)];
      }
    }
  }

  /** The number of the path to the objects that a weak reference means. */
  private tagOf({ type }: AafProperty): number {
    const path = aafModel.weakPath(type);
    const known = this.targetPaths.indexOf(path);
    return known >= 0 ? known : this.targetPaths.push(path) - 1;
  }
}

const collectionHead = (count: number): Field[] => [[count, 4], [count, 4], [NO_KEY, 4]];

const vectorIndex = (count: number): Uint8Array =>
  numbers([...collectionHead(count), ...Array.from({ length: count }, (_, i): Field => [i, 4])]);

function setIndex(prop: AafProperty, objs: readonly AafObject[]): Uint8Array {
  const isParameters = isParameterSet(prop);
  const key = isParameters
    ? { pid: aafModel.prop(aafModel.cls('Parameter'), 'Definition').pid, size: 16 }
    : keyOf(objs[0]?.cls ?? aafModel.refClass(prop.type));
  return joinBytes([
    numbers([...collectionHead(objs.length), [key.pid, 2], [key.size, 1]]),
    ...objs.flatMap((obj, i) => {
      const definition = obj.props.get('Definition');
      const bytes = isParameters && definition?.kind === 'data' ? definition.bytes : obj.key();
      if (!bytes) throw new Error(`${obj.cls.name} in ${prop.name} has no key`);
      return [numbers([[i, 4], [1, 4]]), bytes];
    }),
  ]);
}

/** The storages and streams of a file that holds the objects. The root is of the class Root. */
export const serializeAafTree = (root: AafObject): StorageNode => new TreeWriter().write(root);

/** What a storage holds, by name. Each is taken once: a damaged file may name one child for many properties. */
class Children {
  private readonly nodes: Map<string, CompoundNode>;

  constructor({ children }: StorageNode) {
    this.nodes = new Map(children.map((node) => [node.name, node]));
  }

  storage(name: string): StorageNode | undefined {
    const node = this.take(name);
    return node?.kind === 'storage' ? node : undefined;
  }

  stream(name: string): Uint8Array | undefined {
    const node = this.take(name);
    return node?.kind === 'stream' ? node.data : undefined;
  }

  private take(name: string): CompoundNode | undefined {
    const node = this.nodes.get(name);
    this.nodes.delete(name);
    return node;
  }
}

/** Equal pieces of an index from an offset on: as many as it claims and has. */
function* records(index: Uint8Array, offset: number, size: number): Generator<Uint8Array> {
  const count = viewOf(index).getUint32(0, true);
  for (let i = 0; i < count && offset + size <= index.length; i++, offset += size) yield index.subarray(offset, offset + size);
}

/** The numbers of a collection's elements. Those of a set stand beside their keys. */
function* localKeys(index: Uint8Array, isSet: boolean): Generator<number> {
  if (index.length < 12) return;
  for (const record of isSet ? records(index, 15, 8 + (index[14] ?? 0)) : records(index, 12, 4)) {
    yield viewOf(record).getUint32(0, true);
  }
}

/** Weak references hold the size of their key, and the key behind it. */
const weakKey = (value: Uint8Array): Uint8Array => value.subarray(5, 5 + (value[4] ?? 0));
const weakKeys = (index: Uint8Array): Uint8Array[] => (index.length < 9 || !index[8] ? [] : [...records(index, 9, index[8])]);

function readEntry(form: number, value: Uint8Array, children: Children, fallback: AafClass | undefined): AafEntry | undefined {
  switch (form) {
    case StoredForm.DATA: return { kind: 'data', bytes: value };
    case StoredForm.STRONG: {
      const storage = children.storage(decodeWideText(value));
      return storage && { kind: 'strong', obj: readObject(storage, fallback) };
    }
    case StoredForm.STRONG_VECTOR:
    case StoredForm.STRONG_SET: {
      const name = decodeWideText(value);
      const index = children.stream(indexName(name));
      const isSet = form === StoredForm.STRONG_SET;
      return index && {
        kind: isSet ? 'set' : 'vector',
        objs: [...localKeys(index, isSet)].flatMap((key) => {
          const storage = children.storage(elementName(name, key));
          return storage ? readObject(storage, fallback) : [];
        }),
      };
    }
    case StoredForm.WEAK: return { kind: 'weak', key: weakKey(value) };
    case StoredForm.WEAK_VECTOR:
    case StoredForm.WEAK_SET: {
      const index = children.stream(indexName(decodeWideText(value)));
      return index && { kind: 'weakvec', keys: weakKeys(index) };
    }
    case StoredForm.STREAM: {
      const bytes = children.stream(decodeWideText(value.subarray(1)));
      return bytes && { kind: 'stream', bytes };
    }
    default: return undefined;
  }
}

/** The class that the property's objects are of when they don't say it themselves. */
function ownedClass({ type }: AafProperty): AafClass | undefined {
  const form = aafModel.storeFormat(type);
  return form === StoredForm.STRONG || form === StoredForm.STRONG_SET || form === StoredForm.STRONG_VECTOR
    ? aafModel.refClass(type)
    : undefined;
}

function readObject(storage: StorageNode, fallback: AafClass | undefined): AafObject {
  const own = storage.clsid && aafModel.byAuid.get(auidToText(storage.clsid));
  const object = new AafObject(own ?? fallback ?? 'InterchangeObject');
  const children = new Children(storage);
  const properties = children.stream(PROPERTIES);
  if (!properties || properties.length < 4) return object;
  if (properties[0] !== LITTLE_ENDIAN) throw new Error('big-endian AAF files are not supported');
  const view = viewOf(properties);
  const count = Math.min(view.getUint16(2, true), Math.floor((properties.length - 4) / 6));
  let offset = 4 + 6 * view.getUint16(2, true);
  for (let i = 0; i < count; i++) {
    const [pid, form, length] = [0, 2, 4].map((field) => view.getUint16(4 + 6 * i + field, true)) as [number, number, number];
    const value = properties.subarray(offset, offset + length);
    offset += length;
    const prop = aafModel.propByPid(object.cls, pid);
    const entry = prop && readEntry(form, value, children, ownedClass(prop));
    if (entry) object.props.set(prop.name, entry);
  }
  return object;
}

/** The objects that a compound file holds. What the model doesn't know, or a damaged file lacks, is left out. */
export const deserializeAafTree = (root: StorageNode): AafObject => readObject(root, aafModel.cls('Root'));
