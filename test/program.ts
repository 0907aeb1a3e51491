import { execFileSync, spawn } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { chromium } from 'playwright-core';
import type { Browser, Page } from 'playwright-core';
import { WebSocket } from 'ws';
import { openScreen } from './screen';

/**
 * The whole program for tests: built, on a display and in a user-data folder of its own. Build it first; `npm test` does.
 *
 *     afterEach(closePrograms);
 *     const { page } = await startProgram();
 *     await page.getByRole('button', { name: 'New project' }).click();
 */

const ROOT = path.resolve(import.meta.dirname, '..');
const MAIN = path.join(ROOT, 'dist/main/main.js');
/** Milliseconds. On a busy machine things come late. */
const START_MS = 60_000;
const QUIT_MS = 30_000;
const SCREEN_MARGIN = 8;

export interface ProgramOptions {
  /** Paths and switches of the command line. */
  args?: readonly string[];
  /** Values for the settings file of a first start. */
  settings?: Readonly<Record<string, unknown>>;
  env?: Readonly<Record<string, string>>;
  /** Further switches for the browser, such as "--use-fake-device-for-media-stream". */
  browserArgs?: readonly string[];
  /** Another build of the main process. */
  main?: string;
  /** Of the window, which lies in the upper left corner: page and screen have the same coordinates. */
  size?: readonly [width: number, height: number];
}

/** Waits until `find` answers something other than null, undefined, false or an empty text, and answers it. */
export async function until<Found>(find: () => Found | Promise<Found>, what: string, milliseconds = START_MS): Promise<NonNullable<Found>> {
  for (const end = Date.now() + milliseconds; Date.now() < end;) {
    const found = await find();
    if (found) return found;
    await new Promise((wait) => { setTimeout(wait, 20); });
  }
  throw new Error(`Waited ${milliseconds / 1000} s in vain for ${what}.`);
}

async function end(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const ended = once(child, 'exit');
  child.kill('SIGTERM');
  const timer = setTimeout(() => child.kill('SIGKILL'), QUIT_MS);
  await ended;
  clearTimeout(timer);
}

const open = new Set<Program>();
// A test run that ends without `closePrograms` leaves nothing behind either.
process.on('exit', () => { for (const program of open) program.kill(); });

export class Program {
  readonly folder = mkdtempSync(path.join(tmpdir(), 'movri-program-'));
  readonly userData = path.join(this.folder, 'user-data');
  /** Home of the person who uses the program, with their Videos folder. */
  readonly home = path.join(this.folder, 'home');
  /** The editor's page. */
  page!: Page;
  /** Such as ":100". */
  display = '';
  private screen?: ChildProcess;
  private main?: ChildProcess;
  private browser?: Browser;
  private port = '';
  /** What the program wrote to its console. */
  output = '';
  /** Mistakes of the program's own that the page told of. A test that ends with any fails. */
  faults: string[] = [];

  constructor(private readonly options: ProgramOptions) {
    open.add(this);
  }

  /** Starts the program, also again after {@link quit}, with the same user data. */
  async start(args: readonly string[] = this.options.args ?? []): Promise<void> {
    if (!this.screen) await this.openScreen();
    const portFile = path.join(this.userData, 'window/DevToolsActivePort');
    rmSync(portFile, { force: true });
    const main = this.run(args);
    this.main = main;
    const port = await until(() => {
      if (main.exitCode !== null) throw new Error(`The program ended with code ${main.exitCode}:\n${this.output}`);
      return existsSync(portFile) ? readFileSync(portFile, 'utf8').split('\n')[0] : '';
    }, 'the window').catch((error: Error) => { throw new Error(`${error.message}\n${this.output}`); });
    this.port = port;
    await this.reattach();
    await this.place();
  }

  /** Leaves the program alone: while somebody watches, its browser copies whatever the page sends, such as pictures. */
  async detach(): Promise<void> {
    await this.browser?.close();
    // Playwright has each worker wait until it was seen. Once the page has answered it starts no more that do, and the last ones may go on.
    await this.release('page');
    // Busy ones answer when their work is done.
    void this.release('worker').catch(() => undefined);
  }

