import type { Clip } from '../../../../src/core/model/clip';
import { createClip } from '../../../../src/core/model/clip';
import type { Project, ProjectItem } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import { createSequence } from '../../../../src/core/model/sequence';
import { exportSound } from '../../../audio/exportSound';
import { sampleAt, samplesPerFrame } from '../../../audio/mix/frameSamples';
import { fileSpeed } from '../../../model/time/itemTime';
import type { SoundMixer } from '../../../audio/soundMixer';
import { sourceStart } from '../../../model/time/curve';
import { hasSpeedRamp, TIME_REMAPPING } from '../../../model/time/speedRamp';
import { clipEnd } from '../../../model/timeline/lookup';
import type { SoundItem } from '../shared/channels';
import { channelsOf, soundItemOf } from '../shared/channels';

const SAME_SPEED = 1e-6;
/** Seconds of sound that are written at once: about 1 MB a channel. */
const PIECE_SECONDS = 10;

/** Sound that travels inside the file: that of a whole media file, or of one clip that doesn't play it as it is. */
export interface SoundSource {
  name: string;
  channels: number;
  /** Samples of each channel. */
  length: number;
  /** Samples of the media file before the first. */
  skipped: number;
  /** Plays the sound, from its own start on. */
  clip: Clip;
}

/** Whether a clip runs at another speed than its file, or backwards. Where the file is read at another rate, one that makes up for it counts too. */
export const isAltered = (clip: Clip, item: ProjectItem): boolean =>
  clip.speed.reverse || hasSpeedRamp(clip) || [clip.speed.rate, fileSpeed(item)].some((speed) => Math.abs(speed - 1) > SAME_SPEED);

/** Clips that play a file as it is share its sound, also those of its subclips and single channels. */
export const sourceKey = (clip: Clip, item: SoundItem): string => (isAltered(clip, item) ? clip.id : item.media.path);

/**
 * The sounds that clips need, by {@link sourceKey}, in the order in which they first need them. Files travel whole; with a
 * margin in frames only what is used of them and so much more on both sides.
 */
export function soundSources(project: Project, sequence: Sequence, clips: readonly Clip[], margin?: number): Map<string, SoundSource> {
  const uses = new Map<string, { item: SoundItem; clips: Clip[] }>();
  for (const clip of clips) {
    const item = soundItemOf(project, clip);
    if (!item) continue;
    const key = sourceKey(clip, item);
    const known = uses.get(key);
    if (known) known.clips.push(clip);
    else uses.set(key, { item, clips: [clip] });
  }
  return new Map([...uses].map(([key, { item, clips: users }]) =>
    [key, isAltered(users[0]!, item) ? alteredSound(sequence, item, users[0]!) : fileSound(sequence, item, users, margin)]));
}

function fileSound({ settings }: Sequence, item: SoundItem, clips: readonly Clip[], margin = Infinity): SoundSource {
  const { audioSampleRate, timebase } = settings;
  const at = (frame: number) => sampleAt(frame, audioSampleRate, timebase);
  const first = Math.max(0, Math.min(...clips.map(sourceStart).map(Math.floor)) - margin);
  const last = Math.max(...clips.map((clip) => Math.ceil(sourceStart(clip)) + clip.duration));
  // Rounding may let a clip end behind its file.
  const fileEnd = Math.max(1, Math.round(item.media.durationSeconds * audioSampleRate), at(last));
  const skipped = at(first);
  const length = Math.min(fileEnd, at(last + margin)) - skipped;
  return {
    name: clips.every(({ itemId }) => itemId === item.id) ? item.name : item.media.fileName,
    channels: channelsOf(item),
    length,
    skipped,
    clip: createClip({
      itemId: item.id, kind: 'audio', inPoint: first, duration: Math.ceil(length / samplesPerFrame(audioSampleRate, timebase)),
    }),
  };
}

function alteredSound({ settings: { audioSampleRate, timebase } }: Sequence, item: SoundItem, clip: Clip): SoundSource {
  return {
    name: `${item.name} (${Math.round(clip.speed.rate * 100)}%)`,
    channels: channelsOf(item),
    length: sampleAt(clipEnd(clip), audioSampleRate, timebase) - sampleAt(clip.start, audioSampleRate, timebase),
    skipped: 0,
    // Gain and effects are none of the source's, but a speed ramp is kept among them.
    clip: { ...clip, gainDb: 0, effects: clip.effects.filter(({ effectId }) => effectId === TIME_REMAPPING) },
  };
}

/** Samples of one channel from some place on. */
export interface SoundPiece {
  channel: number;
  start: number;
  samples: Float32Array;
}

/** A source's sound, piece by piece, as it is heard in the film. Fails when the file can't be read, naming it. */
export async function* soundOf(
  mixer: SoundMixer,
  project: Project,
  { settings }: Sequence,
  { clip, channels, length }: SoundSource,
  signal?: AbortSignal,
): AsyncGenerator<SoundPiece> {
  // Mixes have two channels.
  for (let first = 0; first < channels; first += 2) {
    const pair = [first, first + 1].filter((channel) => channel < channels);
    const sequence = createSequence('', settings, 1, 1);
    sequence.audioTracks[0]!.clips = [{ ...clip, channelMap: pair }];
    let start = 0;
    const options = { signal, pieceSeconds: PIECE_SECONDS, hardEdges: true };
    for await (const piece of exportSound(mixer, { project, sequence }, clip.start, clipEnd(clip), options)) {
      for (const [i, channel] of pair.entries()) yield { channel, start, samples: piece.channels[i]!.subarray(0, length - start) };
      start += piece.channels[0]!.length;
    }
  }
}
