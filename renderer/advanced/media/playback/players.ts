import { t } from '../../../../packages/app-core/i18n/translator';
import type { Rgb } from '../../../../src/core/color/looks';
import type { FrameSource } from '../../../../src/core/model/frameGraph';
import type { RenderedRange } from '../../../../src/core/model/sequence';
import { baseName } from '../../../bridge/files';
import { hostErrorMessage } from '../../../bridge/host';
import { CanvasScreen } from '../../../media/frames/canvasScreen';
import { FramePictures } from '../../../media/frames/framePictures';
import type { PictureState } from '../../../media/frames/framePlayer';
import { PreviewEngine } from '../../../media/frames/previewEngine';
import { graphOfShot } from '../../../media/frames/shot';
import { SourceFrameCache } from '../../../media/frames/sourceFrameCache';
import { frameShape } from '../../../model/frameGraph/frameShape';
import { createStore } from '../../../model/store/store';
import type { Course } from '../../../model/time/course';
import { thumbnailOf } from '../../../render/projectThumbnail';
import { leftOutInSoftware } from '../../../render/software/leftOut';
import { lookForFilesAgain } from '../../core/project/lostFiles';
import { setThumbnailSource } from '../../core/project/saver';
import { playsIn } from '../../core/state/monitors';
import { setStatus } from '../../core/store/notices';
import { getState, subscribe } from '../../core/store/store';
import { currentRanges } from '../export/previews/renderedRanges';
import { projectFrames, projectMixer } from '../files';
import { audioEngine } from './audioEngine';
import { drawnSize } from './drawnSize';
import { chosenRenderer, holdDrawer, monitorDrawer } from './drawer';
import { FileWatch } from './fileWatch';
import { MEASURED_WIDTH } from './measureFrame';
import type { TargetName } from './targets';
import { transportTarget } from './targets';

/** What monitors say of their picture. */
export interface PictureStatus {
  /** Why there is no picture, or what it lacks. */
  error: string | null;
  /** Names of effects, and of parts of a grade, that the renderer can't draw. */
  skipped: readonly string[];
  /** Pictures that are being decoded. */
  pending: number;
}

const undecoded = (source: FrameSource): string => t('Could not decode frame {frame} of {file}. Check that the media is available.', {
  frame: source.sourceFrame, file: baseName(SourceFrameCache.pathOf(source) ?? ''),
});

/** Milliseconds after which a monitor whose size changed counts as let go. */
const LET_GO = 200;

/** The list before while it holds the same: whoever compares it needn't look inside. */
const sameRanges = (before: readonly RenderedRange[], now: readonly RenderedRange[]): readonly RenderedRange[] =>
  (now.length === before.length && now.every((range, i) => range === before[i]) ? before : now);

/** Draws and plays what a target holds, once for all monitors that show it. The picture follows the state. */
export class TargetPlayer {
  readonly status = createStore<PictureStatus>({ error: null, skipped: [], pending: 0 });
  private readonly screen = new CanvasScreen(monitorDrawer);
  private readonly engine = new PreviewEngine(this.screen, projectFrames, projectMixer, audioEngine.speakers);
  private pictures = new FramePictures();
  /** The width at which each canvas shows the whole picture, in pixels of the screen. */
  private readonly widths = new Map<HTMLCanvasElement, number>();
  /** While a monitor's size changes. */
  private pulling: ReturnType<typeof setTimeout> | undefined;
  private followed: readonly unknown[] = [];
  private shownFrame = 0;
  /** The file that the message over the picture names. */
  private toldFile: string | undefined;
  /** The film on the screen, by its project and the shape of its frame. */
  private shownFilm = '';
  /** What is shown from rendered files, and ranges whose files can't be read. */
  private rendered: readonly RenderedRange[] = [];
  private readonly unread = new WeakSet<RenderedRange>();
  private readonly watchers = new Set<() => void>();
  private drawn: Promise<void> | undefined;
  private readonly lost = new FileWatch(() => {
    this.lookAgain();
    lookForFilesAgain();
  });

  constructor(private readonly name: TargetName) {
    this.engine.onState = (state) => this.tell(state);
    this.engine.onSilence = (reason) => setStatus(t('Audio playback failed: {reason}', { reason: hostErrorMessage(reason) }));
    this.screen.onDrawn = (error) => { if (error) this.status.set({ error, pending: 0 }); };
    subscribe(() => this.follow());
  }

  /** Shows the picture on a canvas, as wide as `setWidth` says, until the answer is called. */
  showOn(canvas: HTMLCanvasElement): () => void {
    const hide = this.screen.showOn(canvas);
    const letGo = holdDrawer(() => {
      this.pictures = new FramePictures();
      this.engine.restore();
    });
    this.redraw();
    return () => {
      this.widths.delete(canvas);
      hide();
      letGo();
    };
  }

  /** Pixels of the screen that a canvas takes with the whole picture. */
  setWidth(canvas: HTMLCanvasElement, width: number): void {
    clearTimeout(this.pulling);
    this.pulling = this.widths.has(canvas) ? setTimeout(() => {
      this.pulling = undefined;
      this.follow();
    }, LET_GO) : undefined;
    this.widths.set(canvas, width);
    this.follow();
  }

  /** Plays a course, and tells each frame that is due. Resolves when it has ended or was stopped. */
  play(course: Course, onFrame: (frame: number) => void): Promise<unknown> {
    this.follow();
    return this.engine.play(course, onFrame);
  }

  stop(): void {
    this.engine.stop();
  }

  /** Lets the moment at a frame be heard. */
  scrubAudio(frame: number): Promise<void> {
    this.follow();
    return this.engine.scrubAudio(frame);
  }

