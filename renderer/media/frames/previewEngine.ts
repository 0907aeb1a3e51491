import type { EffectInstance } from '../../../src/core/model/effects';
import type { Project } from '../../../src/core/model/project';
import type { Sequence } from '../../../src/core/model/sequence';
import { playSnippet, SoundPlayback } from '../../audio/playback';
import type { Film, SoundMixer } from '../../audio/soundMixer';
import { Speakers } from '../../audio/speakers';
import { reportFault } from '../../bridge/faults';
import type { Course } from '../../model/time/course';
import { onLutFileChange } from '../../render/files/lutFiles';
import { lutPathsOf, openProjectFiles, videoEffectsOf } from '../../render/files/projectFiles';
import { letters, loadFonts } from '../../render/overlay/fonts';
import type { Look } from './shot';
import type { PictureState, PlayedFrames, Screen } from './framePlayer';
import { FramePlayer, nextPaint } from './framePlayer';
import { HandPace, REST_MS } from './handPace';
import { keepScreenOn } from './keepScreenOn';
import type { SourceFrameCache } from './sourceFrameCache';

/** Frames fetched before they are due while the film plays. */
const LOOKAHEAD = 8;
const LOUDEST = 2;
/** Pixels across of a picture that is drawn while a hand moves, where larger ones come too slowly. */
const SMALL = 480;

/** The colour tables and background mattes that a film draws with, but for those of effects that are known. */
function* effectFilesOf(project: Project, known: WeakSet<readonly EffectInstance[]>): Generator<string> {
  for (const effect of videoEffectsOf(project, known)) {
    yield* lutPathsOf(effect);
    for (const { matte } of effect.masks ?? []) if (matte) yield matte.file;
  }
}

/**
 * Draws a film onto one screen, frame by frame or in real time with its sound. The picture follows the sound. While a hand
 * moves a control, an edge or the playhead, it follows the hand: in fewer pixels where it has to, and whole once that rests.
 */
export class PreviewEngine {
  /** Called when a part of the sound can't be played. */
  onSilence: ((reason: unknown) => void) | undefined;
  private readonly player: FramePlayer;
  private film: Film | undefined;
  /** Of the whole picture. */
  private size = { width: 0, height: 0 };
  private isSmall = false;
  private readonly pace = new HandPace();
  private isMeasuring = false;
  private resting: ReturnType<typeof setTimeout> | undefined;
  private volume = 1;
  private look: Look | undefined;
  private sound: SoundPlayback | undefined;
  private isMixingSnippet = false;
  private shownFrame = 0;
  /** Files of effects that were opened, or couldn't be. */
  private readonly effectFiles = new Set<string>();
  /** The effects of clips that were looked through for them. */
  private readonly knownEffects = new WeakSet<readonly EffectInstance[]>();
  private readonly forgetLutFiles: () => void;
  private readonly forgetLetters: () => void;

  /** The screen is the engine's from now on. */
  constructor(
    screen: Screen, private readonly frames: SourceFrameCache, private readonly mixer: SoundMixer, private readonly speakers = new Speakers(),
  ) {
    screen.onRestored = () => this.restore();
    this.player = new FramePlayer(frames, screen, LOOKAHEAD);
    // Until they are there, titles stand in a substitute.
    this.forgetLetters = letters.subscribe(() => this.redraw());
    void loadFonts();
    this.forgetLutFiles = onLutFileChange(() => this.redraw());
  }

  get isPlaying(): boolean {
    return this.player.isPlaying;
  }

  /** Gets to know which pictures are on their way, and which can't be had. */
  set onState(listener: (state: PictureState) => void) {
    this.player.onState = listener;
  }

  /** What is shown and heard from now on, also while playing, in a picture of so many pixels. */
  setProject(project: Project, sequence: Sequence, width: number, height: number, look?: Look): void {
    const before = this.film?.project;
    // A title that follows the hand leaves the effects of thousands of clips as they are.
    if (before?.sequences !== project.sequences || before.items !== project.items) this.openEffectFiles(project);
    if (before?.id !== project.id) void this.player.screen.compile(project);
    this.film = { project, sequence };
    this.size = { width, height };
    this.look = look;
    this.setShot();
  }

