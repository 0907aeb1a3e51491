import type { WebSocket } from 'ws';
import type { DebugPipe } from './debugPipe';
import type { HostMessage, PageMessage, PageRequest } from './messages';
import { HELD_FILES_KEY } from './messages';
import { decode, encode } from './wire';

/** Answers one request of a page. What it throws reaches the page as the error's message. */
export type Answer = (name: string, payload: unknown, from: ShellWindow) => unknown;

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

type Bounds = { windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen'; width?: number; height?: number; left?: number; top?: number };

/** One window with one page. */
export class ShellWindow {
  private socket?: WebSocket;
  private readonly unsent: (string | Uint8Array)[] = [];
  private readonly closing = new Set<() => void>();
  private mayClose = false;
  closed = false;

  /** Asked when the page objects to being closed; true closes it. Without it the page's objection is ignored. */
  confirmClose?: () => Promise<boolean>;

  constructor(
    private readonly pipe: DebugPipe,
    private readonly targetId: string,
    readonly sessionId: string,
    private readonly answer: Answer,
  ) {}

  onClosed(listener: () => void): void {
    this.closing.add(listener);
  }

  /** Sends a named event. It waits for the page when the page is still loading. */
  send(event: string, payload?: unknown): void {
    if (!this.closed) this.post({ event, payload });
  }

  minimize(): Promise<void> {
    return this.setBounds({ windowState: 'minimized' });
  }

  /** Brings the window back and forward. */
  async show(): Promise<void> {
    if ((await this.state()) === 'minimized') await this.setBounds({ windowState: 'normal' });
    await this.command('Page.bringToFront');
  }

  async toggleMaximized(): Promise<void> {
    await this.setBounds({ windowState: (await this.state()) === 'maximized' ? 'normal' : 'maximized' });
  }

  async isFullScreen(): Promise<boolean> {
    return (await this.state()) === 'fullscreen';
  }

  setFullScreen(full: boolean): Promise<void> {
    return this.setBounds({ windowState: full ? 'fullscreen' : 'normal' });
  }

  /** Closes the window. Unless `force` is set, a page with unsaved work is asked first. */
  async close({ force = false } = {}): Promise<void> {
    this.mayClose ||= force;
    await this.command('Page.close');
  }

  /** @internal Connects the page's socket; a page that loads again brings a new one. */
  connect(socket: WebSocket): void {
    this.socket?.close();
    this.socket = socket;
    for (const message of this.unsent.splice(0)) socket.send(message);
    socket.on('message', (data: Buffer | ArrayBuffer, isBinary: boolean) => {
      this.take(decode(isBinary ? data as ArrayBuffer : Buffer.from(data as ArrayBuffer).toString('utf8')) as PageMessage, socket);
    });
    socket.on('error', () => socket.terminate());
    socket.on('close', () => { if (this.socket === socket) this.socket = undefined; });
  }

  /** @internal The page does not want to go: its objection is set aside at once and the question asked instead. */
  async objects(): Promise<void> {
    const accept = this.mayClose || !this.confirmClose;
    await this.command('Page.handleJavaScriptDialog', { accept });
    if (!accept && await this.confirmClose?.()) await this.close({ force: true });
  }

  /** @internal */
  ended(): void {
    this.closed = true;
    this.socket?.terminate();
    for (const listener of this.closing) listener();
  }

  private command(method: string, params: Record<string, unknown> = {}): Promise<Record<string, unknown>> {
    return this.pipe.send(method, params, this.sessionId);
  }

  private async browserWindow(): Promise<{ windowId: number; bounds: Bounds }> {
    return await this.pipe.send('Browser.getWindowForTarget', { targetId: this.targetId }) as { windowId: number; bounds: Bounds };
  }

  private async state(): Promise<Bounds['windowState']> {
    return (await this.browserWindow()).bounds.windowState;
  }

  async setBounds(bounds: Bounds): Promise<void> {
    const { windowId, bounds: now } = await this.browserWindow();
    // The browser goes from one special state to another only through the normal one.
    if (bounds.windowState !== 'normal' && now.windowState !== 'normal' && bounds.windowState !== now.windowState) {
      await this.pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
    }
    await this.pipe.send('Browser.setWindowBounds', { windowId, bounds });
  }

  private post(message: HostMessage, socket = this.socket): void {
    const data = encode(message);
    if (socket) socket.send(data);
    else this.unsent.push(data);
  }

  private take(message: PageMessage, socket: WebSocket): void {
    if ('files' in message) {
      void this.pathsOf(message.files).then((paths) => this.post({ files: message.files, paths }, socket));
    } else {
      void this.reply(message, socket);
    }
  }

  private async reply({ request, name, payload }: PageRequest, socket: WebSocket): Promise<void> {
    try {
      this.post({ reply: request, result: await this.answer(name, payload, this) }, socket);
    } catch (error) {
      this.post({ reply: request, error: messageOf(error) }, socket);
    }
  }

  /** A page never learns where a file lies; the debugging pipe tells it for the files that the page holds. */
  private async pathsOf(held: number): Promise<string[]> {
    const paths: string[] = [];
    try {
      for (let index = 0; ; index++) {
        const expression = `globalThis.${HELD_FILES_KEY}.get(${Number(held)})?.[${index}]`;
        const { result } = await this.command('Runtime.evaluate', { expression }) as { result: { objectId?: string } };
        if (!result.objectId) return paths;
        const { path } = await this.command('DOM.getFileInfo', { objectId: result.objectId }) as { path: string };
        await this.command('Runtime.releaseObject', { objectId: result.objectId });
        paths.push(path);
      }
    } catch {
      return paths;
    }
  }
}
