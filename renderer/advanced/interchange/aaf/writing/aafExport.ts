import type { Rational } from '../../../../../src/core/time/rational';
import type { AafDefinitionKey } from '../objects/aafDefinitions';
import { aafDefinitions, AafDictionaryBuilder, rationalType } from '../objects/aafDefinitions';
import { aafTimestamp } from '../objects/aafFile';
import { AafObject } from '../objects/aafObject';
import { newMobId } from '../objects/auid';

/** What the segments of a track are of. */
export type TrackData = 'Picture' | 'Sound';

/** A slot of a mob, to which clips refer. */
export interface SlotReference {
  mob: AafObject;
  slotId: number;
}

/** Where a marker lies, in frames of the sequence. */
export interface MarkedSpan {
  start: number;
  duration: number;
}

interface Marker extends MarkedSpan {
  comment: string;
  /** The slot that it speaks of; absent: the whole sequence. */
  slotId?: number;
}

/** Under this name a file keeps the exact frame rate where its edit rate is another. */
export const FRAME_RATE_COMMENT = 'Movri frame rate';

const NO_MOB = new Uint8Array(32);
const DENOMINATOR = 1_000_000;
const LARGEST = 2 ** 31 - 1;
/** Letters that fit into a property. */
const LONGEST_COMMENT = 32_000;

/**
 * The NTSC rate of 30 and 60 frames a second, which other programs expect in their place; any other rate as it is.
 */
export function aafEditRate(timebase: Rational): Rational {
  const isWhole = timebase.den === 1 && (timebase.num === 30 || timebase.num === 60);
  return isWhole ? { num: timebase.num * 1000, den: 1001 } : timebase;
}

export const aafRational = ({ num, den }: Rational) => ({ Numerator: num, Denominator: den });

/** The objects of one export, what they refer to, and what had to be left out. Lengths and positions are frames of the sequence. */
export class AafExport {
  readonly builder = new AafDictionaryBuilder();
  readonly mobs: AafObject[] = [];
  /** What AAF can't carry, for the person. Each also stands in the file, as a marker. */
  readonly notes: string[] = [];
  readonly editRate: Rational;
  private readonly markers: Marker[] = [];
  private readonly now = aafTimestamp();

  constructor(readonly timebase: Rational) {
    this.editRate = aafEditRate(timebase);
  }

  /** A mob of its own id. Put it into `mobs` behind those that it refers to. */
  mob(cls: 'CompositionMob' | 'MasterMob' | 'SourceMob', name: string): AafObject {
    return new AafObject(cls).set('MobID', newMobId()).set('Name', name).set('LastModified', this.now).set('CreationTime', this.now);
  }

  addSlot(mob: AafObject, slotId: number, name: string, segment: AafObject, trackNumber?: number): void {
    const slot = new AafObject('TimelineMobSlot')
      .set('SlotID', slotId)
      .set('SlotName', name)
      .set('EditRate', aafRational(this.editRate))
      .set('Origin', 0)
      .strong('Segment', segment);
    if (trackNumber !== undefined) slot.set('PhysicalTrackNumber', trackNumber);
    mob.addTo('Slots', slot);
  }

  component(cls: string, data: AafDefinitionKey, length: number): AafObject {
    return new AafObject(cls).weak('DataDefinition', this.builder.use(data)).set('Length', length);
  }

  /** Without a source the chain of mobs ends here. */
  sourceClip(data: TrackData, length: number, start = 0, source?: SlotReference): AafObject {
    return this.component('SourceClip', data, length)
      .set('StartTime', start)
      .set('SourceMobSlotID', source?.slotId ?? 0)
      .setRaw('SourceID', source?.mob.key() ?? NO_MOB);
  }

  operation(data: TrackData, length: number, operation: AafDefinitionKey): AafObject {
    return this.component('OperationGroup', data, length).weak('Operation', this.builder.use(operation));
  }

  /** A speed or a gain as a fraction. */
  parameter(key: 'SpeedRatio' | 'Amplitude', value: number): AafObject {
    const numerator = Math.min(LARGEST, Math.round(value * DENOMINATOR));
    return new AafObject('ConstantValue')
      .set('Definition', aafDefinitions[key].auid)
      .set('Value', { type: rationalType, value: { Numerator: numerator, Denominator: DENOMINATOR } });
  }

  mark({ start, duration }: MarkedSpan, comment: string, slotId?: number): void {
    this.markers.push({ start, duration, comment, slotId });
  }

  /** Tells the person, and whoever opens the file, what is missing there. */
  note(text: string, span: MarkedSpan, slotId?: number): void {
    this.notes.push(text);
    this.mark(span, text, slotId);
  }

  /** All markers as a segment; nothing when there are none. */
  markerSequence(): AafObject | undefined {
    if (this.markers.length === 0) return undefined;
    const sequence = new AafObject('Sequence').weak('DataDefinition', this.builder.use('DescriptiveMetadata'));
    const placed = this.markers.map((marker) => ({ ...marker, start: Math.max(0, Math.round(marker.start)) }));
    return sequence.vector('Components', placed.sort((a, b) => a.start - b.start).map(({ start, duration, comment, slotId }) => {
      const object = this.component('DescriptiveMarker', 'DescriptiveMetadata', Math.max(0, Math.round(duration)))
        .set('Position', start)
        .set('Comment', comment.slice(0, LONGEST_COMMENT));
      return slotId === undefined ? object : object.set('DescribedSlots', [slotId]);
    }));
  }
}
