import type { AudioCodec, Output, VideoCodec } from 'mediabunny';
import { EncodedVideoPacketSource } from 'mediabunny';
import type { Rational } from '../../../src/core/time/rational';
import type { Film } from '../../audio/soundMixer';
import { sequenceDuration } from '../../model/timeline/lookup';
import type { SourceFrameCache } from '../frames/sourceFrameCache';
import { Accompaniment } from './accompaniment';
import { withOriginals } from './editingCopies';
import { encodedFilm } from './encodedFilm';
import { prepareProject } from './exportedProject';
import type { FilmRange, FilmSoundOptions } from './filmSound';
import { filmSound } from './filmSound';
import type { ExportSink, VideoContainer } from './outputFormat';
import { openOutput } from './outputFormat';
import { addSoundTrack } from './soundTrack';

export interface VideoExportOptions {
  /** Frames of the sequence; the last one isn't exported. Absent: the whole film. */
  startFrame?: number;
  endFrame?: number;
  /** Pixels. Absent: the sequence's frame size. */
  width?: number;
  height?: number;
  container?: VideoContainer;
  videoCodec?: Extract<VideoCodec, 'avc' | 'hevc' | 'vp9' | 'av1'>;
  /** Bits a second. */
  videoBitrate?: number;
  /** Absent or null: the file has no sound. */
  audioCodec?: Extract<AudioCodec, 'aac' | 'opus'> | null;
  audioBitrate?: number;
  /** LUFS that the film should have. Absent: its sound stays as it is mixed. */
  loudness?: number;
}

export interface ExportProgress {
  /** Frames done. */
  frame: number;
  total: number;
  /** Frames done in a second. */
  fps: number;
}

export interface ExportRun {
  /** Reads and decodes the film's files. */
  frames: SourceFrameCache;
  sink: ExportSink;
  /** Called after every frame. */
  onProgress?: (progress: ExportProgress) => void;
  /** Asked before every frame. Once it is true the export fails with "cancelled". */
  isCancelled?: () => boolean;
}

const BITS_PER_PIXEL = 0.12;
const AUDIO_BITRATE = 192_000;
/** Seconds of film up to which loudness is evened out. */
export const LONGEST_MEASURED = 1800;

export function rangeOf({ sequence }: Film, { startFrame = 0, endFrame }: VideoExportOptions = {}): { start: number; end: number } {
  const end = endFrame ?? Math.max(1, sequenceDuration(sequence));
  return { start: startFrame, end: Math.max(startFrame + 1, end) };
}

/** Tells players how wide the pixels of a film are, which has those of its sequence. */
function withPixelAspect(meta: EncodedVideoChunkMetadata | undefined, { num, den }: Rational): EncodedVideoChunkMetadata | undefined {
  const config = meta?.decoderConfig;
  if (!config?.codedWidth || !config.codedHeight || num === den) return meta;
  return { ...meta, decoderConfig: { ...config, displayAspectWidth: config.codedWidth * num, displayAspectHeight: config.codedHeight * den } };
}

/**
 * Draws and encodes a range of a film, picture and sound together, and writes the file as it grows. The film must not
 * change meanwhile. Fails without finishing the file when it is cancelled, or when anything that the film shows or plays
 * can't be had.
 */
export async function exportVideo(film: Film, options: VideoExportOptions, run: ExportRun): Promise<{ frames: number; seconds: number }> {
  const { settings } = film.sequence;
  const { width = settings.frameWidth, height = settings.frameHeight, videoCodec = 'avc' } = options;
  const { start, end } = rangeOf(film, options);
  const fps = settings.timebase.num / settings.timebase.den;
  const { frames, isCancelled = () => false } = run;
  const begun = performance.now();
  const cancelling = new AbortController();
  const checkCancelled = () => {
    if (isCancelled()) cancelling.abort(new Error('cancelled'));
    cancelling.signal.throwIfAborted();
  };

  const output = openOutput(options.container ?? 'mp4', run.sink);
  const picture = new EncodedVideoPacketSource(videoCodec);
  output.addVideoTrack(picture, { frameRate: fps });
  const sound = options.audioCodec == null ? undefined : soundOf({ ...film, project: withOriginals(film.project), start, end }, options, output, {
    frames, signal: cancelling.signal, onMeasured: checkCancelled,
  });
  try {
    const project = await prepareProject(film.project, frames);
    await output.start();
    const shot = { project, sequence: film.sequence, width, height };
    const bitrate = options.videoBitrate ?? Math.round(width * height * fps * BITS_PER_PIXEL);
    let done = 0;
    const onFrame = async () => {
      done += 1;
      run.onProgress?.({ frame: done, total: end - start, fps: done / (performance.now() - begun) * 1000 });
      if (done % Math.round(fps) === 0 || done === end - start) await sound?.follow();
    };
    for await (const stretch of encodedFilm(shot, { start, end }, { codec: videoCodec, bitrate }, { frames, checkCancelled, onFrame })) {
      for (const { packet, meta } of stretch) await picture.add(packet, withPixelAspect(meta, settings.pixelAspect));
    }
    await sound?.finish();
    await output.finalize();
    return { frames: end - start, seconds: (performance.now() - begun) / 1000 };
  } catch (error) {
    await output.cancel().catch(() => undefined);
    throw error;
  } finally {
    cancelling.abort();
    sound?.dispose();
  }
}

function soundOf(
  range: FilmRange, { audioCodec, audioBitrate = AUDIO_BITRATE, loudness }: VideoExportOptions, output: Output,
  { frames, ...run }: Pick<FilmSoundOptions, 'signal' | 'onMeasured'> & Pick<ExportRun, 'frames'>,
): Accompaniment {
  const { audioSampleRate: sampleRate, timebase } = range.sequence.settings;
  const isMeasured = (range.end - range.start) * timebase.den / timebase.num <= LONGEST_MEASURED;
  const track = addSoundTrack(output, { codec: audioCodec ?? 'aac', bitrate: audioBitrate, sampleRate });
  return new Accompaniment(track, filmSound(range, frames, { ...run, loudness: isMeasured ? loudness : undefined }));
}
