import type { AafClass, AafProperty } from './aafModel';
import { aafModel, StoredForm } from './aafModel';
import type { AafValue } from './aafValues';
import { decodeAafValue, encodeAafValue } from './aafValues';
import { auidToBytes } from './auid';

/** What an object holds under a property. Weak references hold the key of the object that they mean. */
export type AafEntry =
  | { kind: 'data'; bytes: Uint8Array }
  | { kind: 'strong'; obj: AafObject }
  | { kind: 'vector' | 'set'; objs: AafObject[] }
  | { kind: 'weak'; key: Uint8Array }
  | { kind: 'weakvec'; keys: Uint8Array[] }
  | { kind: 'stream'; bytes: Uint8Array };

export type AafContent = AafValue | AafObject | AafObject[] | Uint8Array[];

/** A key of 16 bytes may be given as the text of an AUID. */
export type AafKey = string | Uint8Array;

const keyBytes = (key: AafKey): Uint8Array => (typeof key === 'string' ? auidToBytes(key) : key);

/** Published as a vector, but files hold it as a set. */
export const isParameterSet = (prop: AafProperty): boolean => prop.name === 'Parameters' && prop.cls.name === 'OperationGroup';

/** One object of an AAF file. It owns the objects in it. */
export class AafObject {
  readonly cls: AafClass;
  /** By the properties' names. */
  readonly props = new Map<string, AafEntry>();

  constructor(cls: string | AafClass) {
    this.cls = typeof cls === 'string' ? aafModel.cls(cls) : cls;
  }

  def(name: string): AafProperty {
    return aafModel.prop(this.cls, name);
  }

  set(name: string, value: AafValue): this {
    return this.put(name, { kind: 'data', bytes: encodeAafValue(this.def(name).type, value) });
  }

  setRaw(name: string, bytes: Uint8Array): this {
    return this.put(name, { kind: 'data', bytes });
  }

  strong(name: string, obj: AafObject): this {
    return this.put(name, { kind: 'strong', obj });
  }

  vector(name: string, objs: AafObject[]): this {
    return this.put(name, { kind: 'vector', objs });
  }

  /** Adds an object to the property's set or vector. */
  addTo(name: string, obj: AafObject): this {
    const entry = this.props.get(name);
    if (entry?.kind === 'set' || entry?.kind === 'vector') {
      entry.objs.push(obj);
      return this;
    }
    const prop = this.def(name);
    const isSet = isParameterSet(prop) || aafModel.storeFormat(prop.type) === StoredForm.STRONG_SET;
    return this.put(name, { kind: isSet ? 'set' : 'vector', objs: [obj] });
  }

  weak(name: string, key: AafKey): this {
    return this.put(name, { kind: 'weak', key: keyBytes(key) });
  }

  weakVector(name: string, keys: readonly AafKey[]): this {
    return this.put(name, { kind: 'weakvec', keys: keys.map(keyBytes) });
  }

  stream(name: string, bytes: Uint8Array): this {
    return this.put(name, { kind: 'stream', bytes });
  }

  /** The value, the owned objects or the keys; undefined where the property is not set. */
  get(name: string): AafContent | undefined {
    const entry = this.props.get(name);
    switch (entry?.kind) {
      case 'data': return decodeAafValue(this.def(name).type, entry.bytes);
      case 'strong': return entry.obj;
      case 'vector':
      case 'set': return entry.objs;
      case 'weak': return entry.key;
      case 'weakvec': return entry.keys;
      case 'stream': return entry.bytes;
      default: return undefined;
    }
  }

  /** The objects of a set or vector. */
  objs(name: string): readonly AafObject[] {
    const entry = this.props.get(name);
    return entry?.kind === 'set' || entry?.kind === 'vector' ? entry.objs : [];
  }

  /** By which sets and weak references know the object. */
  key(): Uint8Array | undefined {
    const entry = this.props.get(aafModel.keyProp(this.cls)?.name ?? '');
    return entry?.kind === 'data' ? entry.bytes : undefined;
  }

  private put(name: string, entry: AafEntry): this {
    this.def(name);
    this.props.set(name, entry);
    return this;
  }
}
