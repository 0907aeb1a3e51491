import tables from './aafModel.json';

/**
 * The classes, properties and types of which every AAF file is made, as published. Files hold them as well, but readers go
 * by this table. The order of its rows decides the numbers of properties that have none of their own: never sort it.
 */

type PropertyRow = [name: string, auid: string, pid: number | null, type: string, optional: boolean, unique: boolean];
type ClassRow = [name: string, auid: string, parent: string | null, concrete: boolean, properties: PropertyRow[]];

/** What a type's row says after its name and AUID, by category. Types and classes are named by their AUIDs. */
interface TypeArgs {
  strongrefs: [referencedClass: string];
  ints: [size: number, signed: boolean];
  enums: [elementType: string, elements: [value: number, name: string][]];
  records: [members: [name: string, type: string][]];
  fixed_arrays: [elementType: string, count: number];
  var_arrays: [elementType: string];
  renames: [renamedType: string];
  strings: [characterType: string];
  streams: [];
  opaques: [];
  extenums: [elements: [auid: string, name: string][]];
  chars: [];
  generic_chars: [size: number];
  indirects: [];
  sets: [elementType: string];
  /** The path leads from the root, property by property, to the set that holds the targets. */
  weakrefs: [referencedClass: string, targetPath: string[]];
}

export type AafTypeCategory = keyof TypeArgs;
type TypeRow<Category extends AafTypeCategory> = [name: string, auid: string, ...args: TypeArgs[Category]];

export const aafClassDefinitions = tables.classes as unknown as readonly ClassRow[];
export const aafTypeDefinitions = tables.types as unknown as { [Category in AafTypeCategory]: readonly TypeRow<Category>[] };

/** The class of the object that defines a type in a file. */
export const typeDefinitionClasses: Readonly<Record<AafTypeCategory, string>> = {
  strongrefs: 'TypeDefinitionStrongObjectReference',
  ints: 'TypeDefinitionInteger',
  enums: 'TypeDefinitionEnumeration',
  records: 'TypeDefinitionRecord',
  fixed_arrays: 'TypeDefinitionFixedArray',
  var_arrays: 'TypeDefinitionVariableArray',
  renames: 'TypeDefinitionRename',
  strings: 'TypeDefinitionString',
  streams: 'TypeDefinitionStream',
  opaques: 'TypeDefinitionOpaque',
  extenums: 'TypeDefinitionExtendibleEnumeration',
  chars: 'TypeDefinitionCharacter',
  generic_chars: 'TypeDefinitionGenericCharacter',
  indirects: 'TypeDefinitionIndirect',
  sets: 'TypeDefinitionSet',
  weakrefs: 'TypeDefinitionWeakObjectReference',
};

/** How a property is stored. */
export const StoredForm = {
  DATA: 0x82,
  STREAM: 0x42,
  STRONG: 0x22,
  STRONG_VECTOR: 0x32,
  STRONG_SET: 0x3a,
  WEAK: 0x02,
  WEAK_VECTOR: 0x12,
  WEAK_SET: 0x1a,
} as const;

export interface AafClass {
  name: string;
  auid: string;
  /** An AUID; absent for the four topmost classes. */
  parent?: string;
  concrete: boolean;
  /** The class's own. */
  props: AafProperty[];
}

export interface AafProperty {
  name: string;
  auid: string;
  /** The number by which files name it, 16 bits. */
  pid: number;
  type: string;
  optional: boolean;
  /** Its values are the keys of the sets that hold such objects. */
  unique: boolean;
  cls: AafClass;
}

export type AafType = {
  [Category in AafTypeCategory]: { cat: Category; name: string; auid: string; args: TypeArgs[Category] }
}[AafTypeCategory];

/** Properties without a number of their own get one from here downwards. */
const HIGHEST_PID = 0xffff;

export class AafModel {
  readonly classes: AafClass[] = [];
  readonly byName = new Map<string, AafClass>();
  readonly byAuid = new Map<string, AafClass>();
  readonly types = new Map<string, AafType>();
  readonly typesByName = new Map<string, AafType>();
  private readonly lineages = new Map<AafClass, AafClass[]>();
  private readonly inherited = new Map<AafClass, AafProperty[]>();
  private readonly weakPaths = new Map<string, number[]>();

  constructor() {
    const taken = new Set(aafClassDefinitions.flatMap(([, , , , rows]) => rows.map(([, , pid]) => pid)));
    let free = HIGHEST_PID;
    const nextPid = () => {
      while (taken.has(free)) free--;
      return free--;
    };
    for (const [name, auid, parent, concrete, rows] of aafClassDefinitions) {
      const cls: AafClass = { name, auid, parent: parent ?? undefined, concrete, props: [] };
      cls.props = rows.map(([property, id, pid, type, optional, unique]) =>
        ({ name: property, auid: id, pid: pid ?? nextPid(), type, optional, unique, cls }));
      this.classes.push(cls);
      this.byName.set(name, cls);
      this.byAuid.set(auid, cls);
    }
    for (const [cat, rows] of Object.entries(aafTypeDefinitions)) {
      for (const [name, auid, ...args] of rows) {
        const type = { cat, name, auid: auid.toLowerCase(), args } as AafType;
        this.types.set(type.auid, type);
        this.typesByName.set(name, type);
      }
    }
  }

