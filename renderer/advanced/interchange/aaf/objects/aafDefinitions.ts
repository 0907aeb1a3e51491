/*
 * Keeps a fixed table of definitions by AUID and builds from it the dictionary that goes into a
 * file. Code that refers to a definition calls use, which records the key and answers the AUID to
 * store; dictionary then makes objects for the recorded keys. The set of used keys is the only
 * state between the two, so a use that comes after dictionary leaves its reference without a
 * target in the file.
 */
import { AafObject } from './aafObject';

interface Definition {
  /**
   * Becomes the object's Identification and also the key in weak references to it, so both have to
   * come from this one text.
   */
  auid: string;
  name: string;
  description: string;
}

const definition = (auid: string, name: string, description: string): Definition => ({ auid, name, description });

/** What a file's content may refer to: kinds of data, containers, operations and their parameters. The last two of them are ours. */
export const aafDefinitions = {
  Picture: definition('01030202-0100-0000-060e-2b3404010101', 'Picture', 'Picture data'),
  Sound: definition('01030202-0200-0000-060e-2b3404010101', 'Sound', 'Sound data'),
  Timecode: definition('01030201-0100-0000-060e-2b3404010101', 'Timecode', 'Timecode data'),
  DescriptiveMetadata: definition('01030201-1000-0000-060e-2b3404010101', 'DescriptiveMetadata', 'Descriptive metadata'),
  External: definition('4313b572-d8ba-11d2-809b-006008143e6f', 'External', 'External container'),
  VideoDissolve: definition('0c3bea40-fc05-11d2-8a29-0050040ef7d2', 'Video Dissolve', 'Video dissolve'),
  MonoAudioDissolve: definition('0c3bea41-fc05-11d2-8a29-0050040ef7d2', 'Mono Audio Dissolve', 'Audio cross-fade'),
  MonoAudioGain: definition('9d2ea894-0968-11d3-8a38-0050040ef7d2', 'Mono Audio Gain', 'Clip volume'),
  VideoSpeedControl: definition('9d2ea890-0968-11d3-8a38-0050040ef7d2', 'Motion Control', 'Speed change'),
  Level: definition('e4962320-2267-11d3-8a4c-0050040ef7d2', 'Level', 'Transition level'),
  Amplitude: definition('e4962321-2267-11d3-8a4c-0050040ef7d2', 'Amplitude', 'Gain as a multiplier'),
  SpeedRatio: definition('72559a80-24d7-11d3-8a50-0050040ef7d2', 'Speed Ratio', 'Playback speed'),
  Linear: definition('5b6c85a4-0ede-11d3-80a9-006008143e6f', 'Linear', 'Linear interpolation'),
  Constant: definition('5b6c85a5-0ede-11d3-80a9-006008143e6f', 'Constant', 'Constant interpolation'),
  AudioSpeedControl: definition('b9d3c1a4-3f6e-4c2a-8e1f-5a7d9c0b2e31', 'Audio Speed Control', 'Speed change of sound (Movri)'),
  MovriFrameRate: definition(
    '5e2f8c71-9a4d-4b3e-b6c0-2d1a7f9e4c58', 'Movri frame rate',
    "The sequence's exact frame rate where the edit rate is its NTSC equivalent",
  ),
} satisfies Record<string, Definition>;

/**
 * A misspelled key in the tables below fails to compile. A new definition that no row of
 * COLLECTIONS lists does compile, but never reaches a dictionary.
 */
export type AafDefinitionKey = keyof typeof aafDefinitions;

/**
 * What the definition of an operation says beyond its AUID, name and description.
 */
interface Operation {
  data: AafDefinitionKey;
  inputs: number;
  parameter: AafDefinitionKey;
  isTimeWarp: boolean;
}

/**
 * Partial, since the lookup also tells operations from the rest: a key such as Picture gives
 * undefined.
 */
