import { reportMistake } from '../../../bridge/faults';
import { activeOf, shownProject } from '../../core/store/edits';
import { getState, subscribe } from '../../core/store/store';
import { measureFrame, MEASURED_WIDTH } from '../../media/playback/measureFrame';
import { playerOf } from '../../media/playback/players';
import type { ScopePlot, ScopeView } from './plot';
import type { ScopeJob } from './scopes.worker';

/** Milliseconds from one plot to the next while the film plays: two frames of most films. */
const PLAYING_MS = 80;

const pause = (milliseconds: number) => new Promise((resolve) => { setTimeout(resolve, milliseconds); });

/** The film under the playhead, where no monitor shows it. */
async function unseenFrame(): Promise<ImageData | undefined> {
  const state = getState();
  const project = shownProject(state);
  const sequence = activeOf(project);
  return sequence ? (await measureFrame({ project, sequence }, state.playhead))?.picture : undefined;
}

/**
 * Plots the program's picture whenever that or the view changes, in a worker. While one plot is made, only the newest picture
 * waits for the next.
 */
export class ScopeFeed {
  private readonly worker = new Worker(new URL('./scopes.worker.ts', import.meta.url), { type: 'module' });
  private readonly player = playerOf('program');
  private readonly ends: (() => void)[];
  private view: ScopeView | undefined;
  private measured: ImageData | undefined;
  /** What changed since it was last looked at. */
  private isNewPicture = true;
  private isNewView = false;
  private isRunning = false;
  private isOpen = true;
  /** When the next plot may begin. */
  private due = 0;
  private followed: readonly unknown[] = [];

  constructor(private readonly onPlot: (plot: ScopePlot) => void) {
    this.ends = [this.player.watch(() => this.takePicture()), subscribe(() => this.followUnseen())];
  }

  setView(view: ScopeView): void {
    this.view = view;
    this.isNewView = true;
    void this.run();
  }

  dispose(): void {
    this.isOpen = false;
    for (const end of this.ends) end();
    this.worker.terminate();
  }

  private takePicture(): void {
    this.isNewPicture = true;
    void this.run();
  }

  /** Monitors tell of their pictures. Without one, the film and the playhead do. */
  private followUnseen(): void {
    if (this.player.isSeen) return;
    const state = getState();
    const now = [shownProject(state), state.playhead];
    if (now.every((value, at) => value === this.followed[at])) return;
    this.followed = now;
    this.takePicture();
  }

  private async run(): Promise<void> {
    if (this.isRunning) return;
    this.isRunning = true;
    try {
      while (this.isOpen && this.view && (this.isNewPicture || this.isNewView)) {
        if (this.isNewPicture) {
          this.isNewPicture = false;
          this.measured = (this.player.isSeen ? await this.player.measure(MEASURED_WIDTH) : await unseenFrame()) ?? this.measured;
        }
        this.isNewView = false;
        if (this.measured) this.onPlot(await this.plot({ pixels: this.measured, view: this.view }));
        if (getState().playback.playing) await this.pace();
      }
    } catch (error) {
      // A lost graphics card is told by the monitor.
      reportMistake('Plotting the scopes', error);
    } finally {
      this.isRunning = false;
    }
  }

  /** Keeps plots apart. Timers end late: counted from the plot before, each would put off all that follow. */
  private async pace(): Promise<void> {
    const now = performance.now();
    this.due = Math.max(this.due + PLAYING_MS, now);
    if (this.due > now) await pause(this.due - now);
  }

  private plot(job: ScopeJob): Promise<ScopePlot> {
    return new Promise((resolve, reject) => {
      this.worker.onmessage = ({ data }: MessageEvent<ScopePlot>) => resolve(data);
      this.worker.onerror = ({ message }) => reject(new Error(message));
      this.worker.postMessage(job);
    });
  }
}