  /** A class by its name or AUID. */
  cls(reference: string): AafClass {
    const found = this.byName.get(reference) ?? this.byAuid.get(reference.toLowerCase());
    if (!found) throw new Error(`unknown AAF class ${reference}`);
    return found;
  }

  /** The class, its parent, and so on up. */
  lineage(cls: AafClass): readonly AafClass[] {
    const known = this.lineages.get(cls);
    if (known) return known;
    const lineage = [cls, ...cls.parent === undefined ? [] : this.lineage(this.cls(cls.parent))];
    this.lineages.set(cls, lineage);
    return lineage;
  }

  /** The properties of a class, inherited ones first. */
  allProps(cls: AafClass): readonly AafProperty[] {
    const known = this.inherited.get(cls);
    if (known) return known;
    const all = this.lineage(cls).toReversed().flatMap(({ props }) => props);
    this.inherited.set(cls, all);
    return all;
  }

  prop(cls: AafClass, name: string): AafProperty {
    const found = this.findProp(cls, (prop) => prop.name === name);
    if (!found) throw new Error(`${cls.name} has no property ${name}`);
    return found;
  }

  propByPid(cls: AafClass, pid: number): AafProperty | undefined {
    return this.findProp(cls, (prop) => prop.pid === pid);
  }

  private findProp(cls: AafClass, matches: (prop: AafProperty) => boolean): AafProperty | undefined {
    for (const { props } of this.lineage(cls)) {
      const found = props.find(matches);
      if (found) return found;
    }
    return undefined;
  }

  isA(cls: AafClass, name: string): boolean {
    return this.lineage(cls).some((ancestor) => ancestor.name === name);
  }

  type(auid: string): AafType {
    const found = this.types.get(auid.toLowerCase());
    if (!found) throw new Error(`unknown AAF type ${auid}`);
    return found;
  }

  typeByName(name: string): AafType {
    const found = this.typesByName.get(name);
    if (!found) throw new Error(`unknown AAF type ${name}`);
    return found;
  }

  /** The type itself, or the one that it is another name for. */
  resolved(type: AafType): AafType {
    return type.cat === 'renames' ? this.resolved(this.type(type.args[0])) : type;
  }

  /** The {@link StoredForm} of properties of a type. */
  storeFormat(auid: string): number {
    const type = this.resolved(this.type(auid));
    switch (type.cat) {
      case 'strongrefs': return StoredForm.STRONG;
      case 'weakrefs': return StoredForm.WEAK;
      case 'streams': return StoredForm.STREAM;
      case 'sets':
      case 'var_arrays': {
        const element = this.type(type.args[0]).cat;
        const isSet = type.cat === 'sets';
        if (element === 'strongrefs') return isSet ? StoredForm.STRONG_SET : StoredForm.STRONG_VECTOR;
        if (element === 'weakrefs') return isSet ? StoredForm.WEAK_SET : StoredForm.WEAK_VECTOR;
        return StoredForm.DATA;
      }
      default: return StoredForm.DATA;
    }
  }

  /** The type of a reference, or of those that a set or vector holds. */
  private referenceType(auid: string): AafType {
    const type = this.resolved(this.type(auid));
    return type.cat === 'sets' || type.cat === 'var_arrays' ? this.type(type.args[0]) : type;
  }

  /** The class to which a reference, or those in a set or vector, refer. */
  refClass(auid: string): AafClass {
    const type = this.referenceType(auid);
    if (type.cat !== 'strongrefs' && type.cat !== 'weakrefs') throw new Error(`${type.name} is not a reference`);
    return this.cls(type.args[0]);
  }

  /** The property whose value is an object's key in a set. */
  keyProp(cls: AafClass): AafProperty | undefined {
    return this.allProps(cls).find(({ unique }) => unique);
  }

  /** The numbers of the properties that lead from the root to the set that holds the targets of a weak reference. */
  weakPath(auid: string): readonly number[] {
    const type = this.referenceType(auid);
    if (type.cat !== 'weakrefs') throw new Error(`${type.name} is not a reference`);
    const known = this.weakPaths.get(type.auid);
    if (known) return known;
    let cls = this.cls('Root');
    const path = type.args[1].map((step) => {
      const prop = this.allProps(cls).find((other) => other.auid === step);
      if (!prop) throw new Error(`weak reference path of ${type.name} not found`);
      cls = this.refClass(prop.type);
      return prop.pid;
    });
    this.weakPaths.set(type.auid, path);
    return path;
  }
}

export const aafModel = new AafModel();
