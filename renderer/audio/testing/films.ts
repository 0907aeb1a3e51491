import type { Clip } from '../../../src/core/model/clip';
import { createClip } from '../../../src/core/model/clip';
import { createEffectInstance } from '../../../src/core/model/effects';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { StoredParam } from '../../../src/core/model/animation';
import { staticParam } from '../../../src/core/model/animation';
import type { ProjectItem } from '../../../src/core/model/project';
import { createProject } from '../../../src/core/model/project';
import type { SequenceSettings } from '../../../src/core/model/sequence';
import { createSequence, defaultSequenceSettings } from '../../../src/core/model/sequence';
import { effectById } from '../../../src/core/catalogue/effectRegistry';
import { rational } from '../../../src/core/time/rational';
import { serveMixes } from '../mix/mixRenderer';
import type { Port } from '../mix/portCalls';
import type { Film } from '../soundMixer';
import { SoundMixer } from '../soundMixer';
import type { ReadSound } from '../types';

/** A film of sound clips: one list of clips for each track, their items named after the files that they play. */
export function filmOf(tracks: Partial<Clip>[][], settings: Partial<SequenceSettings> = {}): Film {
  const project = createProject('Film');
  const format = defaultSequenceSettings({ timebase: rational(30), ...settings });
  const sequence = createSequence('Film', format, 1, tracks.length);
  tracks.forEach((clips, i) => {
    sequence.audioTracks[i]!.clips = clips.map((fields) => createClip({ kind: 'audio', itemId: 'tone', ...fields }));
    for (const { itemId } of sequence.audioTracks[i]!.clips) if (itemId) project.items[itemId] ??= soundItem(itemId);
  });
  project.sequences[sequence.id] = sequence;
  return { project, sequence };
}

function soundItem(path: string): ProjectItem {
  const audio = [{ index: 0, codec: 'pcm', channels: 2, sampleRate: 48_000, layout: 'stereo', durationSeconds: 3600 }];
  const media = { path, fileName: path, container: 'wav', sizeBytes: 1, durationSeconds: 3600, audio };
  return { id: path, kind: 'media', name: path, parentId: null, createdAt: 0, media };
}

/** An effect of the catalogue with some of its values set. */
export function effect(
  id: string,
  values: Record<string, StoredParam> = {},
  fields: Partial<EffectInstance> = {},
): EffectInstance {
  const instance = createEffectInstance(effectById(id)!, fields);
  for (const [name, value] of Object.entries(values)) {
    instance.params[name] = typeof value === 'object' && !Array.isArray(value) ? value : staticParam(value);
  }
  return instance;
}

/** What plays a file: its samples by channel and place, at any rate. */
export type Recording = (sample: number, channel: number, sampleRate: number) => number;

/** Reads files that are worked out. One that is not among them can't be read. */
export function recordings(files: Record<string, Recording>): ReadSound {
  return async ({ path, channels, sampleRate, startSample, length }) => {
    const recording = files[path];
    if (!recording) throw new Error('no such file');
    return channels.map((channel) =>
      Float32Array.from({ length }, (_, i) => recording(startSample + i, channel, sampleRate)));
  };
}

/** Workers of a mixer that run here. */
export const portsHere = (workers: number): Port[] => Array.from({ length: workers }, () => {
  const { port1, port2 } = new MessageChannel();
  serveMixes(port2 as Port);
  return Object.assign(port1, { terminate: () => port1.close() }) as Port;
});

export const mixerHere = (read: ReadSound, workers = 2): SoundMixer => new SoundMixer(read, () => portsHere(workers));
