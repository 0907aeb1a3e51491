import { wavHeader } from '../../../audio/wav';
import type { BentoPart } from './bentoWriter';
import { OmfObjectWriter } from './omfObjects';

/** The letters MOVR as a number. */
const MAKER = 0x4d4f5652;
/** Referred to where the chain of mobs ends. */
const NO_MOB = [0, 0, 0];
/** 'II': numbers are little-endian. */
const BYTE_ORDER = 0x4949;
const SOUND = 'omfi:data:Sound';
const RATIONAL = 'omfi:data:Rational';

const EFFECTS = {
  gain: ['omfi:effect:MonoAudioGain', 'Mono Audio Gain', 'Adjusts the volume of an audio Segment.'],
  dissolve: [
    'omfi:effect:SimpleMonoAudioDissolve', 'Simple Mono Audio Dissolve',
    'Combines two mono audio streams by using a simple linear equation.',
  ],
} as const;

export type OmfEffect = keyof typeof EFFECTS;

/** A fade at one end of a clip. */
export interface OmfFade {
  /** Samples; 0: none. */
  length: number;
  /** 1 is linear, 2 of equal power. */
  type?: number;
}

/** The mob of one channel of sound, to which clips refer. */
export type OmfMobId = readonly number[];

/** The objects of an OMF file. Lengths and positions count samples. Every method answers the id of the object that it made. */
export class OmfFile {
  private readonly objects = new OmfObjectWriter();
  private readonly definitions: number[] = [];
  private readonly effects = new Map<OmfEffect, number>();
  private readonly mobs: number[] = [];
  private readonly media: number[] = [];
  private readonly wavHeaders: BentoPart[] = [];
  private readonly soundKind: number;
  private readonly rationalKind: number;
  private readonly now = new Date();
  private lastMob = 0;

  constructor(private readonly sampleRate: number) {
    this.soundKind = this.dataKind(SOUND);
    this.rationalKind = this.dataKind(RATIONAL);
  }

  /** Bytes of all values so far. */
  get size(): number {
    return this.objects.size;
  }

  private dataKind(name: string): number {
    const id = this.objects.object('DDEF');
    this.objects.set(id, 'DDEF:DataKindID', 'omfi:UniqueName', name);
    this.definitions.push(id);
    return id;
  }

  private effectDefinition(effect: OmfEffect): number {
    const known = this.effects.get(effect);
    if (known !== undefined) return known;
    const { objects } = this;
    const [effectId, name, description] = EFFECTS[effect];
    const id = objects.object('EDEF');
    objects.set(id, 'EDEF:EffectID', 'omfi:UniqueName', effectId);
    objects.set(id, 'EDEF:EffectName', 'omfi:String', name);
    objects.set(id, 'EDEF:EffectDescription', 'omfi:String', description);
    objects.set(id, 'EDEF:Bypass', 'omfi:ArgIDType', -1);
    objects.set(id, 'EDEF:IsTimeWarp', 'omfi:Boolean', false);
    this.definitions.push(id);
    this.effects.set(effect, id);
    return id;
  }

  private newMobId(): OmfMobId {
    this.lastMob += 1;
    return [MAKER, Math.floor(this.now.getTime() / 1000), this.lastMob];
  }

  private describeMob(id: number, mobId: OmfMobId, name: string): void {
    const { objects, now } = this;
    objects.set(id, 'MOBJ:MobID', 'omfi:UID', mobId);
    objects.set(id, 'MOBJ:Name', 'omfi:String', name);
    objects.set(id, 'MOBJ:CreationTime', 'omfi:TimeStamp', now);
    objects.set(id, 'MOBJ:LastModified', 'omfi:TimeStamp', now);
  }

  private component(classId: string, length: number, kind = this.soundKind): number {
    const id = this.objects.object(classId);
    this.objects.set(id, 'CPNT:DataKind', 'omfi:ObjRef', kind);
    this.objects.set(id, 'CPNT:Length', 'omfi:Length32', length);
    return id;
  }

