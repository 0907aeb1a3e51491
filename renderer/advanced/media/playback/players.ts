import { PreviewEngine } from '../../../media/frames/previewEngine';
import { thumbnailOf } from '../../../render/projectThumbnail';
import { setThumbnailSource } from '../../core/project/saver';
import { getState, subscribe } from '../../core/store/store';
import { projectFrames, projectMixer } from '../files';
import { drawnSize } from './drawnSize';
import type { TargetName } from './targets';
import { transportTarget } from './targets';

/** Draws and plays what a target holds. Its picture follows the state. */
export class TargetPlayer {
  readonly canvas = document.createElement('canvas');
  private readonly engine = new PreviewEngine(this.canvas, projectFrames, projectMixer);
  private drawn: readonly unknown[] = [];
  private width = 0;

  constructor(private readonly name: TargetName) {
    subscribe(() => this.follow());
    this.follow();
  }

  /** The width at which the whole picture is seen, in pixels of the screen. */
  set shownWidth(width: number) {
    this.width = width;
    this.follow();
  }

  /** Plays from `start` up to `end`, and tells each frame that is due. Resolves when that ends. */
  play(start: number, end: number, onFrame: (frame: number) => void): Promise<unknown> {
    return this.engine.play(start, end, onFrame);
  }

  stop(): void {
    this.engine.stop();
  }

  /** Lets the moment at a frame be heard. */
  scrubAudio(frame: number): Promise<void> {
    return this.engine.scrubAudio(frame);
  }

  private follow(): void {
    const target = transportTarget(this.name);
    if (!target) return;
    const { playback, monitor } = getState();
    const { film: { project, sequence }, frame } = target;
    const plays = playback.playing && (playback.target ?? 'program') === this.name;
    const { width, height } = drawnSize(sequence.settings, plays ? monitor.playbackResolution : monitor.pausedResolution, this.width);
    const wanted = [project, sequence, width, height, plays || frame];
    if (wanted.every((value, at) => value === this.drawn[at])) return;
    this.drawn = wanted;
    this.engine.setProject(project, sequence, width, height);
    if (!plays) void this.engine.show(frame);
  }
}

const players: Partial<Record<TargetName, TargetPlayer>> = {};

/** Made when it is first needed. */
export const playerOf = (name: TargetName): TargetPlayer => (players[name] ??= new TargetPlayer(name));

setThumbnailSource(() => (players.program ? thumbnailOf(players.program.canvas) : null));