const OPERATIONS: Partial<Record<AafDefinitionKey, Operation>> = {
  VideoDissolve: { data: 'Picture', inputs: 2, parameter: 'Level', isTimeWarp: false },
  MonoAudioDissolve: { data: 'Sound', inputs: 2, parameter: 'Level', isTimeWarp: false },
  MonoAudioGain: { data: 'Sound', inputs: 1, parameter: 'Amplitude', isTimeWarp: false },
  VideoSpeedControl: { data: 'Picture', inputs: 1, parameter: 'SpeedRatio', isTimeWarp: true },
  AudioSpeedControl: { data: 'Sound', inputs: 1, parameter: 'SpeedRatio', isTimeWarp: true },
};

/** The type of every parameter. */
export const rationalType = '03010100-0000-0000-060e-2b3401040101';
export const stringType = '01100200-0000-0000-060e-2b3401040101';

/** The dictionary's collections with the classes of their definitions, in the order in which they are made. */
const COLLECTIONS: readonly [collection: string, cls: string, keys: readonly AafDefinitionKey[]][] = [
  ['DataDefinitions', 'DataDefinition', ['Picture', 'Sound', 'Timecode', 'DescriptiveMetadata']],
  ['ContainerDefinitions', 'ContainerDefinition', ['External']],
  ['ParameterDefinitions', 'ParameterDefinition', ['Level', 'Amplitude', 'SpeedRatio']],
  ['OperationDefinitions', 'OperationDefinition', [
    'VideoDissolve', 'MonoAudioDissolve', 'MonoAudioGain', 'VideoSpeedControl', 'AudioSpeedControl',
  ]],
  ['InterpolationDefinitions', 'InterpolationDefinition', ['Linear', 'Constant']],
  ['TaggedValueDefinitions', 'TaggedValueDefinition', ['MovriFrameRate']],
];

/**
 * The class has to have each property set here, because AafObject looks the name up in the model
 * and throws when it is not found.
 */
function definitionObject(cls: string, key: AafDefinitionKey): AafObject {
  const { auid, name, description } = aafDefinitions[key];
  const object = new AafObject(cls).set('Identification', auid).set('Name', name).set('Description', description);
  if (cls === 'ParameterDefinition') object.weak('Type', rationalType);
  const operation = OPERATIONS[key];
  if (!operation) return object;
  // Both references below are weak, so they hold just AUIDs; their targets are in the dictionary
  // because use records them together with the operation.
  return object
    .weak('DataDefinition', aafDefinitions[operation.data].auid)
    .set('NumberInputs', operation.inputs)
    .set('OperationCategory', 'OperationCategory_Effect')
    .set('IsTimeWarp', operation.isTimeWarp)
    .weakVector('ParametersDefined', [aafDefinitions[operation.parameter].auid]);
}

/** Remembers what an export refers to, so that its dictionary holds just that. */
export class AafDictionaryBuilder {
  /**
   * A set, so a definition used by many clips is written once. The order of use has no effect on
   * the output.
   */
  readonly used = new Set<AafDefinitionKey>();

  /** The definition's AUID, for a weak reference to it. */
  use(key: AafDefinitionKey): string {
    this.used.add(key);
    const operation = OPERATIONS[key];
    // Using VideoDissolve also records Picture and Level, to which its definition refers. One step
    // is enough, as no data kind or parameter has a row in OPERATIONS.
    if (operation) this.used.add(operation.data).add(operation.parameter);
    return aafDefinitions[key].auid;
  }

  /**
   * Makes new objects at each call. A collection without used keys is left out, as addTo creates
   * the property with its first object: if only External was used, ContainerDefinitions is the
   * sole property.
   */
  dictionary(): AafObject {
    const dictionary = new AafObject('Dictionary');
    for (const [collection, cls, keys] of COLLECTIONS) {
      for (const key of keys) if (this.used.has(key)) dictionary.addTo(collection, definitionObject(cls, key));
    }
    return dictionary;
  }
}