  /** Draws and mixes again after files have gone or come back. */
  lookAgain(): void {
    this.mixer.lookAgain();
    this.player.askAgain();
    this.redraw();
  }

  /** Call when a lost graphics card is back. */
  restore(): void {
    this.player.forgetPictures();
    this.redraw();
  }

  /** 0 to 2. */
  setVolume(volume: number): void {
    this.volume = Math.min(LOUDEST, Math.max(0, volume));
    if (this.sound) this.sound.volume = this.volume;
  }

  /** Draws a frame as soon as its pictures are there. Of several wishes at once the newest is granted. */
  async show(frame: number): Promise<void> {
    this.shownFrame = frame;
    this.drawSmall(this.pace.wantsSmall(performance.now()));
    if (!this.isSmall && !this.isMeasuring) void this.measure();
    await this.player.show(frame);
  }

  /** Plays a course and calls `onFrame` with each frame that is due. Resolves when it has ended or was stopped. */
  async play(course: Course, onFrame: (frame: number) => void): Promise<PlayedFrames> {
    this.stop();
    this.drawSmall(false);
    const film = this.film;
    if (!film) return { shown: 0, dropped: 0, seconds: 0 };
    const { context, output, rest } = this.speakers.wake(film.sequence.settings.audioSampleRate);
    const sound = new SoundPlayback(this.mixer, () => this.film ?? film, course, context, output);
    sound.volume = this.volume;
    sound.onFailed = this.onSilence;
    this.sound = sound;
    void sound.play();
    const letScreenRest = keepScreenOn();
    try {
      return await this.player.play(course, { clock: () => sound.passed, onFrame });
    } finally {
      sound.stop();
      letScreenRest();
      rest();
      if (this.sound === sound) this.sound = undefined;
    }
  }

  /** Ends playing. The picture stays. */
  stop(): void {
    this.player.stop();
    this.sound?.stop();
  }

  /** Lets the moment at a frame be heard. Asked again while one is made, or while the film plays, it does nothing. */
  async scrubAudio(frame: number): Promise<void> {
    const { film } = this;
    if (this.isMixingSnippet || this.isPlaying || !film || this.volume <= 0) return;
    this.isMixingSnippet = true;
    const { context, output, rest } = this.speakers.wake(film.sequence.settings.audioSampleRate);
    try {
      const gain = new GainNode(context, { gain: this.volume });
      gain.connect(output);
      await playSnippet(this.mixer, film, frame, context, gain);
    } catch (error) {
      // A step without its sound is still a step.
      reportFault('The sound of a step', error);
    } finally {
      rest();
      this.isMixingSnippet = false;
    }
  }

  dispose(): void {
    this.stop();
    this.forgetLutFiles();
    this.forgetLetters();
    clearTimeout(this.resting);
    this.player.dispose();
    this.player.screen.dispose();
    this.speakers.dispose();
  }

  private setShot(): void {
    if (!this.film) return;
    const { width, height } = this.size;
    const scale = this.isSmall ? Math.min(0.5, SMALL / width) : 1;
    this.player.setShot({ ...this.film, width: Math.ceil(width * scale), height: Math.ceil(height * scale), look: this.look });
  }

  /** Small pictures give way to a whole one when no other was wished for. */
  private drawSmall(isSmall: boolean): void {
    clearTimeout(this.resting);
    if (isSmall) this.resting = setTimeout(() => void this.show(this.shownFrame), REST_MS);
    if (isSmall === this.isSmall) return;
    this.isSmall = isSmall;
    this.setShot();
  }

  /** How long the display's frames take while a whole picture is drawn: the graphics card works on when all was said. */
  private async measure(): Promise<void> {
    this.isMeasuring = true;
    const start = await nextPaint();
    await nextPaint();
    this.pace.drewWhole((await nextPaint() - start) / 2);
    this.isMeasuring = false;
  }

  private openEffectFiles(project: Project): void {
    const known = this.effectFiles.size;
    for (const path of effectFilesOf(project, this.knownEffects)) this.effectFiles.add(path);
    if (this.effectFiles.size > known) void openProjectFiles(project, this.frames.urlFor).then(() => this.redraw());
  }

  private redraw(): void {
    if (this.film && !this.isPlaying) void this.show(this.shownFrame);
  }
}
