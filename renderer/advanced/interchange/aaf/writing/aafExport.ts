import { t } from '../../../../../packages/app-core/i18n/translator';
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
  /** "#rrggbb" */
  color?: string;
}

interface Marker extends Required<MarkedSpan> {
  comment: string;
  /** The slot that it speaks of. */
  slotId: number;
}

/** Under this name a file keeps the exact frame rate where its edit rate is another. */
export const FRAME_RATE_COMMENT = 'Movri frame rate';

const NO_MOB = new Uint8Array(32);
/** Of fractions: a millionth. */
const PRECISION = 1_000_000;
const LARGEST = 2 ** 31 - 1;
/** Of the sequence's timecode. Markers of it are those of the whole sequence. */
export const TIMECODE_SLOT = 1;
/** Of markers that tell what is missing. */
const NOTE_COLOR = '#ff0000';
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

  /** A speed or a gain: a fraction of two numbers that needn't be whole. */
  parameter(key: 'SpeedRatio' | 'Amplitude', numerator: number, denominator = 1): AafObject {
    const [Numerator, Denominator] = [numerator, denominator].map((value) => Math.min(LARGEST, Math.round(value * PRECISION))) as [number, number];
    return new AafObject('ConstantValue')
      .set('Definition', aafDefinitions[key].auid)
      .set('Value', { type: rationalType, value: { Numerator, Denominator: Math.max(1, Denominator) } });
  }

  mark({ start, duration, color = NOTE_COLOR }: MarkedSpan, comment: string, slotId = TIMECODE_SLOT): void {
    this.markers.push({ start: Math.max(0, Math.round(start)), duration: Math.max(0, Math.round(duration)), color, comment, slotId });
  }

  /** Tells the person, and whoever opens the file, what is missing there. */
  note(text: string, span: MarkedSpan, slotId?: number): void {
    this.notes.push(text);
    this.mark(span, text, slotId);
  }

  /** Adds the markers to a composition. Others look for those of each track in a slot of their own, which has the track's number. */
  addMarkers(composition: AafObject): void {
    for (const described of composition.objs('Slots').slice()) {
      const slotId = described.get('SlotID') as number;
      const markers = this.markers.filter((marker) => marker.slotId === slotId).sort((a, b) => a.start - b.start);
      if (markers.length === 0) continue;
      const sequence = new AafObject('Sequence').weak('DataDefinition', this.builder.use('DescriptiveMetadata'))
        .vector('Components', markers.map((marker) => this.marker(marker)));
      composition.addTo('Slots', new AafObject('EventMobSlot')
        .set('SlotID', composition.objs('Slots').length + 1)
        .set('SlotName', t('Markers'))
        .set('PhysicalTrackNumber', described.get('PhysicalTrackNumber') as number)
        .set('EditRate', aafRational(this.timebase))
        .strong('Segment', sequence));
    }
  }

  private marker({ start, duration, comment, color, slotId }: Marker): AafObject {
    const [red, green, blue] = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16) * 0x101) as [number, number, number];
    return this.component('DescriptiveMarker', 'DescriptiveMetadata', duration)
      .set('Position', start)
      .set('Comment', comment.slice(0, LONGEST_COMMENT))
      .set('CommentMarkerColor', { red, green, blue })
      .set('DescribedSlots', [slotId]);
  }
}
