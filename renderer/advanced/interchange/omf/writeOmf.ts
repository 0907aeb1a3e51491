import { t } from '../../../../packages/app-core/i18n/translator';
import type { Project } from '../../../../src/core/model/project';
import type { Sequence } from '../../../../src/core/model/sequence';
import type { SoundMixer } from '../../../audio/soundMixer';
import { withOriginals } from '../../../media/export/editingCopies';
import type { ExportSink } from '../../../media/export/outputFormat';
import { allTracks } from '../../../model/timeline/lookup';
import { joinBytes } from '../shared/bytes';
import { channelName } from '../shared/channels';
import { withoutDisabled } from '../shared/switchedClips';
import type { BentoPart } from './bentoWriter';
import type { EmbeddedSound } from './composition';
import { OmfComposition } from './composition';
import { markedPart } from './markedPart';
import { OmfFile } from './omfFile';
import type { SoundSource } from './soundSources';
import { soundOf, soundSources } from './soundSources';

/** The most bytes that other programs take. */
export const omfSoundLimit = 2 ** 31;
/** Bytes that are written at once, where they lie side by side. */
const WRITTEN_AT_ONCE = 2 ** 20;

/** The message is for the person. */
export class OmfExportError extends Error {
  override name = 'OmfExportError';
}

export interface OmfRun {
  /** Who made this program. */
  company: string;
  /** Plays the sounds. Give the export one of its own: `new SoundMixer(soundReader(openMediaUrl))`. */
  mixer: SoundMixer;
  /** Takes the file. Where the export fails or is cancelled, it is incomplete. */
  sink: ExportSink;
  signal?: AbortSignal;
  /** Called with the share of the sound that is written, up to 1. */
  onProgress?: (share: number) => void;
}

export interface OmfResult {
  /** Bytes. */
  size: number;
  /** What was left out or changed. */
  notes: string[];
  tracks: number;
  clips: number;
}

/** A sound, and where the samples of its channels are to be written. */
interface PlacedSound {
  source: SoundSource;
  offsets: number[];
}

/** All of a file but its samples. */
interface OmfPlan extends OmfResult {
  parts: BentoPart[];
  sounds: PlacedSound[];
}

/**
 * Writes the sound of a sequence, or of its part between In and Out, as an OMF 2.1 file: its tracks with their clips, fades
 * and gains, and the sound itself. Fails before it reads any when that would be too much, and when a file can't be heard.
 */
export async function writeOmf(edited: Project, sequence: Sequence, run: OmfRun): Promise<OmfResult> {
  const project = withOriginals(edited);
  const { company, mixer, sink, signal, onProgress } = run;
  const { parts, sounds, ...result } = planOmf(project, sequence, company);
  const total = sounds.reduce((sum, { source }) => sum + source.length * source.channels, 0);
  let done = 0;
  for (const { source, offsets } of sounds) {
    for await (const { channel, start, samples } of soundOf(mixer, project, sequence, source, signal)) {
      await sink.write(offsets[channel]! + 2 * start, encodeSamples(samples));
      done += samples.length;
      onProgress?.(done / total);
    }
  }
  for (const { offset, bytes } of inPieces(parts)) {
    signal?.throwIfAborted();
    await sink.write(offset, bytes);
  }
  return result;
}

function planOmf(project: Project, whole: Sequence, company: string): OmfPlan {
  const part = markedPart({ project, sequence: whole });
  const sequence = { ...part, audioTracks: part.audioTracks.map(withoutDisabled) };
  const file = new OmfFile(sequence.settings.audioSampleRate);
  const sounds: PlacedSound[] = [];
  const embedded = new Map<string, EmbeddedSound>();
  for (const [key, source] of soundsOf(project, sequence, part !== whole)) {
    const channels = Array.from({ length: source.channels }, (_, channel) => {
      const placed = file.channel(channelName(source.name, channel, source.channels), source.length);
      if (file.size <= omfSoundLimit) return placed;
      throw new OmfExportError(t(
        'The sound of this sequence is more than 2 GB, the most OMF files can hold. Export a shorter part (set In and Out) or fewer tracks.',
      ));
    });
    sounds.push({ source, offsets: channels.map(({ offset }) => offset) });
    embedded.set(key, { mobs: channels.map(({ mobId }) => mobId), skipped: source.skipped });
  }

  const composition = new OmfComposition(file, project, sequence, embedded);
  for (const track of sequence.audioTracks) composition.addTrack(track);
  const { notes, tracks, clips } = composition;
  if (part !== whole) notes.add(t('Only the part between In and Out went in.'));
  const marked = [sequence, ...allTracks(sequence).flatMap((track) => track.clips)];
  if (marked.some(({ markers }) => markers?.length)) notes.add(t('Markers do not travel in OMF.'));
  if (sequence.videoTracks.some((track) => track.clips.length > 0)) {
    notes.add(t('OMF carries the sound only; send the picture as a video file or an AAF.'));
  }
  const countOf = ({ audioTracks }: Sequence) => audioTracks.flatMap((track) => track.clips).length;
  const off = countOf(part) - countOf(sequence);
  if (off > 0) notes.add(t('Left out: {list}', { list: t('{n, plural, one {# disabled clip} other {# disabled clips}}', { n: off }) }));
  const parts = file.finish(sequence.name, tracks, company);
  const { offset, bytes } = parts.at(-1)!;
  return { parts, sounds, size: offset + bytes.length, notes: [...notes], tracks: tracks.length, clips };
}

function soundsOf(project: Project, { audioTracks, ...rest }: Sequence, isPart: boolean): Map<string, SoundSource> {
  const clips = audioTracks.flatMap((track) => track.clips);
  const longest = Math.max(0, ...audioTracks.flatMap((track) => track.transitions.map(({ duration }) => duration)));
  return soundSources(project, { audioTracks, ...rest }, clips, isPart ? longest : undefined);
}

function encodeSamples(samples: Float32Array): Uint8Array {
  const encoded = new Int16Array(samples.length);
  for (let i = 0; i < samples.length; i++) {
    const sample = samples[i]!;
    encoded[i] = sample < 0 ? Math.floor(Math.max(-1, sample) * 32_768 + 0.5) : Math.floor(Math.min(1, sample) * 32_767 + 0.5);
  }
  return new Uint8Array(encoded.buffer);
}

/** Joins what lies side by side: thousands of values have a few bytes each. */
function* inPieces(parts: readonly BentoPart[]): Generator<BentoPart> {
  for (let i = 0; i < parts.length;) {
    const { offset } = parts[i]!;
    const run: Uint8Array[] = [];
    for (let end = offset; parts[i]?.offset === end; i++) {
      run.push(parts[i]!.bytes);
      end += parts[i]!.bytes.length;
    }
    const bytes = joinBytes(run);
    for (let at = 0; at < bytes.length; at += WRITTEN_AT_ONCE) {
      yield { offset: offset + at, bytes: bytes.subarray(at, at + WRITTEN_AT_ONCE) };
    }
  }
}
