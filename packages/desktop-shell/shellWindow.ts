import { once } from 'node:events';
import type { WebSocket } from 'ws';
import type { DebugPipe } from './debugPipe';
import type { HostMessage, PageMessage, PageRequest } from './messages';
import { HELD_FILES_KEY } from './messages';
import { encode, valuesFrom } from './wire';
import type { WindowHints } from './x11/windowHints';

/** Answers one request of a page. What it throws reaches the page as the error's message. */
export type Answer = (name: string, payload: unknown, from: ShellWindow) => unknown;

/** What a window needs of the shell around it. */
export interface WindowHost {
  pipe: DebugPipe;
  openExternal: (url: string) => void;
  systemTheme: (dark: boolean) => void;
  /** Lets pages in, also after the browser forgot by what they are known. */
  admit: () => Promise<unknown>;
  /** The window as its manager knows it, or null where there is none that could be asked. */
  frame: () => Promise<{ hints: WindowHints; id: number } | null>;
}

interface Bounds {
  windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
  left?: number;
  top?: number;
  width?: number;
  height?: number;
}

const CRASH_PAUSE_MS = 10_000;
const LAST_WORDS_MS = 1000;
const ADMIT_MS = 250;

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** "#10142b" as the browser takes it. */
function colorOf(hex: string): Record<string, number> {
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  return { r, g, b, a: 1 };
}

/** One window with one page. */
export class ShellWindow {
  private socket?: WebSocket;
  private readonly unsent: (string | Uint8Array)[] = [];
  private readonly closedListeners = new Set<() => void>();
  private readonly leavingListeners = new Set<() => void>();
  private forced = false;
  private confirmed = false;
  private asking = false;
  private dialogs = 0;
  private lastCrash = 0;
  private nextPlace?: { left: number; top: number };
  private ending?: Promise<void>;
  closed = false;

  /**
   * Asked when the page objects to being closed; true closes it all the same. Without it no page can object. `must`: it closes whatever
   * is answered, but not before: what a page says at last is lost on its way when the page goes. It goes on, and may speak, while it is
   * `refused`; nothing closes it before that has ended.
   */
  confirmClose?: (must: boolean, refused: Promise<unknown>) => Promise<boolean>;
  /** Called when the page's process is gone, before it starts again. */
  onCrashed?: () => void;

  constructor(
    private readonly host: WindowHost,
    private readonly targetId: string,
    readonly sessionId: string,
    private readonly answer: Answer,
  ) {}

  onClosed(listener: () => void): void {
    this.closedListeners.add(listener);
  }

  /** Hears when the page ends or loads again: what it was asked is never answered. */
  onPageLeft(listener: () => void): void {
    this.leavingListeners.add(listener);
  }

  /** Sends a named event. Events arrive in order, and wait for a page that is still loading. */
  send(event: string, payload?: unknown): void {
    if (!this.closed) this.post({ event, payload });
  }

  /** The window manager brings a maximized window back as such; the browser itself would first make it a normal one. */
  async minimize(): Promise<void> {
    const frame = await this.host.frame();
    if (frame) await frame.hints.minimize(frame.id);
    else await this.setBounds({ windowState: 'minimized' });
  }

  /** Brings the window back from the task bar and forward. */
  async show(): Promise<void> {
    if ((await this.state()) === 'minimized') await this.setBounds({ windowState: 'normal' });
    await this.command('Page.bringToFront');
  }

  async toggleMaximized(): Promise<void> {
    await this.setBounds({ windowState: (await this.state()) === 'maximized' ? 'normal' : 'maximized' });
  }

  async isFullScreen(): Promise<boolean> {
    const frame = await this.host.frame();
    return frame ? frame.hints.isFullScreen(frame.id) : (await this.state()) === 'fullscreen';
  }

  /** The window manager does it in silence; the browser itself would write over the page how to leave. */
  async setFullScreen(full: boolean): Promise<void> {
    const frame = await this.host.frame();
    if (frame) await frame.hints.setFullScreen(frame.id, full);
    else await this.setBounds({ windowState: full ? 'fullscreen' : 'normal' });
  }

