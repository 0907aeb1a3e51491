import type { ChildProcess } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import type { WebSocket } from 'ws';
import { launchChromium, openAppWindow } from './chromium';
import { DebugPipe } from './debugPipe';
import { SOCKET_PATH, START_KEY } from './messages';
import type { PageStart } from './messages';
import { PrivateOrigin } from './privateOrigin';
import type { Route } from './privateOrigin';
import { ShellWindow } from './shellWindow';
import type { Answer } from './shellWindow';
import { WindowHints } from './x11/windowHints';

/** A colour like "#10142b", or one for each of the desktop's light and dark modes. */
export type Background = string | { light: string; dark: string };

export interface ShellOptions {
  /** Such as "http://my-app.localhost". Values kept by the window belong to it, so it never changes. */
  origin: string;
  /** Folder of what the browser keeps. */
  profile: string;
  /** Window class, by which desktops match a window with its launcher. */
  className: string;
  /** Further variables for the browser's environment. */
  environment?: Readonly<Record<string, string>>;
  routes: readonly Route[];
  /** Who takes further sockets that pages open, by path. */
  sockets?: Readonly<Record<string, (socket: WebSocket) => void>>;
  /** What pages of the origin may do, in the browser's words. Everything else is refused without a question. */
  permissions: readonly string[];
  /** A link leads out of the program. The page stays, and this decides what else happens. */
  openExternal: (url: string) => void;
  devtools: boolean;
  /** Whether pages may be drawn and films coded by it. */
  graphicsCard: boolean;
  /** Pixels of the screen for one of a page's, in place of the desktop's own number. */
  scale?: number;
}

export interface WindowOptions {
  /** Path and fragment on the origin. The window may open before it is known. */
  page: string | Promise<string>;
  /** Colour of the window until its page is drawn. */
  background: Background;
  size: readonly [width: number, height: number];
  minimumSize?: readonly [width: number, height: number];
  /** Without a frame, in the upper right corner, above all other windows and not in the task bar. */
  floating?: boolean;
  /** The upper right corner of a floating window, in pixels of the desktop; absent: that of the first screen. */
  corner?: readonly [right: number, top: number];
  /** The request names that the page may use. */
  requests: readonly string[];
  answer: Answer;
}

/** A page and the session that speaks to it. */
interface Target {
  targetId: string;
  sessionId: string;
}

/** The desktop's dark mode, the part of the screen that windows may fill, and how fine it is. */
const SURROUNDINGS = 'JSON.stringify([matchMedia("(prefers-color-scheme: dark)").matches, screen.availWidth, screen.availHeight, devicePixelRatio])';
/** The share of a screen that no window's smallest size goes beyond: its frame and the task bar have to fit too. */
const ROOM = 0.9;
/** Between a floating window and the edges of the screen. */
const FLOATING_MARGIN = 24;

const LONGEST_COMPLAINT = 1000;
const CLOSE_MS = 8000;

/** The platform under the program: one browser, its windows, and the private origin of their pages. */
export class DesktopShell {
  private readonly origin: PrivateOrigin;
  private readonly windows = new Map<string, ShellWindow>();
  /** Windows by the key that their page names when it connects. */
  private readonly byKey = new Map<string, ShellWindow>();
  private readonly frames = new Map<ShellWindow, Promise<number | null>>();
  private readonly hints = WindowHints.open();
  private browser?: ChildProcess;
  private pipe?: DebugPipe;
  private expected?: (target: Target) => void;

  /** Whether the desktop is in dark mode. Known once the first window has opened. */
  dark?: boolean;
  /** Pixels of the screen for one of a page's, once the first window has opened. */
  pixelRatio = 1;
  onDarkMode?: (dark: boolean) => void;
  /** Called once the last window has closed, or the browser has ended. */
  onAllClosed?: () => void;

  constructor(private readonly options: ShellOptions) {
    this.origin = new PrivateOrigin(options.origin, options.routes, {
      ...options.sockets,
      [SOCKET_PATH]: (socket, { searchParams }) => {
        socket.binaryType = 'arraybuffer';
        const window = this.byKey.get(searchParams.get('key') ?? '');
        if (window) window.connect(socket);
        else socket.terminate();
      },
    });
  }

