import type { AudioStreamInfo, MediaInfo, VideoStreamInfo } from '../../../../../src/core/model/media';
import type { ProjectItem } from '../../../../../src/core/model/project';
import { gcd, nominalFps } from '../../../../../src/core/time/rational';
import { isStill } from '../../../../model/media/media';
import { toldFrames } from '../../shared/fileLength';
import { pathToFileUrl } from '../../shared/fileUrl';
import { asRecorded } from '../../shared/recorded';
import { tapeClock, tapeDrops } from '../../shared/tapeClock';
import { AafObject } from '../objects/aafObject';
import type { AafExport, TrackData } from './aafExport';
import { aafRational } from './aafExport';

const SAMPLE_BITS = 16;
const SAMPLE_BYTES = SAMPLE_BITS / 8;
const DEFAULT_SAMPLE_RATE = 48_000;

/** How clips refer to an item: its master mob, and the slots of its picture and of each channel of its sound. */
export interface MasterMob {
  mob: AafObject;
  picture?: number;
  sound: number[];
}

/** An item that is a file. */
export type FileItem = ProjectItem & { media: MediaInfo };

const channelCount = (audio: readonly AudioStreamInfo[]): number =>
  audio.reduce((sum, { channels }) => sum + Math.max(1, channels), 0);

/** Makes the mobs of items, once each, when a clip first refers to them. The media stays in its own file. */
export class MasterMobs {
  private readonly known = new Map<string, MasterMob>();

  constructor(private readonly file: AafExport) {}

  buildMasterMob(item: FileItem): MasterMob {
    const known = this.known.get(item.id);
    if (known) return known;
    const { file } = this;
    const { media } = item;
    const length = toldFrames(item, file.timebase);
    const master: MasterMob = { mob: file.mob('MasterMob', item.name), sound: [] };
    const tape = isStill(item) ? undefined : this.buildTape(item, length);
    const addSlot = (data: TrackData, name: string, trackNumber: number, sourceName: string, descriptor: AafObject): number => {
      const source = file.mob('SourceMob', sourceName).strong('EssenceDescription', this.inFile(descriptor, media));
      file.addSlot(source, 1, name, file.sourceClip(data, length, 0, tape && { mob: tape, slotId: this.append(tape, name, file.sourceClip(data, length)) }));
      file.mobs.push(source);
      return this.append(master.mob, name, file.sourceClip(data, length, 0, { mob: source, slotId: 1 }), trackNumber);
    };

    if (media.video) master.picture = addSlot('Picture', 'V1', 1, media.fileName, this.pictureDescriptor(media.video, length));
    const channels = channelCount(media.audio);
    for (let n = 1; n <= channels; n++) {
      const name = channels > 1 ? `${media.fileName} (channel ${n})` : media.fileName;
      master.sound.push(addSlot('Sound', `A${n}`, n, name, this.soundDescriptor(media, length)));
    }
    file.mobs.push(master.mob);
    this.known.set(item.id, master);
    return master;
  }

  /** What a file was recorded on: its timecode, by which other programs look for a shot. */
  private buildTape(item: FileItem, length: number): AafObject {
    const { file } = this;
    const drops = tapeDrops(item, file.timebase, false);
    const timecode = file.component('Timecode', 'Timecode', length)
      .set('Start', tapeClock(asRecorded(item), 0, file.timebase, drops)).set('FPS', nominalFps(file.timebase)).set('Drop', drops);
    const tape = file.mob('SourceMob', item.tapeName || item.media.fileName).strong('EssenceDescription', new AafObject('ImportDescriptor'));
    this.append(tape, 'TC1', timecode, 1);
    file.mobs.push(tape);
    return tape;
  }

  /** Adds a slot behind a mob's others, and answers its id. */
  private append(mob: AafObject, name: string, segment: AafObject, trackNumber?: number): number {
    const slotId = mob.objs('Slots').length + 1;
    this.file.addSlot(mob, slotId, name, segment, trackNumber);
    return slotId;
  }

  /** Says where the media lies. */
  private inFile(descriptor: AafObject, { path }: MediaInfo): AafObject {
    return descriptor
      .weak('ContainerFormat', this.file.builder.use('External'))
      .vector('Locator', [new AafObject('NetworkLocator').set('URLString', pathToFileUrl(path))]);
  }

  private pictureDescriptor({ width, height }: VideoStreamInfo, length: number): AafObject {
    const shape = [width || 16, height || 9] as const;
    const divisor = gcd(...shape);
    return new AafObject('CDCIDescriptor')
      .set('SampleRate', aafRational(this.file.timebase))
      .set('Length', length)
      .set('StoredWidth', width || 1920)
      .set('StoredHeight', height || 1080)
      .set('FrameLayout', 'FullFrame')
      .set('VideoLineMap', [0, 0])
      .set('ImageAspectRatio', { Numerator: shape[0] / divisor, Denominator: shape[1] / divisor })
      .set('ComponentWidth', 8)
      .set('HorizontalSubsampling', 2);
  }

  /** Of one channel. Its length counts samples. */
  private soundDescriptor({ audio, durationSeconds }: MediaInfo, length: number): AafObject {
    const sampleRate = audio[0]?.sampleRate || DEFAULT_SAMPLE_RATE;
    const { num, den } = this.file.timebase;
    const seconds = durationSeconds || length * den / num;
    return new AafObject('PCMDescriptor')
      .set('SampleRate', { Numerator: sampleRate, Denominator: 1 })
      .set('Length', Math.round(seconds * sampleRate))
      .set('AudioSamplingRate', { Numerator: sampleRate, Denominator: 1 })
      .set('Channels', 1)
      .set('QuantizationBits', SAMPLE_BITS)
      .set('BlockAlign', SAMPLE_BYTES)
      .set('AverageBPS', SAMPLE_BYTES * sampleRate);
  }
}