  /** Draws what is shown from its files anew. */
  lookAgain(): void {
    this.engine.lookAgain();
  }

  /** Whether a monitor shows the picture. */
  get isSeen(): boolean {
    return this.screen.isSeen;
  }

  /** Calls the watcher for every picture, when its drawing begins, until the answer is called. */
  watch(watcher: () => void): () => void {
    this.watchers.add(watcher);
    return () => { this.watchers.delete(watcher); };
  }

  /**
   * The frame that is shown, in a picture of its own: for scopes and whoever judges colours. Made of the pictures that the
   * monitor holds. Nothing while there is none.
   */
  async measure(width: number, background: 'black' | 'transparent' = 'black'): Promise<ImageData | undefined> {
    const target = transportTarget(this.name);
    if (!target || !this.screen.isSeen) return undefined;
    const { project, sequence } = target.film;
    const { settings: { frameWidth, frameHeight, timebase, workingColorSpace } } = sequence;
    const scale = Math.min(1, width / frameWidth);
    const size = { width: Math.round(frameWidth * scale), height: Math.round(frameHeight * scale) };
    const graph = graphOfShot({ project, sequence, ...size, look: { rendered: this.rendered } }, this.shownFrame);
    return monitorDrawer().image(graph, {
      frameFor: this.pictures.of(project, graph, projectFrames.frameFor).frameFor,
      project, fps: timebase.num / timebase.den, workingColorSpace, background, maskViews: true,
    });
  }

  /** The colour that is seen at a place, once the newest picture is drawn: see {@link CanvasScreen.colorAt}. A checkerboard has none. */
  async colorAt(u: number, v: number): Promise<Rgb | undefined> {
    await this.drawn;
    const color = this.screen.colorAt(u, v);
    const film = color && await this.measure(MEASURED_WIDTH, 'transparent');
    const isBare = film?.data[4 * (Math.floor(v * film.height) * film.width + Math.floor(u * film.width)) + 3] === 0;
    return isBare ? undefined : color;
  }

  /** The picture as a small JPEG; null while there is none. */
  thumbnail(): string | null {
    const [canvas] = this.widths.keys();
    return canvas ? thumbnailOf(canvas) : null;
  }

  private redraw(): void {
    this.followed = [];
    this.follow();
  }

  /** What the picture depends on. A film that plays moves it by itself. */
  private follow(): void {
    const state = getState();
    const target = transportTarget(this.name, state);
    if (!target) {
      this.screen.clear();
      this.lost.watch([]);
      this.followed = [];
      return;
    }
    const { playback, monitor: { playbackResolution, pausedResolution, displayMode, safeMargins } } = state;
    const { film: { project, sequence }, frame } = target;
    const plays = playsIn(this.name, playback);
    const { width, height } = drawnSize(
      sequence.settings, playback.playing ? playbackResolution : pausedResolution, Math.max(0, ...this.widths.values()), playback.playing || this.pulling !== undefined,
    );
    // The other modes may tell what is transparent, which rendered files have forgotten.
    const showsRendered = this.name === 'program' && displayMode === 'composite';
    this.rendered = sameRanges(this.rendered, showsRendered ? currentRanges(project, sequence).filter((range) => !this.unread.has(range)) : []);
    const { rendered } = this;
    const now = [project, sequence, width, height, displayMode, safeMargins, rendered, chosenRenderer(state), plays || frame];
    if (now.every((value, at) => value === this.followed[at])) return;
    // Until its first picture is there, that of a film in another shape would be squeezed into this one's frame.
    const shownFilm = `${project.id} ${frameShape(sequence.settings)}`;
    if (shownFilm !== this.shownFilm) this.screen.clear();
    this.shownFilm = shownFilm;
    this.followed = now;
    this.engine.setProject(project, sequence, width, height, { displayMode, safeMargins, rendered, background: 'checker', maskViews: true });
    if (!plays) this.drawn = this.engine.show(frame);
  }

  private tell({ graph, pending, missing }: PictureState): void {
    const unread = this.rendered.filter(({ file }) => missing.some(({ path }) => path === file));
    if (unread.length > 0) {
      // The film itself is there all the same.
      for (const range of unread) this.unread.add(range);
      this.redraw();
      return;
    }
    if (pending === 0) {
      this.shownFrame = graph.frame;
      this.lost.watch(missing.flatMap((source) => SourceFrameCache.pathOf(source) ?? []));
      for (const watcher of this.watchers) watcher();
    }
    const skipped = chosenRenderer(getState()) === 'software' ? leftOutInSoftware(graph) : [];
    const { status } = this;
    const now = status.get();
    const lacking = missing[0] && SourceFrameCache.pathOf(missing[0]);
    // While the film plays, a file is named once, not again with every frame of it.
    const isTold = now.error !== null && this.engine.isPlaying && lacking === this.toldFile;
    const error = isTold ? now.error : missing[0] ? undecoded(missing[0]) : null;
    this.toldFile = lacking;
    if (now.error !== error || now.pending !== pending || now.skipped.join() !== skipped.join()) status.set({ error, pending, skipped });
  }
}

const players: Partial<Record<TargetName, TargetPlayer>> = {};

/** Made when it is first needed. */
export const playerOf = (name: TargetName): TargetPlayer => (players[name] ??= new TargetPlayer(name));

/** For who has forgotten what was read of files. */
export function lookAtFilesAgain(): void {
  for (const player of Object.values(players)) player.lookAgain();
}

// A picture tells what it lacks. A sound is only silent.
let { lostFiles } = getState();
subscribe(() => {
  if (getState().lostFiles === lostFiles) return;
  ({ lostFiles } = getState());
  lookAtFilesAgain();
});

setThumbnailSource(() => players.program?.thumbnail() ?? null);
