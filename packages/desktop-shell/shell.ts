import type { ChildProcess } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { blankPage, launchChromium, openAppWindow } from './chromium';
import { DebugPipe } from './debugPipe';
import { START_KEY } from './messages';
import type { PageStart } from './messages';
import { PrivateOrigin } from './privateOrigin';
import type { Route } from './privateOrigin';
import { ShellWindow } from './shellWindow';
import type { Answer } from './shellWindow';

export interface ShellOptions {
  /** Such as "http://my-app.localhost". Values kept by the window belong to it, so it never changes. */
  origin: string;
  /** Folder of what the browser keeps. */
  profile: string;
  className: string;
  routes: readonly Route[];
  /** What pages of the origin may do, in the browser's words. Everything else is refused without a question. */
  permissions: readonly string[];
  /** A page wanted to leave the origin or to open a window: it stays, and this decides what else happens. */
  openExternal: (url: string) => void;
  devtools: boolean;
}

export interface WindowOptions {
  title: string;
  /** Path and fragment on the origin. */
  page: string;
  /** Colour of the window before its page is drawn, such as "#10142b". */
  background: string;
  size: readonly [width: number, height: number];
  /** The request names that the page may use. */
  requests: readonly string[];
  answer: Answer;
}

interface Target {
  targetId: string;
  type: string;
  url: string;
}

const colorOf = (hex: string) => {
  const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  return { r, g, b, a: 1 };
};

/** The platform under the program: one browser, its windows, and the private origin of their pages. */
export class DesktopShell {
  private readonly origin: PrivateOrigin;
  private readonly windows = new Map<string, ShellWindow>();
  /** Windows by the key that their page names when it connects. */
  private readonly byKey = new Map<string, ShellWindow>();
  private browser?: ChildProcess;
  private pipe?: DebugPipe;
  private expected?: (target: Target) => void;

  /** Called once the last window has closed or the browser has ended. */
  onAllClosed?: () => void;

  constructor(private readonly options: ShellOptions) {
    this.origin = new PrivateOrigin(options.origin, options.routes, (key, socket) => {
      const window = this.byKey.get(key);
      if (window) window.connect(socket);
      else socket.terminate();
    });
  }

  /** Opens a window; the first one starts the browser. */
  async openWindow(options: WindowOptions): Promise<ShellWindow> {
    const start: PageStart = {
      key: randomBytes(16).toString('hex'), platform: process.platform, requests: [...options.requests],
    };
    const target = await this.openBlank(options);
    const pipe = this.pipe!;
    const { sessionId } = await pipe.send('Target.attachToTarget', { targetId: target.targetId, flatten: true }) as { sessionId: string };
    const window = new ShellWindow(pipe, target.targetId, sessionId, options.answer);
    this.windows.set(target.targetId, window);
    this.byKey.set(start.key, window);
    window.onClosed(() => this.byKey.delete(start.key));
    // The pipe keeps the order, so these travel together.
    await Promise.all([
      pipe.send('Page.enable', {}, sessionId),
      pipe.send('Emulation.setDefaultBackgroundColorOverride', { color: colorOf(options.background) }, sessionId),
      pipe.send('Page.addScriptToEvaluateOnNewDocument', { source: `globalThis.${START_KEY}=${JSON.stringify(start)}` }, sessionId),
      pipe.send('Page.navigate', { url: `${this.options.origin}${options.page}` }, sessionId),
    ]);
    return window;
  }

  /** Ends the browser and everything that it shows. */
  async quit(): Promise<void> {
    this.origin.close();
    if (!this.browser || this.browser.exitCode !== null) return;
    const ended = once(this.browser, 'exit');
    this.pipe?.send('Browser.close').catch(() => undefined);
    const timer = setTimeout(() => this.browser?.kill('SIGKILL'), 3000);
    await ended;
    clearTimeout(timer);
  }

  private async openBlank(options: WindowOptions): Promise<Target> {
    const startPage = blankPage(options.title, options.background);
    const opened = new Promise<Target>((resolve) => { this.expected = resolve; });
    if (this.browser) {
      openAppWindow(this.options.profile, startPage);
      return opened;
    }
    await this.origin.listen();
    const { profile, className, devtools } = this.options;
    const browser = launchChromium({
      profile, className, devtools, startPage, size: options.size, host: new URL(this.options.origin).hostname, port: this.origin.port,
    });
    this.browser = browser;
    const failed = new Promise<never>((_, reject) => {
      browser.once('error', reject).once('exit', (code) => {
        reject(new Error(`The window could not be opened: Chromium ended with code ${code}.`));
        this.allClosed();
      });
    });
    failed.catch(() => undefined);
    this.pipe = new DebugPipe(browser.stdio[3] as Writable, browser.stdio[4] as Readable);
    this.watch(this.pipe);
    await Promise.race([failed, Promise.all([
      this.pipe.send('Target.setDiscoverTargets', { discover: true }),
      this.pipe.send('Storage.setCookies', { cookies: [this.origin.cookie] }),
      this.pipe.send('Browser.grantPermissions', { origin: this.options.origin, permissions: this.options.permissions }),
    ])]);
    return Promise.race([failed, opened]);
  }

  private watch(pipe: DebugPipe): void {
    pipe.on('Target.targetCreated', ({ targetInfo }) => {
      const target = targetInfo as Target;
      if (target.type !== 'page') return;
      if (this.expected && target.url.startsWith('data:')) {
        this.expected(target);
        this.expected = undefined;
      } else if (!this.windows.has(target.targetId)) {
        // A page opened a window of its own.
        this.options.openExternal(target.url);
        pipe.send('Target.closeTarget', { targetId: target.targetId }).catch(() => undefined);
      }
    });
    pipe.on('Target.targetDestroyed', ({ targetId }) => {
      const window = this.windows.get(String(targetId));
      this.windows.delete(String(targetId));
      window?.ended();
      if (this.windows.size === 0) this.allClosed();
    });
    pipe.on('Page.javascriptDialogOpening', ({ type }, sessionId) => {
      const window = [...this.windows.values()].find((candidate) => candidate.sessionId === sessionId);
      if (type === 'beforeunload') window?.objects().catch(() => undefined);
    });
  }

  private allClosed(): void {
    for (const window of this.windows.values()) window.ended();
    this.windows.clear();
    const { onAllClosed } = this;
    this.onAllClosed = undefined;
    onAllClosed?.();
  }
}
