import { X11Connection } from './connection';

/** What the browser cannot say about its windows, told to the window manager directly. */

/** Bits and places of WM_NORMAL_HINTS. */
const MINIMUM_SIZE = { flag: 1 << 4, width: 5, height: 6, fields: 18 } as const;
const REMOVE = 0;
const ADD = 1;
/** As a program's own wish, not a person's. */
const FROM_APPLICATION = 1;
const DECORATIONS = 2;
const FULL_SCREEN = '_NET_WM_STATE_FULLSCREEN';
/** Of the states in WM_CHANGE_STATE. */
const ICONIC = 3;

const waits = [0, 50, 100, 200, 400, 800];
const sleep = (milliseconds: number) => new Promise((resolve) => { setTimeout(resolve, milliseconds); });

export class WindowHints {
  private constructor(private readonly connection: X11Connection) {}

  /** Null where there is no X display, as on a pure Wayland desktop: windows then do without. */
  static async open(): Promise<WindowHints | null> {
    try {
      return new WindowHints(await X11Connection.open());
    } catch {
      return null;
    }
  }

  close(): void {
    this.connection.close();
  }

  /** The managed window of a process that is not among `known`. It may take a moment to appear. */
  async newWindowOf(pid: number, known: ReadonlySet<number> = new Set()): Promise<number | null> {
    for (const wait of waits) {
      await sleep(wait);
      for (const window of await this.connection.numbers(this.connection.root, '_NET_CLIENT_LIST')) {
        if (!known.has(window) && (await this.connection.numbers(window, '_NET_WM_PID'))[0] === pid) return window;
      }
    }
    return null;
  }

  async setMinimumSize(window: number, [width, height]: readonly [number, number]): Promise<void> {
    const found = await this.connection.numbers(window, 'WM_NORMAL_HINTS');
    const hints = Array.from({ length: MINIMUM_SIZE.fields }, (_, index) => found[index] ?? 0);
    hints[0]! |= MINIMUM_SIZE.flag;
    hints[MINIMUM_SIZE.width] = width;
    hints[MINIMUM_SIZE.height] = height;
    await this.connection.setNumbers(window, 'WM_NORMAL_HINTS', 'WM_SIZE_HINTS', hints);
  }

  /** Keeps a dialog above its window. */
  async setOwner(dialog: number, owner: number): Promise<void> {
    await this.connection.setNumbers(dialog, 'WM_TRANSIENT_FOR', 'WINDOW', [owner]);
    await this.changeStates(dialog, ADD, '_NET_WM_STATE_MODAL');
  }

  async minimize(window: number): Promise<void> {
    await this.connection.askManager(window, 'WM_CHANGE_STATE', [ICONIC]);
  }

  async setFullScreen(window: number, full: boolean): Promise<void> {
    await this.changeStates(window, full ? ADD : REMOVE, FULL_SCREEN);
  }

  async isFullScreen(window: number): Promise<boolean> {
    return (await this.connection.numbers(window, '_NET_WM_STATE')).includes(await this.connection.atom(FULL_SCREEN));
  }

  /** Without a frame, above all other windows, and not in the task bar. */
  async makeFloating(window: number): Promise<void> {
    await this.connection.setNumbers(window, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', [DECORATIONS, 0, 0, 0, 0]);
    await this.changeStates(window, ADD, '_NET_WM_STATE_ABOVE', '_NET_WM_STATE_STICKY');
    await this.changeStates(window, ADD, '_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER');
  }

  private async changeStates(window: number, action: number, first: string, second?: string): Promise<void> {
    const states = [await this.connection.atom(first), second ? await this.connection.atom(second) : 0];
    await this.connection.askManager(window, '_NET_WM_STATE', [action, ...states, FROM_APPLICATION]);
  }
}
