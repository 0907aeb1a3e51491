import type { StoredParam } from '../../../src/core/model/animation';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import { evalBoolParam, evalNumberParam, evalParam } from '../../../src/core/model/keyframes';
import { defaultParamValues } from '../../../src/core/model/params';
import type { Project, ProjectItem } from '../../../src/core/model/project';
import type { Sequence, Track } from '../../../src/core/model/sequence';
import type { Transition } from '../../../src/core/model/transitions';
import { audioEffectById } from '../../../src/core/catalogue/effectRegistry';
import { getTransition } from '../../../src/core/catalogue/transitionRegistry';
import { fileOf, itemOf } from '../../model/time/shownClip';
import { clipEnd } from '../../model/timeline/lookup';
import { transitionGains, transitionProgress } from '../../model/timeline/transitionProgress';
import { isMoving } from '../effects/params';
import type { EffectChainEntry, MixGraph, MixSource, MixStrip, SourceChannels } from '../types';
import { sampleEnvelope } from './automation';
import { sourcePath, sourceSpeed } from './sourcePath';
import { sampleAt, samplesPerFrame } from './frameSamples';
import { nestedSequenceOf } from './soundRevision';

/** Frames, and how they are counted in samples. */
interface MixRange {
  start: number;
  end: number;
  sampleRate: number;
  sampleAt(frame: number): number;
}

/** Describes what sounds from a frame on. The sample rate is the sequence's, unless it is heard in a mix of another. */
export function buildMixGraph(
  project: Project,
  sequence: Sequence,
  startFrame: number,
  frameCount: number,
  sampleRate = sequence.settings.audioSampleRate,
): MixGraph {
  const { timebase } = sequence.settings;
  const range: MixRange = {
    start: startFrame,
    end: startFrame + frameCount,
    sampleRate,
    sampleAt: (frame) => sampleAt(frame, sampleRate, timebase),
  };
  const startSample = range.sampleAt(startFrame);
  return {
    sampleRate,
    samplesPerFrame: samplesPerFrame(sampleRate, timebase),
    startFrame,
    startSample,
    lengthSamples: range.sampleAt(range.end) - startSample,
    sources: sequence.audioTracks.flatMap((track) => track.clips
      .filter((clip) => clip.enabled && clipEnd(clip) > range.start && clip.start < range.end)
      .map((clip) => mixSource(project, sequence, track, clip, range))),
    strips: mixStrips(sequence, range),
    submixes: sequence.submixes.map(({ id, volumeDb, pan, muted, outputId, inserts }) =>
      ({ id, volumeDb, pan, muted, outputId, inserts: effectChain(inserts) })),
    master: { volumeDb: sequence.master.volumeDb ?? 0, inserts: effectChain(sequence.master.inserts) },
  };
}

/** The enabled effects that the audio catalogue knows, with the defaults of what an instance doesn't store. */
export function effectChain(instances: readonly (EffectInstance | null | undefined)[]): EffectChainEntry[] {
  return instances.flatMap((instance) => {
    const definition = instance?.enabled ? audioEffectById(instance.effectId) : undefined;
    if (!instance || !definition?.dsp) return [];
    const params = Object.entries(defaultParamValues(definition))
      .map(([id, value]) => [id, withoutIdleKeyframes(instance.params[id] ?? value)]);
    return [{ dsp: definition.dsp, params: Object.fromEntries(params) }];
  });
}

const withoutIdleKeyframes = (param: StoredParam): StoredParam => isMoving(param) ? param : evalParam(param);

function mixSource(project: Project, sequence: Sequence, track: Track, clip: Clip, range: MixRange): MixSource {
  const item = itemOf(project, clip.itemId);
  const start = Math.max(clip.start, range.start);
  const end = Math.min(clipEnd(clip), range.end);
  const [from, to, clipStart] = [start, end, clip.start].map(range.sampleAt) as [number, number, number];
  const offsetSamples = from - clipStart;
  const lengthSamples = range.sampleAt(clipEnd(clip)) - clipStart;
  const { timebase } = sequence.settings;
  const effects = clipEffects(clip);
  return {
    clipId: clip.id,
    itemId: clip.itemId,
    trackId: track.id,
    path: fileOf(item),
    nestedSequenceId: nestedSequenceOf(project, clip),
    offsetSamples: from - range.sampleAt(range.start),
    durationSamples: to - from,
    speed: sourceSpeed(clip, item, timebase),
    reverse: clip.speed.reverse,
    maintainPitch: clip.speed.maintainAudioPitch,
    gainDb: clip.gainDb ?? 0,
    channelMap: clip.channelMap,
    levelEnvelope: levelEnvelope(clip, start, end),
    transitionEnvelope: transitionEnvelope(track, clip, start, end),
    effects,
    channels: sourceChannels(clip, item, effects),
    clip: { offsetSamples, lengthSamples, ...sourcePath(clip, item, timebase, range.sampleRate) },
  };
}