  /** Connects to the editor's page anew, as after a crash of the page. */
  async reattach(): Promise<void> {
    const deadline = Date.now() + START_MS;
    for (;;) {
      await this.browser?.close();
      this.browser = await chromium.connectOverCDP(`http://127.0.0.1:${this.port}`);
      try {
        this.page = await this.pageAt((url) => url.protocol === 'http:' && url.hash !== '#hud', START_MS / 6);
        break;
      } catch (error) {
        // Playwright never sees a page that was just starting anew when it connected.
        if (Date.now() > deadline) throw error;
      }
    }
    this.page.setDefaultTimeout(START_MS);
    // Playwright would pretend that the desktop is light.
    await this.page.emulateMedia({ colorScheme: null });
    // Without a listener, Playwright would let a page go that objects to being closed.
    this.page.on('dialog', () => undefined);
    this.page.on('pageerror', ({ message }) => { this.faults.push(message); });
  }

  /** The page of a window, once its address passes the test. */
  pageAt(matches: (url: URL) => boolean, milliseconds?: number): Promise<Page> {
    const pages = () => this.browser?.contexts().flatMap((context) => context.pages()) ?? [];
    return until(() => pages().find((page) => matches(new URL(page.url()))), 'the page', milliseconds);
  }

  /** One more start with the same user data, as from the file manager. Answers its exit code. */
  async startAgain(args: readonly string[]): Promise<number | null> {
    const [code] = await once(this.run(args), 'exit') as [number | null];
    return code;
  }

  /** Chooses files in a file input. Unlike Playwright's own function, it gives the page files with a path. */
  async chooseFiles(selector: string, files: readonly string[]): Promise<void> {
    const session = await this.page.context().newCDPSession(this.page);
    const { root } = await session.send('DOM.getDocument');
    const { nodeId } = await session.send('DOM.querySelector', { nodeId: root.nodeId, selector });
    await session.send('DOM.setFileInputFiles', { nodeId, files: [...files] });
    await session.detach();
  }

  /** Drops files on a point of the page, as from the file manager, with a quick hand: the pointer gets there as it lets go. */
  async dropFiles(x: number, y: number, files: readonly string[]): Promise<void> {
    // A page that isn't drawn yet takes no drops.
    await this.page.waitForFunction(() => document.querySelector('#root')?.childElementCount);
    const session = await this.page.context().newCDPSession(this.page);
    const data = { items: [], files: [...files], dragOperationsMask: 1 };
    await session.send('Input.dispatchDragEvent', { type: 'dragEnter', x: 1, y: 1, data });
    await session.send('Input.dispatchDragEvent', { type: 'drop', x, y, data });
    await session.detach();
  }

  /** Real keys and mouse, also for dialogs outside the page: `xdotool('key', 'Return')`. */
  xdotool(...args: readonly string[]): string {
    return execFileSync('xdotool', args, { env: this.environment, encoding: 'utf8', stdio: 'pipe', timeout: QUIT_MS }).trim();
  }

  /** The number of the visible window of a class, such as a dialog's "zenity", or an empty text. */
  findWindow(className: string): string {
    try {
      return this.xdotool('search', '--onlyvisible', '--class', className).split('\n').at(-1) ?? '';
    } catch {
      return '';
    }
  }

  /** A picture of the whole screen, dialogs and window frames included, as a PNG. */
  screenshot(file: string): void {
    execFileSync('import', ['-window', 'root', file], { env: this.environment });
  }

  /** Waits for the program to end by itself, as after its window was closed. */
  async ended(): Promise<number | null> {
    if (this.main?.exitCode === null) await once(this.main, 'exit');
    return this.main?.exitCode ?? null;
  }

  /** Kills the program as a crash or an impatient system does, and waits for its window to go too. */
  async crash(): Promise<void> {
    const browser = Number(readlinkSync(path.join(this.userData, 'window/SingletonLock')).split('-').at(-1));
    const gone = once(this.main!, 'exit');
    this.main!.kill('SIGKILL');
    await gone;
    await until(() => !existsSync(`/proc/${browser}`), 'the window to go');
  }

  /** Ends the program as a log-out does, which may tell it twice. Keeps its user data and its display. */
  async quit(): Promise<void> {
    await this.browser?.close().catch(() => undefined);
    const again = setTimeout(() => this.main?.kill('SIGHUP'), 500);
    if (this.main) await end(this.main);
    clearTimeout(again);
  }

