import type { Input, InputAudioTrack } from 'mediabunny';
import { EncodedPacketSink } from 'mediabunny';
import { resample, RESAMPLE_REACH } from '../../audio/kernels/resample';
import type { SoundRequest } from '../../audio/types';
import { askForeign } from './foreignFacts';
import { beginningOf, isUnindexed, MediaFile, mayHoldMore } from './mediaFile';
import { readTrack, trackPeaks } from './soundTrack';

/** Samples of the file at an address. */
export type SamplesQuestion = Omit<SoundRequest, 'path'> & { url: string };

/** The loudest sample in each span of so many seconds, of the tracks that are heard. */
export interface PeaksQuestion {
  url: string;
  /** Those that a clip plays, counted through all tracks. Absent: as a clip does that says nothing else. */
  channels?: readonly number[];
  /** Each of the channels, which are all of the only track's, gets an answer of its own. */
  apart?: boolean;
  peakSeconds: number;
}

/** `version`: rises whenever files may have been written anew. */
export type SoundQuestion = (SamplesQuestion | PeaksQuestion) & { version?: number };

interface Place {
  track: InputAudioTrack;
  channel: number;
}

/** Channels are counted through all tracks. One that the file lacks is its first. */
async function placesOf(input: Input, channels: readonly number[]): Promise<Place[]> {
  const all: Place[] = [];
  for (const track of await input.getAudioTracks()) {
    const count = await track.getNumberOfChannels();
    for (let channel = 0; channel < count; channel++) all.push({ track, channel });
  }
  return channels.flatMap((channel) => all[channel] ?? all[0] ?? []);
}

/** Samples of some channels of one track, counted at the wanted rate. */
async function samplesOf(track: InputAudioTrack, channels: number[], question: SamplesQuestion): Promise<Float32Array[]> {
  const { sampleRate, startSample, length } = question;
  if (!await track.canDecode()) throw new Error(`${await track.getCodec() ?? 'unknown'} sound can't be decoded here`);
  const step = await track.getSampleRate() / sampleRate;
  if (step === 1) return readTrack(track, channels, startSample, startSample + length);
  // Reaching as far around for every question, the same moment sounds the same in each.
  const reach = Math.ceil(RESAMPLE_REACH * Math.max(1, step)) + 1;
  const from = Math.floor(startSample * step) - reach;
  const to = Math.ceil((startSample + length) * step) + reach;
  const read = await readTrack(track, channels, from, to);
  return read.map((samples) => {
    const result = new Float32Array(length);
    resample(samples, result, startSample * step - from, step);
    return result;
  });
}

async function readSamples(input: Input, question: SamplesQuestion): Promise<Float32Array[]> {
  const places = await placesOf(input, question.channels);
  const tracks = [...new Set(places.map(({ track }) => track))];
  const byTrack = new Map(await Promise.all(tracks.map(async (track) => {
    const channels = places.filter((place) => place.track === track).map(({ channel }) => channel);
    return [track, await samplesOf(track, channels, question)] as const;
  })));
  return places.flatMap(({ track }) => byTrack.get(track)?.shift() ?? []);
}

/** Two microphones may have a track each, of which both are heard. */
async function readPeaks(input: Input, { peakSeconds, channels, apart }: PeaksQuestion): Promise<Float32Array[]> {
  const places = await placesOf(input, channels ?? [0, 1]);
  const found: Float32Array[] = [];
  for (const track of new Set(places.map((place) => place.track))) {
    if (!await track.canDecode()) continue;
    const peaks = await trackPeaks(track, peakSeconds);
    found.push(...channels ? places.flatMap((place) => (place.track === track ? peaks[place.channel]! : [])) : peaks);
  }
  if (apart) return found;
  const [longest, ...others] = found.sort((a, b) => b.length - a.length);
  for (const peaks of others) peaks.forEach((peak, i) => { longest![i] = Math.max(longest![i]!, peak); });
  return longest ? [longest] : [];
}

const isPeaks = (question: SoundQuestion): question is PeaksQuestion => 'peakSeconds' in question;

/** What is asked about the sound of a file, by FFmpeg. */
async function foreignSound(question: SoundQuestion): Promise<Float32Array[]> {
  if (isPeaks(question)) return foreignPeaks(question);
  const { url, channels, sampleRate: rate, startSample: start, length } = question;
  const samples = new Float32Array(await (await askForeign(url, { sound: channels.join(), rate, start, length })).arrayBuffer());
  return channels.map((_, i) => samples.subarray(i * length, (i + 1) * length)).filter((own) => own.length > 0);
}

/** Spans a second in which FFmpeg's samples are told. */
const FOREIGN_SPANS = 200;