  /** Changes size, place or state, in the desktop's units. */
  async setBounds(bounds: Bounds): Promise<void> {
    const { windowId, bounds: now } = await this.browserWindow();
    const { windowState = 'normal' } = bounds;
    if (windowState === now.windowState && Object.keys(bounds).length === 1) return;
    // The browser goes from one special state to another only through the normal one.
    if (windowState !== 'normal' && now.windowState !== 'normal') {
      await this.host.pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
    }
    await this.host.pipe.send('Browser.setWindowBounds', { windowId, bounds });
  }

  setTitle(title: string): Promise<void> {
    return this.evaluate(`document.title = ${JSON.stringify(title)}`).then(() => undefined);
  }

  /** The colour behind the page, seen while it loads and while the window grows. */
  async setBackground(color: string): Promise<void> {
    await this.command('Emulation.setDefaultBackgroundColorOverride', { color: colorOf(color) });
  }

  /** Asks with the browser's own box, for when the desktop has none. Its buttons say "OK" and "Cancel". */
  async confirm(text: string): Promise<boolean> {
    return (await this.evaluate(`confirm(${JSON.stringify(text)})`)).value === true;
  }

  /** Takes no input until the answered function is called: a dialog is open. Several may be. */
  block(): () => void {
    const tell = () => this.command('Input.setIgnoreInputEvents', { ignore: this.dialogs > 0 }).catch(() => undefined);
    this.dialogs++;
    void tell();
    return () => {
      this.dialogs--;
      void tell();
    };
  }

  /** Closes the window. Unless `force` is set, a page with unsaved work may object. */
  async close({ force = false } = {}): Promise<void> {
    this.forced ||= force;
    if (!this.closed) await this.command('Page.close');
  }

  /** @internal Before the page loads, which then connects its socket. */
  async prepare(startScript: string, background: string): Promise<void> {
    // The pipe keeps the order, so these travel together.
    await Promise.all([
      this.command('Page.enable'),
      this.setBackground(background),
      this.command('Page.addScriptToEvaluateOnNewDocument', { source: startScript }),
    ]);
  }

  /** @internal Takes the page's socket. A page that loads again brings a new one, as does one whose socket was lost. */
  connect(socket: WebSocket): void {
    this.socket?.close();
    this.socket = socket;
    for (const message of this.unsent.splice(0)) socket.send(message);
    const take = valuesFrom((message) => this.take(message as PageMessage, socket));
    socket.on('message', (data: ArrayBuffer, isBinary: boolean) => take(isBinary ? data : Buffer.from(data).toString('utf8')));
    socket.on('error', () => socket.terminate());
    socket.on('close', () => {
      if (this.socket === socket) {
        this.socket = undefined;
        void this.admitAgain();
      }
      for (const listener of this.leavingListeners) listener();
    });
    // The browser lets no page object to being closed before someone has touched it.
    this.command('Runtime.evaluate', { expression: '', userGesture: true }).catch(() => undefined);
  }

  /** @internal The page objects to being closed. It stays as it is while the person is asked. */
  async objects(): Promise<void> {
    const settle = (accept: boolean) => this.command('Page.handleJavaScriptDialog', { accept });
    if (this.confirmed || !this.confirmClose) return void await settle(true);
    // Only whoever ends the program goes on without the person's answer.
    if (this.asking) return void await settle(this.forced);
    this.asking = true;
    try {
      // Until the page has taken the refusal, the browser would forget another wish to close it.
      const refused = settle(false).then(() => this.evaluate(''));
      this.confirmed = await this.confirmClose(this.forced, refused) || this.forced;
      if (this.confirmed) await this.close();
    } finally {
      this.asking = false;
    }
  }