  filler(length: number): number {
    return this.component('FILL', length);
  }

  buildOmfSourceClip(length: number, source: OmfMobId, track: number, start: number, fadeIn?: OmfFade, fadeOut?: OmfFade): number {
    const { objects } = this;
    const id = this.component('SCLP', length);
    objects.set(id, 'SCLP:SourceID', 'omfi:UID', source);
    objects.set(id, 'SCLP:SourceTrackID', 'omfi:UInt32', track);
    objects.set(id, 'SCLP:StartTime', 'omfi:Position32', start);
    for (const [side, fade] of [['In', fadeIn], ['Out', fadeOut]] as const) {
      if (!fade?.length) continue;
      objects.set(id, `SCLP:Fade${side}Length`, 'omfi:Length32', fade.length);
      objects.set(id, `SCLP:Fade${side}Type`, 'omfi:FadeType', fade.type ?? 1);
    }
    return id;
  }

  private effect(effect: OmfEffect, length: number, slots: readonly number[]): number {
    const kind = this.effectDefinition(effect);
    const id = this.component('EFFE', length);
    this.objects.set(id, 'EFFE:EffectKind', 'omfi:ObjRef', kind);
    this.objects.set(id, 'EFFE:EffectSlots', 'omfi:ObjRefArray', slots);
    return id;
  }

  /** `cut` is where the clips would meet without it. */
  transition(length: number, cut: number): number {
    const dissolve = this.effect('dissolve', length, []);
    const id = this.component('TRAN', length);
    this.objects.set(id, 'TRAN:CutPoint', 'omfi:Position32', cut);
    this.objects.set(id, 'TRAN:Effect', 'omfi:ObjRef', dissolve);
    return id;
  }

  /** A clip with a linear gain, which refers to it as the first thing in the same nest. */
  gained(clip: number, length: number, gain: number): number {
    const { objects } = this;
    const value = this.component('CVAL', length, this.rationalKind);
    const fraction = new DataView(new ArrayBuffer(8));
    fraction.setInt32(0, Math.round(gain * 65_536), true);
    fraction.setInt32(4, 65_536, true);
    objects.set(value, 'CVAL:Value', 'omfi:DataValue', new Uint8Array(fraction.buffer));
    const reference = this.component('SREF', length);
    objects.set(reference, 'SREF:RelativeScope', 'omfi:UInt32', 0);
    objects.set(reference, 'SREF:RelativeSlot', 'omfi:UInt32', 1);
    const slots = ([[-1, reference], [1, value]] as const).map(([argument, content]) => {
      const slot = objects.object('ESLT');
      objects.set(slot, 'ESLT:ArgID', 'omfi:ArgIDType', argument);
      objects.set(slot, 'ESLT:ArgValue', 'omfi:ObjRef', content);
      return slot;
    });
    const effect = this.effect('gain', length, slots);
    const nest = this.component('NEST', length);
    objects.set(nest, 'NEST:Slots', 'omfi:ObjRefArray', [clip, effect]);
    return nest;
  }

  /** Components one after the other, as a track. */
  track(components: readonly number[], length: number, trackId: number, name: string): number {
    const sequence = this.component('SEQU', length);
    this.objects.set(sequence, 'SEQU:Components', 'omfi:ObjRefArray', components);
    return this.slot(sequence, trackId, name);
  }

  private slot(segment: number, trackId: number, name = ''): number {
    const { objects } = this;
    const track = objects.object('TRKD');
    objects.set(track, 'TRKD:Origin', 'omfi:Position32', 0);
    objects.set(track, 'TRKD:TrackID', 'omfi:UInt32', trackId);
    if (name) objects.set(track, 'TRKD:TrackName', 'omfi:String', name);
    objects.set(track, 'TRKD:PhysicalTrack', 'omfi:UInt32', trackId);
    const id = objects.object('MSLT');
    objects.set(id, 'MSLT:EditRate', 'omfi:Rational', { num: this.sampleRate, den: 1 });
    objects.set(id, 'MSLT:Segment', 'omfi:ObjRef', segment);
    objects.set(id, 'MSLT:TrackDesc', 'omfi:ObjRef', track);
    return id;
  }

