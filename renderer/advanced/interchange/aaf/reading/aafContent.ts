import type { Rational } from '../../../../../src/core/time/rational';
import { framesToSeconds } from '../../../../../src/core/time/rational';
import { fileUrlToPath } from '../../shared/fileUrl';
import { LONGEST_SECONDS } from '../../shared/limits';
import { aafDefinitions } from '../objects/aafDefinitions';
import type { DecodedAafFile } from '../objects/aafFile';
import { aafModel } from '../objects/aafModel';
import type { AafObject } from '../objects/aafObject';
import { auidToText, mobKey } from '../objects/auid';
import { bytesOf, numberOf, objectOf, rateOf, textOf } from './values';

/** Older files name their data by these. */
const LEGACY_PICTURE = '6f3c8ce1-6cef-11d2-807d-006008143e6f';
const LEGACY_SOUND = '78e1ebe1-6cef-11d2-807d-006008143e6f';
/** Mobs between a clip and its file, and effects around one. */
const DEEPEST = 8;

export const isA = (object: AafObject | undefined, cls: string): object is AafObject =>
  object !== undefined && aafModel.isA(object.cls, cls);

/** An object and all that it owns. */
function* objectsIn(root: AafObject): Generator<AafObject> {
  const pending = [root];
  for (let object = pending.pop(); object; object = pending.pop()) {
    yield object;
    for (const entry of object.props.values()) {
      if (entry.kind === 'strong') pending.push(entry.obj);
      else if (entry.kind === 'vector' || entry.kind === 'set') for (const owned of entry.objs) pending.push(owned);
    }
  }
}

/** What lies in a slot, one after the other. */
export function componentsOf(slot: AafObject): readonly AafObject[] {
  const segment = objectOf(slot, 'Segment');
  return isA(segment, 'Sequence') ? segment.objs('Components') : segment ? [segment] : [];
}

/** The file that a clip plays, and how far into it the clip begins. */
export interface SourceFile {
  /** Absent where nothing tells: the media may be inside the file, or on a tape. */
  path?: string;
  name: string;
  /** The file's channel of sound, from 1, where its mob counts them. */
  channel?: number;
  /** StartTimes on the way to the file, each at the rate of its slot. */
  starts: { frames: number; rate: Rational | undefined }[];
  /** How it was recorded, if that is told. */
  recording?: Recording;
}

/** Times of a file in seconds. */
interface Recording {
  /** On the clock of the tape or the card that it is from. */
  start: number;
  length: number;
}

/** The mobs of a file and what they refer to. */
export class AafContent {
  private readonly mobs = new Map<string, AafObject>();
  private readonly definitions: ReadonlyMap<string, AafObject>;
  /** The first clip in a slot: thousands of clips may play the same one. */
  private readonly firstClips = new Map<AafObject, AafObject | undefined>();
  /** The sequences of the file. */
  readonly compositions: readonly AafObject[];

  constructor({ mobs, definitions }: DecodedAafFile) {
    for (const mob of mobs) {
      const id = bytesOf(mob, 'MobID');
      if (id && !this.mobs.has(mobKey(id))) this.mobs.set(mobKey(id), mob);
    }
    this.definitions = definitions;
    this.compositions = mobs.filter((mob) => isA(mob, 'CompositionMob'));
  }

  private mobOf(id: Uint8Array | undefined): AafObject | undefined {
    return id && this.mobs.get(mobKey(id));
  }

  /** The sequence that the file is about: the one it names, else the first that is marked so, else the first that no other plays. */
  topComposition(header: AafObject): AafObject | undefined {
    const primary = this.mobOf(bytesOf(header, 'PrimaryMob'));
    if (isA(primary, 'CompositionMob')) return primary;
    // Besides, a file may have subclips that nothing plays.
    const marked = this.compositions.find((composition) => textOf(composition, 'UsageCode') === 'Usage_TopLevel');
    if (marked) return marked;
    const played = new Set(this.compositions.flatMap((composition) =>
      [...objectsIn(composition)].filter((object) => isA(object, 'SourceClip')).map((clip) => this.mobOf(bytesOf(clip, 'SourceID')))));
    return this.compositions.find((composition) => !played.has(composition)) ?? this.compositions[0];
  }

  /** The name of a definition, by its AUID. */
  nameOf(auid: string): string {
    return textOf(this.definitions.get(auid), 'Name');
  }