async function foreignPeaks({ url, peakSeconds, channels, apart }: PeaksQuestion): Promise<Float32Array[]> {
  const asked = { waveform: FOREIGN_SPANS, ...channels && { channels: channels.join() }, ...apart && { apart: '' } };
  const extremes = new Float32Array(await (await askForeign(url, asked)).arrayBuffer());
  const width = apart && channels ? channels.length : 1;
  const span = 2 * FOREIGN_SPANS * peakSeconds * width;
  const peaks = Array.from({ length: width }, () => new Float32Array(Math.ceil(extremes.length / span)));
  extremes.forEach((sample, i) => {
    const own = peaks[(i >> 1) % width]!;
    const place = Math.floor(i / span);
    own[place] = Math.max(own[place]!, Math.abs(sample));
  });
  return peaks;
}

interface Known {
  file: MediaFile;
  version: number;
  /** Whether the window decodes all of its sound, and quickly. */
  isOwn: Promise<boolean>;
}

const files = new Map<string, Known>();

/** Hz. */
const HALF_RATE = 24_000;

/**
 * Radio and web streams hold the upper half of their sound apart, and copies of them tell only the rate of the lower one. The window
 * finds both, and would lay twice as many samples over each other.
 */
const isPerhapsHalf = async (track: InputAudioTrack): Promise<boolean> => await track.getCodec() === 'aac' && await track.getSampleRate() <= HALF_RATE;

function know(url: string, version: number): Known {
  const file = new MediaFile(url);
  const isOwn = file.read(async (input) => {
    const decodes = await Promise.all((await input.getAudioTracks()).map(async (track) => await track.canDecode() && !await isPerhapsHalf(track)));
    return decodes.every(Boolean) && !await mayHoldMore(input, url) && !await isUnindexed(input);
  }).catch(() => false);
  return { file, version, isOwn };
}

/** Seconds of sound from which on FFmpeg has heard all of it minutes before the window's decoders, which answer packet by packet. */
const LONG = 300;

const isLong = async (input: Input): Promise<boolean> => (await (await input.getPrimaryAudioTrack())?.computeDuration() ?? 0) > LONG;

/** Seconds by which a packet of one recording may last longer than another. */
const UNEVEN = 0.05;
/** Seconds before the wanted sound from which its decoder is started at most. */
const LEAD = 0.5;

/**
 * Whether a recorder left something out there, having lost it or heard nothing. The window's decoders count their samples, whatever
 * times the packets have, and would bring all that follows too early.
 */
async function hasGap(input: Input, question: SoundQuestion): Promise<boolean> {
  const [start, end] = isPeaks(question) ? [0, Infinity]
    : [question.startSample / question.sampleRate - LEAD, (question.startSample + question.length) / question.sampleRate];
  const beginning = await beginningOf(input);
  for (const track of new Set((await placesOf(input, question.channels ?? [0, 1])).map((place) => place.track))) {
    const [packets, options] = [new EncodedPacketSink(track), { metadataOnly: true }];
    const first = await packets.getPacket(beginning + start, options) ?? undefined;
    let [last, shortest, longest] = [NaN, Infinity, 0];
    for await (const { timestamp } of packets.packets(first, undefined, options)) {
      // The wanted sound may lie in the gap: the packet behind it tells how long others last.
      if (last > beginning + end) break;
      if (timestamp > last) [shortest, longest] = [Math.min(shortest, timestamp - last), Math.max(longest, timestamp - last)];
      last = timestamp;
    }
    if (longest - shortest > UNEVEN) return true;
  }
  return false;
}

/** Answers what another thread asks about the sound of files. */
export async function answerSound(question: SoundQuestion): Promise<Float32Array[]> {
  const { url, version = 0 } = question;
  const before = files.get(url);
  // Whoever still reads the file as it was is left alone.
  const known = before?.version === version ? before : know(url, version);
  files.set(url, known);
  const { file, isOwn } = known;
  const own = () => file.read((input) => (isPeaks(question) ? readPeaks(input, question) : readSamples(input, question)));
  const foreign = () => foreignSound(question);
  // Damaged broadcasts have spots that the window's reader doesn't get past.
  const isQuick = await isOwn && await file.read(async (input) => !(isPeaks(question) && await isLong(input)) && !await hasGap(input, question)).catch(() => false);
  const [first, second] = isQuick ? [own, foreign] : [foreign, own];
  return first().catch(async (error: unknown) => {
    const found = await second();
    // The window overlooks some sounds: silence would be no answer.
    if (found.length === 0 && !isPeaks(question)) throw error;
    return found;
  });
}