  async close(): Promise<void> {
    if (!open.delete(this)) return;
    await this.quit();
    if (this.screen) await end(this.screen);
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }

  /** The last resort, when nobody can wait. */
  kill(): void {
    this.main?.kill('SIGTERM');
    this.screen?.kill('SIGTERM');
    rmSync(this.folder, { recursive: true, force: true });
  }

  private async release(type: string): Promise<void> {
    const targets = await (await fetch(`http://127.0.0.1:${this.port}/json/list`)).json() as { type: string; webSocketDebuggerUrl: string }[];
    await Promise.all(targets.filter((target) => target.type === type).map(async ({ webSocketDebuggerUrl }) => {
      // A worker that has ended meanwhile refuses.
      const socket = new WebSocket(webSocketDebuggerUrl).on('error', () => undefined).on('message', () => socket.close());
      socket.on('open', () => socket.send(JSON.stringify({ id: 1, method: 'Runtime.runIfWaitingForDebugger' })));
      await new Promise((closed) => { socket.on('close', closed); });
    }));
  }

  private get size(): readonly [width: number, height: number] {
    return this.options.size ?? [1440, 900];
  }

  private async place(): Promise<void> {
    const [width, height] = this.size;
    const session = await this.page.context().newCDPSession(this.page);
    const { windowId } = await session.send('Browser.getWindowForTarget');
    await session.send('Browser.setWindowBounds', { windowId, bounds: { left: 0, top: 0, width, height } });
    await session.detach();
    await this.page.waitForFunction(([w, h]) => innerWidth === w && innerHeight === h, [width, height]);
  }

  private get environment(): NodeJS.ProcessEnv {
    const { WAYLAND_DISPLAY: _, ...inherited } = process.env;
    return {
      ...inherited, HOME: this.home, XDG_CONFIG_HOME: '', DISPLAY: this.display, MOVRI_USER_DATA: this.userData, MOVRI_DEVTOOLS: '1',
      LANG: 'C.UTF-8', LC_ALL: 'C.UTF-8', ...this.options.env,
    };
  }

  private run(args: readonly string[]): ChildProcess {
    const child = spawn(process.execPath, [this.options.main ?? MAIN, ...args], { env: { ...this.environment, ...this.browserWrapper() }, stdio: ['ignore', 'pipe', 'pipe'] });
    for (const stream of [child.stdout, child.stderr]) stream.setEncoding('utf8').on('data', (text: string) => { this.output += text; });
    return child;
  }

  private browserWrapper(): Record<string, string> {
    const { browserArgs = [] } = this.options;
    if (browserArgs.length === 0) return {};
    const wrapper = path.join(this.folder, 'chromium');
    writeFileSync(wrapper, `#!/bin/sh\nexec "${process.env.CHROMIUM ?? 'chromium'}" ${browserArgs.map((arg) => `'${arg}'`).join(' ')} "$@"\n`);
    chmodSync(wrapper, 0o755);
    return { CHROMIUM: wrapper };
  }

  private async openScreen(): Promise<void> {
    if (!existsSync(MAIN)) throw new Error('The program is not built. Run: npm run build');
    for (const folder of [this.userData, this.home]) mkdirSync(folder, { recursive: true });
    if (this.options.settings) {
      writeFileSync(path.join(this.userData, 'settings.json'), JSON.stringify({ $version: 1, values: this.options.settings }));
    }
    // A window as large as the screen would count as full screen.
    const [width, height] = this.size;
    const { display, process: screen } = await openScreen(width + SCREEN_MARGIN, height + SCREEN_MARGIN);
    this.screen = screen;
    this.display = display;
  }
}

export async function startProgram(options: ProgramOptions = {}): Promise<Program> {
  const program = new Program(options);
  await program.start();
  return program;
}

/** Ends every program that is still open, also when a test failed. Fails by what they reported. */
export async function closePrograms(): Promise<void> {
  const programs = [...open];
  await Promise.all(programs.map((program) => program.close()));
  const faults = programs.flatMap((program) => program.faults);
  if (faults.length > 0) throw new Error(`The program reported faults:\n${[...new Set(faults)].join('\n')}`);
}