/** The volume is left out: the level curve holds it. What every clip has follows what was added to it. */
function clipEffects({ effects }: Clip): EffectChainEntry[] {
  const shaping = effects.filter((effect) => effect.effectId !== 'volume');
  return effectChain([...shaping.filter((effect) => !effect.fixed), ...shaping.filter((effect) => effect.fixed)]);
}

function sourceChannels(
  clip: Clip,
  item: ProjectItem | undefined,
  effects: readonly EffectChainEntry[],
): SourceChannels {
  if (clip.channelMap?.length) return { wanted: [...new Set(clip.channelMap)] };
  const available = item?.media?.audio[0]?.channels ?? 2;
  if (available >= 4 && effects.some((effect) => effect.dsp.startsWith('ambisonic'))) {
    return { wanted: [0, 1, 2, 3], kind: 'field' };
  }
  if (available === 6 && (item?.interpret?.audioChannels ?? '5.1') === '5.1') {
    return { wanted: [0, 1, 2, 3, 4, 5], kind: 'surround' };
  }
  return { wanted: [0, 1] };
}

/** One value for each frame from `start` to `end`, that of `end` included: the level moves from each to the next. */
function perFrame(start: number, end: number, valueAt: (frame: number) => number): Float32Array {
  return Float32Array.from({ length: end - start + 1 }, (_, i) => valueAt(start + i));
}

/** dB of all volume effects together. */
function levelEnvelope(clip: Clip, start: number, end: number): Float32Array | undefined {
  const volumes = clip.effects.filter((effect) => effect.effectId === 'volume' && effect.enabled);
  if (volumes.length === 0) return undefined;
  return perFrame(start - clip.start, end - clip.start, (time) => volumes.reduce(
    (sum, { params }) => sum + (evalBoolParam(params.bypass, time) ? 0 : evalNumberParam(params.level, time)), 0));
}

/** Gain of the transitions that lie over a part of a clip. */
function transitionEnvelope(track: Track, clip: Clip, start: number, end: number): Float32Array | undefined {
  const covering = track.transitions.filter((transition) =>
    transition.start < end && transition.start + transition.duration > start);
  if (covering.length === 0) return undefined;
  const transitionAt = (frame: number) => covering.find((transition) =>
    transition.start <= frame && frame < transition.start + transition.duration);
  return perFrame(start, end, (frame) => {
    // Where the clip ends its last transition still decides: a fade has then arrived.
    const transition = transitionAt(frame === clipEnd(clip) ? frame - 1 : frame);
    return transition ? transitionGain(transition, clip, frame) : 1;
  });
}

function transitionGain(transition: Transition, clip: Clip, frame: number): number {
  const curve = getTransition(transition.effectId)?.gainCurve ?? 'constant-power';
  const [outgoing, incoming] = transitionGains(curve, transitionProgress(transition, frame));
  return clip.start === transition.cutAt ? incoming : outgoing;
}

function mixStrips(sequence: Sequence, { start, end }: MixRange): MixStrip[] {
  const anySolo = sequence.audioTracks.some((track) => track.solo);
  const centred = anySolo && sequence.master.soloInPlace === false;
  return sequence.audioTracks.map((track) => {
    const automationMode = track.automationMode ?? 'read';
    const silenced = anySolo && !track.solo;
    const muted = track.muted || silenced;
    const volumeDb = track.volumeDb ?? 0;
    const pan = centred && track.solo ? 0 : track.pan ?? 0;
    const envelope = (param: string, fallback: number) => automationMode === 'off'
      ? undefined
      : sampleEnvelope(track.keyframes?.[param], start, end - start + 1, 1, fallback);
    return {
      trackId: track.id,
      name: track.name,
      volumeDb,
      pan,
      muted,
      solo: track.solo,
      automationMode,
      inserts: effectChain(track.inserts ?? []),
      sends: (track.sends ?? []).flatMap((send) => send?.enabled
        ? [{ submixId: send.submixId, level: send.level, pan: send.pan, prefader: send.prefader }]
        : []),
      outputId: track.outputId ?? undefined,
      volumeEnvelope: envelope('volume', volumeDb),
      panEnvelope: centred && track.solo ? undefined : envelope('pan', pan),
      muteEnvelope: silenced ? undefined : envelope('mute', muted ? 1 : 0),
    };
  });
}
