import { readCompoundFile } from '../compound/readCompoundFile';
import { writeCompoundFile } from '../compound/writeCompoundFile';
import type { AafDictionaryBuilder } from './aafDefinitions';
import { AafObject } from './aafObject';
import { deserializeAafTree, serializeAafTree } from './aafTree';
import { auidToBytes } from './auid';
import { buildMetaDictionary } from './metaDictionary';

/** In the header of the compound file: AAF with sectors of 4096 bytes. */
const FILE_KIND = '0d010201-0200-0000-060e-2b3403020101';
/** The operational pattern of files that are edited further. */
const EDIT_PROTOCOL = '0d011201-0100-0000-060e-2b3404010105';
const LITTLE_ENDIAN = 0x4949;

/** The program that writes a file. */
export interface AafIdentification {
  company: string;
  product: string;
  /** Digits separated by points, such as 1.0.0. */
  version: string;
  /** The program's own AUID. */
  productId: string;
}

/** A moment as AAF stores it, in local time. */
export const aafTimestamp = (moment = new Date()) => ({
  date: { year: moment.getFullYear(), month: moment.getMonth() + 1, day: moment.getDate() },
  time: {
    hour: moment.getHours(),
    minute: moment.getMinutes(),
    second: moment.getSeconds(),
    fraction: Math.floor(moment.getMilliseconds() / 10),
  },
});

function productVersion(version: string) {
  const [major = 0, minor = 0, tertiary = 0] = version.split(/[.-]/).map((piece) => Number(piece) || 0);
  return { major, minor, tertiary, patchLevel: 0, type: 'VersionReleased' };
}

/** Puts all that an AAF file needs around its mobs. The builder has recorded what they refer to. */
export function encodeAafFile(
  mobs: AafObject[],
  builder: AafDictionaryBuilder,
  { company, product, version, productId }: AafIdentification,
  primaryMobId?: Uint8Array,
): Uint8Array {
  const now = aafTimestamp();
  const content = new AafObject('ContentStorage');
  // Also a file without mobs has a set of them.
  content.props.set('Mobs', { kind: 'set', objs: mobs });
  const identification = new AafObject('Identification')
    .set('CompanyName', company)
    .set('ProductName', product)
    .set('ProductVersion', productVersion(version))
    .set('ProductVersionString', version)
    .set('ProductID', productId)
    .set('Date', now)
    .set('ToolkitVersion', productVersion(version))
    .set('Platform', 'Windows')
    .set('GenerationAUID', crypto.randomUUID());
  const header = new AafObject('Header')
    .set('ByteOrder', LITTLE_ENDIAN)
    .set('LastModified', now)
    .set('Version', { major: 1, minor: 1 })
    .set('ObjectModelVersion', 1)
    .set('OperationalPattern', EDIT_PROTOCOL)
    .set('EssenceContainers', [builder.use('External')])
    .set('DescriptiveSchemes', [])
    .vector('IdentificationList', [identification])
    .strong('Content', content)
    .strong('Dictionary', builder.dictionary());
  if (primaryMobId) header.weak('PrimaryMob', primaryMobId);
  const root = new AafObject('Root').strong('MetaDictionary', buildMetaDictionary()).strong('Header', header);
  return writeCompoundFile(serializeAafTree(root), auidToBytes(FILE_KIND));
}

export interface DecodedAafFile {
  root: AafObject;
  header: AafObject;
  mobs: readonly AafObject[];
  /** What the content refers to, by AUID. */
  definitions: ReadonlyMap<string, AafObject>;
}

const owned = (object: AafObject | undefined, name: string): AafObject | undefined => {
  const entry = object?.props.get(name);
  return entry?.kind === 'strong' ? entry.obj : undefined;
};

/** Fails with the reason when the bytes are no AAF file. */
export function decodeAafFile(bytes: Uint8Array): DecodedAafFile {
  const root = deserializeAafTree(readCompoundFile(bytes));
  const header = owned(root, 'Header');
  if (!header) throw new Error('Not an AAF file (no header).');
  const definitions = new Map<string, AafObject>();
  for (const entry of owned(header, 'Dictionary')?.props.values() ?? []) {
    if (entry.kind !== 'set' && entry.kind !== 'vector') continue;
    for (const object of entry.objs) {
      const auid = object.props.has('Identification') && object.get('Identification');
      if (typeof auid === 'string') definitions.set(auid, object);
    }
  }
  return { root, header, mobs: owned(header, 'Content')?.objs('Mobs') ?? [], definitions };
}
