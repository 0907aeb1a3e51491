import type { Sequence } from '../../../../src/core/model/sequence';
import { measureFilm } from '../../../audio/exportSound';
import { buildMixGraph } from '../../../audio/mix/mixGraph';
import { gainToDb } from '../../../audio/kernels/levels';
import { emptyMeters, readMeters } from '../../../audio/loudness/meters';
import type { Film } from '../../../audio/soundMixer';
import { Speakers } from '../../../audio/speakers';
import type { ChannelBuffer, LoudnessReading, MeterReading } from '../../../audio/types';
import { sequenceDuration } from '../../../model/timeline/lookup';
import { playsIn } from '../../core/state/monitors';
import { activeSequence } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { projectMixer } from '../files';

/** The levels of the whole mix, and by track in dBFS what is heard of it: none for those that are silent. */
export interface EngineReading extends MeterReading {
  tracks: Readonly<Record<string, readonly number[]>>;
}

type MeterListener = (reading: EngineReading) => void;

/** Samples that a reading looks at: more than sound between two display frames. */
const WINDOW = 2048;
/** dBFS. */
const SILENCE = -150;

/** The sound of the advanced editor: what monitors play goes through here to the speakers and the meters. */
class AudioEngine {
  /** Where monitors play to. */
  readonly speakers = new Speakers((context) => this.wire(context));
  private reading: EngineReading = { ...emptyMeters(), tracks: {} };
  private readonly listeners = new Set<MeterListener>();
  private analysers: AnalyserNode[] = [];
  private speaker: GainNode | undefined;
  private isMono = false;
  private frame = 0;

  /** What the meters show now. */
  get meters(): EngineReading {
    return this.reading;
  }

  /** Calls the listener with every display frame in which something sounds. The answer ends that. */
  onMeters(listener: MeterListener): () => void {
    this.listeners.add(listener);
    this.watch();
    return () => { this.listeners.delete(listener); };
  }

  /** Lets all channels be heard as one. The meters still see each. */
  get monitorMono(): boolean {
    return this.isMono;
  }

  set monitorMono(isMono: boolean) {
    this.isMono = isMono;
    if (this.speaker) this.speaker.channelCount = isMono ? 1 : 2;
  }

  /** The mix of some frames, of the open sequence unless another is given; null where nothing sounds. */
  async renderBlock(startFrame: number, frameCount: number, sequence?: Sequence): Promise<ChannelBuffer | null> {
    const film = filmOf(sequence);
    return film && projectMixer.render(film, startFrame, frameCount);
  }

  /** The mix from a frame up to another, one at least, of the open sequence unless another is given; null where nothing sounds. */
  renderForExport(startFrame: number, endFrame: number, sequence?: Sequence): Promise<ChannelBuffer | null> {
    return this.renderBlock(startFrame, Math.max(1, endFrame - startFrame), sequence);
  }

  /** Measures frames of the open sequence, and shows the result on the meters; null where nothing sounds. */
  async measureRange(startFrame: number, frameCount: number): Promise<LoudnessReading | null> {
    const film = filmOf();
    if (!film || buildMixGraph(film.project, film.sequence, startFrame, frameCount).sources.length === 0) return null;
    // The silence behind a short film would count as its quiet passages.
    const end = Math.min(startFrame + frameCount, sequenceDuration(film.sequence));
    const loudness = await measureFilm(projectMixer, film, startFrame, end);
    this.publish({ ...this.reading, loudness });
    return loudness;
  }

  private wire(context: AudioContext): AudioNode {
    const input = new GainNode(context, { channelCount: 2, channelCountMode: 'explicit' });
    this.speaker = new GainNode(context, { channelCount: this.isMono ? 1 : 2, channelCountMode: 'explicit' });
    input.connect(this.speaker).connect(context.destination);
    const splitter = new ChannelSplitterNode(context, { numberOfOutputs: 2 });
    input.connect(splitter);
    this.analysers = [0, 1].map((channel) => {
      const analyser = new AnalyserNode(context, { fftSize: WINDOW });
      splitter.connect(analyser, channel);
      return analyser;
    });
    context.addEventListener('statechange', () => this.watch());
    this.watch();
    return input;
  }

  /** Reads the meters with each display frame, for as long as somebody looks and the speakers are awake. */
  private watch(): void {
    cancelAnimationFrame(this.frame);
    if (this.listeners.size === 0 || this.analysers[0]?.context.state !== 'running') return;
    this.frame = requestAnimationFrame(() => {
      const channels = this.analysers.map((analyser) => {
        const samples = new Float32Array(WINDOW);
        analyser.getFloatTimeDomainData(samples);
        return samples;
      });
      const mix = readMeters(channels);
      const reading = { ...mix, tracks: tracksHeard(!isSilent([mix.peaks])) };
      // Silence is told once.
      if (![reading, this.reading].every(({ peaks, tracks }) => isSilent([peaks, ...Object.values(tracks)]))) this.publish(reading);
      this.watch();
    });
  }

  private publish(reading: EngineReading): void {
    this.reading = reading;
    for (const listener of this.listeners) listener(reading);
  }
}

const isSilent = (levels: readonly (readonly number[])[]): boolean => levels.flat().every((peak) => peak < SILENCE);

/** The tracks of the open sequence at its playhead, while that plays or a hand moves it. */
function tracksHeard(isSounding: boolean): EngineReading['tracks'] {
  const { playback, playhead } = getState();
  const sequence = activeSequence();
  if (!sequence || !(playback.playing ? playsIn('program', playback) : isSounding)) return {};
  return Object.fromEntries(Array.from(projectMixer.levelsAt(sequence, playhead), ([id, peaks]) => [id, peaks.map(gainToDb)]));
}

function filmOf(sequence: Sequence | null = activeSequence()): Film | null {
  return sequence && { project: getState().project, sequence };
}

export const audioEngine = new AudioEngine();
