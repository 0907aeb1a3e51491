import { produce } from 'immer';
import { effectById } from '../../src/core/catalogue/effectRegistry';
import { createClip } from '../../src/core/model/clip';
import type { EffectInstance } from '../../src/core/model/effects';
import { createEffectInstance } from '../../src/core/model/effects';
import { createProject } from '../../src/core/model/project';
import type { Sequence } from '../../src/core/model/sequence';
import { createSequence, defaultSequenceSettings } from '../../src/core/model/sequence';
import { exportSound } from '../audio/exportSound';
import type { Film } from '../audio/soundMixer';
import { SoundMixer } from '../audio/soundMixer';
import type { ReadSound } from '../audio/types';

export interface SoundFigure {
  name: string;
  /** Seconds of film mixed in a second. */
  speed: number;
  /** What it should reach. */
  target: number;
}

const SECONDS = 60;
const VOICE_CLEAN_UP = ['highpass', 'dehummer', 'denoise', 'vocal-enhancer', 'single-band-compressor'];

export function effect(id: string, values: Record<string, number> = {}): EffectInstance {
  const definition = effectById(id);
  if (!definition) throw new Error(`no effect ${id}`);
  const instance = createEffectInstance(definition);
  Object.assign(instance.params, values);
  return instance;
}

/** Tracks that sound all the time, each from a file of its own. */
export function film(tracks: number, inserts: EffectInstance[], effects: EffectInstance[] = []): Film {
  const project = createProject();
  const sequence = createSequence('Film', defaultSequenceSettings(), 1, tracks);
  for (const track of sequence.audioTracks) {
    const path = track.id;
    const media = { path, fileName: path, container: 'wav', sizeBytes: 0, durationSeconds: SECONDS, audio: [] };
    project.items[path] = { id: path, kind: 'media', name: path, parentId: null, createdAt: 0, media };
    track.clips = [createClip({ kind: 'audio', itemId: path, duration: SECONDS * 25, effects })];
    track.inserts = inserts;
  }
  return { project, sequence };
}

/** How fast sound is mixed after an edit. What the clips sound like is known, unless that changed. */
export async function soundFigures(): Promise<SoundFigure[]> {
  const noise = Float32Array.from({ length: (SECONDS + 1) * 48_000 }, () => Math.random() - 0.5);
  const read: ReadSound = async ({ channels, startSample, length }) =>
    channels.map(() => noise.slice(startSample, startSample + length));
  const bands = Object.fromEntries([1, 2, 3, 4, 5].map((band) => [`band${band}Gain`, 3]));
  const films: [name: string, film: Film, edit: (sequence: Sequence) => void, target: number][] = [
    [
      'mix 20 tracks with an equaliser and a compressor each',
      film(20, [effect('parametric-eq', bands), effect('single-band-compressor')]),
      ({ master }) => { master.volumeDb = -1; },
      30,
    ],
    [
      'clean up a voice',
      film(1, [], VOICE_CLEAN_UP.map((id) => effect(id))),
      ({ audioTracks }) => { audioTracks[0]!.clips[0]!.effects[0]!.params.cutoff = 90; },
      10,
    ],
  ];
  const figures: SoundFigure[] = [];
  for (const [name, heard, edit, target] of films) {
    const mixer = new SoundMixer(read);
    mixer.clipBytes = 2 ** 28;
    const mix = async (film: Film) => { for await (const _ of exportSound(mixer, film, 0, SECONDS * 25)) continue; };
    await mix(heard);
    const edited = { ...heard, sequence: produce(heard.sequence, edit) };
    const start = performance.now();
    await mix(edited);
    figures.push({ name, speed: SECONDS * 1000 / (performance.now() - start), target });
    mixer.dispose();
  }
  return figures;
}