  /** @internal The page's process is gone. It starts again, unless it just did: then the browser's own page offers it. */
  async crashed(): Promise<void> {
    this.onCrashed?.();
    const again = Date.now() - this.lastCrash > CRASH_PAUSE_MS;
    this.lastCrash = Date.now();
    if (again) await this.command('Page.reload');
  }

  /** @internal The page is gone. What it said at last, such as unsaved work, is still taken. */
  ended(): Promise<void> {
    return this.ending ??= this.end();
  }

  /** @internal */
  async evaluate(expression: string): Promise<{ value?: unknown; objectId?: string }> {
    return (await this.command('Runtime.evaluate', { expression })).result as { value?: unknown; objectId?: string };
  }

  /** Until the page is back. While the browser's network starts anew, this may be lost, and never answered. */
  private async admitAgain(): Promise<void> {
    while (!this.socket && !this.closed) {
      this.host.admit().catch(() => undefined);
      await new Promise((pause) => { setTimeout(pause, ADMIT_MS).unref(); });
    }
  }

  private async end(): Promise<void> {
    this.closed = true;
    const { socket } = this;
    if (socket) {
      const timer = setTimeout(() => socket.terminate(), LAST_WORDS_MS);
      await once(socket, 'close');
      clearTimeout(timer);
    }
    for (const listener of this.closedListeners) listener();
  }

  private command(method: string, params: Record<string, unknown> = {}): Promise<Record<string, unknown>> {
    return this.host.pipe.send(method, params, this.sessionId);
  }

  private async browserWindow(): Promise<{ windowId: number; bounds: Bounds }> {
    const answer = await this.host.pipe.send('Browser.getWindowForTarget', { targetId: this.targetId });
    return answer as unknown as { windowId: number; bounds: Bounds };
  }

  private async state(): Promise<Bounds['windowState']> {
    return (await this.browserWindow()).bounds.windowState;
  }

  /** Follows a drag: while one move is under way, only the latest of the next ones counts. */
  private async moveTo(place: { left: number; top: number }): Promise<void> {
    const moving = this.nextPlace !== undefined;
    this.nextPlace = place;
    if (moving) return;
    try {
      for (let next = place, last; next !== last; next = this.nextPlace) {
        await this.setBounds(next);
        last = next;
      }
    } finally {
      this.nextPlace = undefined;
    }
  }

  private post(message: HostMessage, socket = this.socket): void {
    const messages = encode(message);
    if (socket) for (const each of messages) socket.send(each);
    else this.unsent.push(...messages);
  }

  private take(message: PageMessage, socket: WebSocket): void {
    if ('request' in message) {
      void this.reply(message, socket);
    } else if ('files' in message) {
      void this.pathsOf(message.files).then((paths) => this.post({ files: message.files, paths }, socket));
    } else if ('external' in message) {
      this.host.openExternal(message.external);
    } else if ('left' in message) {
      void this.moveTo({ left: message.left, top: message.top }).catch(() => undefined);
    } else if ('paste' in message) {
      void this.command('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: ['paste'] }).catch(() => undefined);
    } else {
      this.host.systemTheme(message.dark);
    }
  }

  private async reply({ request, name, payload }: PageRequest, socket: WebSocket): Promise<void> {
    try {
      this.post({ reply: request, result: await this.answer(name, payload, this) }, socket);
    } catch (error) {
      this.post({ reply: request, error: messageOf(error) }, socket);
    }
  }

  /** A page never learns where a file lies; the debugging pipe tells it of the files that the page holds. */
  private async pathsOf(held: number): Promise<string[]> {
    const paths: string[] = [];
    try {
      for (;;) {
        const { objectId } = await this.evaluate(`globalThis.${HELD_FILES_KEY}.get(${Number(held)})?.[${paths.length}]`);
        if (!objectId) break;
        paths.push(String((await this.command('DOM.getFileInfo', { objectId })).path));
        await this.command('Runtime.releaseObject', { objectId });
      }
    } catch {
      // The page is gone, and with it whoever asked.
    }
    return paths;
  }
}