  /** Opens a window; the first one starts the browser. */
  async openWindow(options: WindowOptions): Promise<ShellWindow> {
    const known = new Set((await Promise.all(this.frames.values())).filter((frame) => frame !== null));
    if (!this.browser) await this.origin.listen();
    const start = this.origin.holdPage();
    const target = await this.openTarget(options, start.url);
    const pipe = this.pipe!;
    const window: ShellWindow = new ShellWindow({
      pipe, openExternal: this.options.openExternal, systemTheme: (dark) => this.setDark(dark),
      frame: () => this.frameOf(window),
      admit: () => this.admitPages(pipe),
    }, target.targetId, target.sessionId, options.answer);
    const pageStart: PageStart = {
      key: randomBytes(16).toString('hex'), platform: process.platform, requests: [...options.requests], devtools: this.options.devtools,
    };
    this.windows.set(target.targetId, window);
    this.byKey.set(pageStart.key, window);
    window.onClosed(() => {
      this.byKey.delete(pageStart.key);
      this.frames.delete(window);
    });
    const [dark, screenWidth, screenHeight, pixelRatio] = JSON.parse(String((await window.evaluate(SURROUNDINGS)).value)) as [boolean, number, number, number];
    this.dark ??= dark;
    this.pixelRatio = pixelRatio;
    const [width, height] = [Math.min(options.size[0], screenWidth), Math.min(options.size[1], screenHeight)];
    const least = (length: number, room: number) => Math.floor(pixelRatio * Math.min(length, ROOM * room));
    const minimumSize = options.minimumSize && [least(options.minimumSize[0], screenWidth), least(options.minimumSize[1], screenHeight)] as const;
    this.frames.set(window, this.dressFrame({ ...options, minimumSize }, known));
    if (options.floating) {
      const [right, top] = options.corner?.map((pixels) => Math.round(pixels / pixelRatio)) ?? [screenWidth, 0];
      await window.setBounds({ width, height, left: right! - width - FLOATING_MARGIN, top: top! + FLOATING_MARGIN });
    } else if (width < options.size[0] || height < options.size[1]) {
      await window.setBounds({ width, height, left: 0, top: 0 });
    }
    const background = typeof options.background === 'string' ? options.background : options.background[dark ? 'dark' : 'light'];
    await window.prepare(`globalThis.${START_KEY}=${JSON.stringify(pageStart)}`, background);
    start.release(await options.page);
    return window;
  }

  /** The browser that draws the windows, such as "Chrome/142.0.7444.59"; empty while there is none. */
  async browserVersion(): Promise<string> {
    return String((await this.pipe?.send('Browser.getVersion'))?.product ?? '');
  }

  /** Ends the browser's own program for sound, which starts again when it is needed. */
  async restartSound(): Promise<void> {
    const { processInfo } = await this.pipe!.send('SystemInfo.getProcessInfo') as { processInfo: { type: string; id: number }[] };
    for (const { type, id } of processInfo) if (type === 'audio.mojom.AudioService') process.kill(id);
  }

  /** Keeps another program's dialog above a window, which takes no input until the answered function is called. */
  attachDialog(window: ShellWindow, pid: number): () => void {
    void this.hints.then(async (hints) => {
      const [dialog, owner] = await Promise.all([hints?.newWindowOf(pid), this.frames.get(window)]);
      if (hints && dialog && owner) await hints.setOwner(dialog, owner);
    });
    return window.block();
  }

  /** Closes every window without a question. Its page still has the time to put unsaved work away. */
  async closeWindows(): Promise<void> {
    const closed = [...this.windows.values()].map(async (window) => {
      const end = new Promise<void>((resolve) => { window.onClosed(resolve); });
      await window.close({ force: true });
      await end;
    });
    const patience = new Promise((resolve) => { setTimeout(resolve, CLOSE_MS).unref(); });
    await Promise.race([Promise.allSettled(closed), patience]);
  }

  /** Ends the browser and everything that it shows. */
  async quit(): Promise<void> {
    this.origin.close();
    (await this.hints)?.close();
    const { browser } = this;
    if (!browser || browser.exitCode !== null || browser.signalCode !== null) return;
    const ended = once(browser, 'exit');
    this.pipe?.send('Browser.close').catch(() => undefined);
    const timer = setTimeout(() => browser.kill('SIGKILL'), 3000);
    await ended;
    clearTimeout(timer);
  }

