import type { Input, InputAudioTrack } from 'mediabunny';
import { resample, RESAMPLE_REACH } from '../../audio/kernels/resample';
import type { SoundRequest } from '../../audio/types';
import { MediaFile } from './mediaFile';
import { readTrack, trackPeaks } from './soundTrack';

/** Samples of the file at an address. */
export type SamplesQuestion = Omit<SoundRequest, 'path'> & { url: string };

/** The loudest sample in each span of so many seconds, of the first track. */
export interface PeaksQuestion {
  url: string;
  peakSeconds: number;
}

export type SoundQuestion = SamplesQuestion | PeaksQuestion;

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

async function readPeaks(input: Input, { peakSeconds }: PeaksQuestion): Promise<Float32Array[]> {
  const track = await input.getPrimaryAudioTrack();
  return track && await track.canDecode() ? [await trackPeaks(track, peakSeconds)] : [];
}

const files = new Map<string, MediaFile>();

/** Answers what another thread asks about the sound of files. */
export function answerSound(question: SoundQuestion): Promise<Float32Array[]> {
  const file = files.get(question.url) ?? new MediaFile(question.url);
  files.set(question.url, file);
  return file.read((input) => ('peakSeconds' in question ? readPeaks(input, question) : readSamples(input, question)));
}