  /** One channel of sound, as a WAV file inside this one. Answers the mob for clips, and where its 16-bit samples are to be written. */
  channel(name: string, length: number): { mobId: OmfMobId; offset: number } {
    const { objects } = this;
    const header = wavHeader(length, this.sampleRate, 1);
    const source = objects.object('SMOB');
    const sourceId = this.newMobId();
    const description = objects.object('WAVD');
    objects.set(description, 'MDFL:IsOMFI', 'omfi:Boolean', true);
    objects.set(description, 'MDFL:SampleRate', 'omfi:Rational', { num: this.sampleRate, den: 1 });
    objects.set(description, 'MDFL:Length', 'omfi:Length32', length);
    objects.set(description, 'WAVD:Summary', 'omfi:DataValue', header);
    this.describeMob(source, sourceId, name);
    objects.set(source, 'SMOB:MediaDescription', 'omfi:ObjRef', description);
    objects.set(source, 'MOBJ:Slots', 'omfi:ObjRefArray', [this.slot(this.buildOmfSourceClip(length, NO_MOB, 0, 0), 1)]);

    const data = objects.object('WAVE');
    objects.set(data, 'MDAT:MobID', 'omfi:UID', sourceId);
    const offset = objects.reserve(data, 'WAVE:AudioData', header.length + 2 * length);
    this.wavHeaders.push({ offset, bytes: header });

    const master = objects.object('MMOB');
    const mobId = this.newMobId();
    this.describeMob(master, mobId, name);
    objects.set(master, 'MOBJ:Slots', 'omfi:ObjRefArray', [this.slot(this.buildOmfSourceClip(length, sourceId, 1, 0), 1)]);
    this.mobs.push(source, master);
    this.media.push(data);
    return { mobId, offset: offset + header.length };
  }

  /** Adds what the file is about, and who wrote it. Answers all of its bytes but the samples, in their order. */
  finish(name: string, tracks: readonly number[], company: string): BentoPart[] {
    const { objects, now } = this;
    const composition = objects.object('CMOB');
    this.describeMob(composition, this.newMobId(), name);
    objects.set(composition, 'MOBJ:Slots', 'omfi:ObjRefArray', tracks);

    const identification = objects.object('IDNT');
    objects.set(identification, 'IDNT:CompanyName', 'omfi:String', company);
    objects.set(identification, 'IDNT:ProductName', 'omfi:String', 'Movri Video Editor');
    objects.set(identification, 'IDNT:ProductVersion', 'omfi:ProductVersion', [1, 0, 0, 0, 1]);
    objects.set(identification, 'IDNT:ProductID', 'omfi:Int32', MAKER);
    objects.set(identification, 'IDNT:Date', 'omfi:TimeStamp', now);
    objects.set(identification, 'IDNT:Platform', 'omfi:String', 'Windows');

    const head = objects.object('HEAD');
    objects.set(head, 'HEAD:ByteOrder', 'omfi:Int16', BYTE_ORDER);
    objects.set(head, 'HEAD:LastModified', 'omfi:TimeStamp', now);
    objects.set(head, 'HEAD:Version', 'omfi:VersionType', { major: 2, minor: 1 });
    objects.set(head, 'HEAD:IdentificationList', 'omfi:ObjRefArray', [identification]);
    objects.set(head, 'HEAD:Mobs', 'omfi:ObjRefArray', [...this.mobs, composition]);
    objects.set(head, 'HEAD:MediaData', 'omfi:ObjRefArray', this.media);
    objects.set(head, 'HEAD:DefinitionObjects', 'omfi:ObjRefArray', this.definitions);
    objects.set(head, 'HEAD:PrimaryMobs', 'omfi:ObjRefArray', [composition]);
    return [...this.wavHeaders, ...objects.finish()].sort((a, b) => a.offset - b.offset);
  }
}