  private setDark(dark: boolean): void {
    if (dark === this.dark) return;
    this.dark = dark;
    this.onDarkMode?.(dark);
  }

  private async frameOf(window: ShellWindow): Promise<{ hints: WindowHints; id: number } | null> {
    const [hints, id] = await Promise.all([this.hints, this.frames.get(window)]);
    return hints && id ? { hints, id } : null;
  }

  /** Tells the window manager what the browser cannot, in the screen's pixels, and answers its number for the window. */
  private async dressFrame({ minimumSize, floating }: WindowOptions, known: ReadonlySet<number>): Promise<number | null> {
    const hints = await this.hints;
    const frame = await hints?.newWindowOf(this.browser?.pid ?? 0, known) ?? null;
    if (hints && frame !== null) {
      if (minimumSize) await hints.setMinimumSize(frame, minimumSize);
      if (floating) await hints.makeFloating(frame);
    }
    return frame;
  }

  private async openTarget({ background, size }: WindowOptions, startPage: string): Promise<Target> {
    const opened = new Promise<Target>((resolve) => { this.expected = resolve; });
    if (this.browser) {
      openAppWindow(this.browser, this.options.profile, startPage);
      return opened;
    }
    const { profile, className, environment, devtools, graphicsCard, scale, origin, permissions } = this.options;
    const browser = launchChromium({
      profile, className, environment, devtools, graphicsCard, scale, startPage, size, host: new URL(origin).hostname, port: this.origin.port,
      background: typeof background === 'string' ? background : undefined,
    });
    this.browser = browser;
    let complaints = '';
    browser.stderr?.setEncoding('utf8').on('data', (text: string) => { complaints = (complaints + text).slice(-LONGEST_COMPLAINT); });
    const failed = new Promise<never>((_, reject) => {
      browser.once('error', reject).once('close', (code) => {
        reject(new Error(`The window could not be opened: Chromium ended with code ${code}.\n${complaints}`.trim()));
        void this.ended([...this.windows.keys()]);
      });
    });
    failed.catch(() => undefined);
    const pipe = new DebugPipe(browser.stdio[3] as Writable, browser.stdio[4] as Readable);
    this.pipe = pipe;
    this.watch(pipe);
    await Promise.all([
      pipe.send('Target.setDiscoverTargets', { discover: true }),
      pipe.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true, filter: [{ type: 'page' }] }),
      this.admitPages(pipe),
      pipe.send('Browser.grantPermissions', { origin, permissions }),
      // Only the end of the process says why the pipe broke.
    ]).catch(() => failed);
    return Promise.race([failed, opened]);
  }

  private admitPages(pipe: DebugPipe): Promise<unknown> {
    return pipe.send('Storage.setCookies', { cookies: [this.origin.cookie] });
  }

  private watch(pipe: DebugPipe): void {
    pipe.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const { targetId } = targetInfo as { targetId: string };
      if (this.expected) {
        this.expected({ targetId, sessionId: String(sessionId) });
        this.expected = undefined;
      } else if (!this.windows.has(targetId)) {
        // Only the program opens windows.
        pipe.send('Target.closeTarget', { targetId }).catch(() => undefined);
      }
    });
    pipe.on('Target.targetDestroyed', ({ targetId }) => {
      void this.ended([String(targetId)]);
    });
    pipe.on('Target.targetCrashed', ({ targetId }) => {
      this.windows.get(String(targetId))?.crashed().catch(() => undefined);
    });
    pipe.on('Page.javascriptDialogOpening', ({ type }, sessionId) => {
      const window = [...this.windows.values()].find((candidate) => candidate.sessionId === sessionId);
      if (type === 'beforeunload') window?.objects().catch(() => undefined);
    });
  }

  /** These pages are gone, some of which may be windows. */
  private async ended(targetIds: readonly string[]): Promise<void> {
    const windows = targetIds.flatMap((id) => this.windows.get(id) ?? []);
    await Promise.all(windows.map((window) => window.ended()));
    for (const id of targetIds) this.windows.delete(id);
    if (windows.length > 0 && this.windows.size === 0) this.onAllClosed?.();
  }
}