  /** The name and the AUID of the definition that an object refers to. */
  definitionOf(object: AafObject | undefined, property: string): { name: string; auid: string } {
    const key = object && bytesOf(object, property);
    const auid = key ? auidToText(key) : '';
    return { name: this.nameOf(auid), auid };
  }

  /** Whether a slot holds pictures or sound; nothing for timecode and the like. */
  trackKindOf(slot: AafObject): 'video' | 'audio' | undefined {
    const { name, auid } = this.definitionOf(objectOf(slot, 'Segment'), 'DataDefinition');
    const kind = name.toLowerCase();
    if (kind.includes('picture') || [aafDefinitions.Picture.auid, LEGACY_PICTURE].includes(auid)) return 'video';
    // Some programs add a slot for the sum of all sound, on which no clips lie.
    if (kind.includes('master')) return undefined;
    return kind.includes('sound') || [aafDefinitions.Sound.auid, LEGACY_SOUND].includes(auid) ? 'audio' : undefined;
  }

  private firstClipOf(slot: AafObject): AafObject | undefined {
    if (!this.firstClips.has(slot)) this.firstClips.set(slot, componentsOf(slot).map(clipInside).find((component) => component !== undefined));
    return this.firstClips.get(slot);
  }

  /** The length of a file's slot, and what the timecode beside it says, or that of the tape behind it. */
  private recordingOf(file: AafObject, slot: AafObject | undefined): Recording | undefined {
    const [clip, rate] = slot ? [this.firstClipOf(slot), rateOf(slot)] : [];
    if (!clip || !rate) return undefined;
    const clockOf = (mob: AafObject | undefined) => (mob?.objs('Slots') ?? []).flatMap((other) => {
      const [timecode, counted] = [componentsOf(other).find((component) => isA(component, 'Timecode')), rateOf(other)];
      return timecode && counted ? framesToSeconds(numberOf(timecode, 'Start') ?? 0, counted) : [];
    })[0];
    const onTape = clockOf(this.mobOf(bytesOf(clip, 'SourceID')));
    const start = clockOf(file) ?? (onTape === undefined ? undefined : onTape + framesToSeconds(numberOf(clip, 'StartTime') ?? 0, rate));
    const length = framesToSeconds(numberOf(clip, 'Length') ?? 0, rate);
    return start !== undefined && length > 0 && length <= LONGEST_SECONDS ? { start, length } : undefined;
  }

  /** Follows a clip from mob to mob until one says where its file lies. */
  fileOf(clip: AafObject, rate: Rational | undefined, depth = 0): SourceFile | undefined {
    const mob = depth <= DEEPEST ? this.mobOf(bytesOf(clip, 'SourceID')) : undefined;
    if (!mob) return undefined;
    const starts = [{ frames: numberOf(clip, 'StartTime') ?? 0, rate }];
    const name = textOf(mob, 'Name');
    const url = urlIn(objectOf(mob, 'EssenceDescription'));
    const slots = mob.objs('Slots');
    const slotId = numberOf(clip, 'SourceMobSlotID');
    const slot = slots.find((other) => numberOf(other, 'SlotID') === slotId) ?? slots[0];
    const inner = url || !slot ? undefined : this.firstClipOf(slot);
    const file = inner && this.fileOf(inner, rateOf(slot!), depth + 1);
    // Without an address the first mob of a file stands for it. Behind it may be a tape, on which it begins hours later.
    if (url || (isA(mob, 'SourceMob') && !file?.path)) return { path: url && fileUrlToPath(url), name, starts, recording: this.recordingOf(mob, slot) };
    if (!file) return name ? { name, starts } : undefined;
    return { ...file, name: name || file.name, channel: file.channel ?? numberOf(slot!, 'PhysicalTrackNumber'), starts: [...starts, ...file.starts] };
  }
}

/** The clip to which effects are applied. */
function clipInside(component: AafObject): AafObject | undefined {
  let inner: AafObject | undefined = component;
  for (let depth = 0; depth < DEEPEST && isA(inner, 'OperationGroup'); depth++) inner = inner.objs('InputSegments')[0];
  return isA(inner, 'SourceClip') ? inner : undefined;
}

function urlIn(descriptor: AafObject | undefined): string | undefined {
  if (!descriptor) return undefined;
  const locators = [descriptor, ...descriptor.objs('FileDescriptors')].flatMap((file) => file.objs('Locator'));
  return locators.map((locator) => textOf(locator, 'URLString')).find(Boolean);
}
