/*
 * Turns the model into the objects by which a file describes its own classes and types. The
 * dictionary is filled by walking the model's classes, then its types, and making one definition
 * object for each. Definitions point to each other by AUID and not by object, so one may name
 * another that hasn't been built yet.
 */
import type { AafClass, AafType } from './aafModel';
import { aafModel, typeDefinitionClasses } from './aafModel';
import { AafObject } from './aafObject';

/** How a file describes one class of the model. */
export function classDefinitionObject(cls: AafClass): AafObject {
  // A class without a parent names itself as its parent, so the reference is set for every class.
  // The properties are only the class's own; inherited ones are described with the class that
  // declares them.
  const object = new AafObject('ClassDefinition')
    .set('Identification', cls.auid)
    .set('Name', cls.name)
    .set('IsConcrete', cls.concrete)
    .weak('ParentClass', cls.parent ?? cls.auid);
  // A class without properties has an empty set of them.
  object.props.set('Properties', {
    kind: 'set',
    objs: cls.props.map(({ name, auid, type, optional, pid, unique }) => new AafObject('PropertyDefinition')
      .set('Name', name)
      .set('Identification', auid)
      .set('Type', type)
      .set('IsOptional', optional)
      .set('LocalIdentification', pid)
      .set('IsUniqueIdentifier', unique)),
  });
  return object;
}

/** How a file describes one type of the model. */
export function typeDefinitionObject(type: AafType): AafObject {
  // The category picks the class of the definition, and with it the properties that may be set
  // below. Identification and name are common to all.
  const object = new AafObject(typeDefinitionClasses[type.cat]).set('Identification', type.auid).set('Name', type.name);
  switch (type.cat) {
    case 'ints': return object.set('Size', type.args[0]).set('IsSigned', type.args[1]);
    case 'enums': {
      // Names and values become two lists that belong together by position, so both must come from
      // the same elements in the same order.
      const [elementType, elements] = type.args;
      return object
        .weak('ElementType', elementType)
        .set('ElementNames', elements.map(([, name]) => name))
        .set('ElementValues', elements.map(([value]) => value));
    }
    // Has no element type to refer to, since the values are AUIDs themselves.
    case 'extenums': {
      const [elements] = type.args;
      return object.set('ElementNames', elements.map(([, name]) => name)).set('ElementValues', elements.map(([auid]) => auid));
    }
    case 'records': {
      const [members] = type.args;
      // Types and names are matched by position too, and their order is the order in which a
      // record's bytes are laid out.
      return object
        .weakVector('MemberTypes', members.map(([, memberType]) => memberType))
        .set('MemberNames', members.map(([name]) => name));
    }
    case 'fixed_arrays': return object.weak('ElementType', type.args[0]).set('ElementCount', type.args[1]);
    case 'var_arrays':
    case 'sets':
    case 'strings': return object.weak('ElementType', type.args[0]);
    case 'renames': return object.weak('RenamedType', type.args[0]);
    case 'strongrefs': return object.weak('ReferencedType', type.args[0]);
    case 'weakrefs': return object.weak('ReferencedType', type.args[0]).set('TargetSet', type.args[1]);
    // Passed as the single byte to be stored, without going through the encoding of a value.
    case 'generic_chars': return object.setRaw('CharacterSize', Uint8Array.of(type.args[0]));
    // Other categories are described by identification and name alone.
    default: return object;
  }
}

/** The whole model, as every file holds it. Only the class of the root is left out. */
export function buildMetaDictionary(): AafObject {
  const dictionary = new AafObject('MetaDictionary');
  for (const cls of aafModel.classes) if (cls.name !== 'Root') dictionary.addTo('ClassDefinitions', classDefinitionObject(cls));
  for (const type of aafModel.types.values()) dictionary.addTo('TypeDefinitions', typeDefinitionObject(type));
  return dictionary;
}
