import { spawn } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { existsSync, mkdirSync, readlinkSync, unlinkSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import path from 'node:path';
import { blankThemeEnvironment } from './blankTheme';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'];

/** The browser that draws the window: the one that `CHROMIUM` names while it is there, else the first found on PATH. */
export function findChromium({ CHROMIUM: wanted = '', PATH = '' }: NodeJS.ProcessEnv = process.env): string {
  if (wanted.includes(path.sep) && existsSync(wanted)) return wanted;
  const folders = PATH.split(path.delimiter);
  for (const name of wanted ? [wanted, ...NAMES] : NAMES) {
    const folder = folders.find((candidate) => candidate && existsSync(path.join(candidate, name)));
    if (folder) return path.join(folder, name);
  }
  throw new Error('Chromium is needed to show the window. Install it with: sudo apt-get install chromium');
}

export interface ChromiumOptions {
  /** Folder of everything that the browser keeps. */
  profile: string;
  /** Window class, by which desktops match a window with its launcher. */
  className: string;
  environment?: Readonly<Record<string, string>>;
  /** `host` is reached at this local port, and no other host is reached at all. */
  host: string;
  port: number;
  size: readonly [width: number, height: number];
  /** Of the first window. */
  startPage: string;
  /** Of the first window; without it the browser takes the desktop's own colour. */
  background?: string;
  /** Lets other programs of this user attach to the page. */
  devtools: boolean;
  /** Without it the processor draws everything, as on a machine that has none. */
  graphicsCard: boolean;
  /** Pixels of the screen for one of a page's, in place of the desktop's own number. */
  scale?: number;
}

/** Where Linux shows a graphics card: the kernel's own drivers, the maker's, and that of Windows below it. */
const CARDS = ['/dev/dri', '/dev/nvidiactl', '/dev/dxg'];
/** Without one, the browser starts three programs for it, one after another, before it draws anything. */
const hasGraphicsCard = () => process.platform !== 'linux' || CARDS.some((device) => existsSync(device));

/** `--test-type` hides the bar about rarely used switches. Chromium's sandbox does not work for root. */
const QUIETLY: readonly string[] = ['--test-type', ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])];

function launchArguments({ profile, className, host, port, size, startPage, devtools, graphicsCard, scale }: ChromiumOptions): string[] {
  return [
    '--remote-debugging-pipe',
    ...(devtools ? ['--remote-debugging-port=0'] : []),
    `--user-data-dir=${profile}`,
    `--class=${className}`,
    `--app=${startPage}`,
    `--window-size=${size.join(',')}`,
    `--host-resolver-rules=MAP ${host} 127.0.0.1:${port}, MAP * ~NOTFOUND`,
    ...QUIETLY,
    '--no-first-run', '--no-default-browser-check', '--hide-crash-restore-bubble', '--password-store=basic',
    '--disable-background-networking', '--disable-component-update', '--disable-sync', '--disable-extensions',
    '--disable-pinch', '--overscroll-history-navigation=0', '--disable-features=Translate,MediaRouter,GlobalMediaControls',
    // Exports, autosaves and sound go on in a covered window.
    '--disable-background-timer-throttling', '--disable-renderer-backgrounding', '--disable-backgrounding-occluded-windows',
    '--autoplay-policy=no-user-gesture-required',
    // Without a graphics card, pages still draw with WebGL. "Unsafe" is meant for pages of strangers.
    '--enable-unsafe-swiftshader',
    // Else a graphics card that was reset twice, as by a computer that wakes up, draws nothing more for the page.
    '--disable-domain-blocking-for-3d-apis',
    ...(graphicsCard && hasGraphicsCard() ? [] : ['--disable-gpu']),
    ...(scale === undefined ? [] : [`--force-device-scale-factor=${scale}`]),
  ];
}

/** What has no switch: the desktop's own window frame, and no offers to fill in or keep what people type. */
const PREFERENCES = {
  browser: { custom_chrome_frame: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  credentials_enable_service: false,
};

/**
 * A browser that did not end by itself leaves its lock, "computer-process". Once the computer has another name, the next
 * browser would take it for one that still runs elsewhere, and only ask what to do.
 */
function removeForeignLock(profile: string): void {
  const lock = path.join(profile, 'SingletonLock');
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) unlinkSync(lock);
  } catch {
    // There is none.
  }
}

function prepareProfile(profile: string): void {
  removeForeignLock(profile);
  const preferences = path.join(profile, 'Default', 'Preferences');
  if (existsSync(preferences)) return;
  mkdirSync(path.dirname(preferences), { recursive: true, mode: 0o700 });
  writeFileSync(preferences, JSON.stringify(PREFERENCES));
}

/** Starts the browser with its debugging pipe as the streams 3 and 4. */
export function launchChromium(options: ChromiumOptions): ChildProcess {
  const { profile, background, environment } = options;
  prepareProfile(profile);
  const theme = background ? blankThemeEnvironment(path.join(profile, 'theme'), background) : {};
  return spawn(findChromium(), launchArguments(options), {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'], env: { ...process.env, ...theme, ...environment },
    // Control+C in a terminal ends every program there at once, but this one only after its page has put its work away.
    detached: true,
  });
}

/**
 * Opens one more app window in the browser that already runs with this profile. Should that end meanwhile, this would start another
 * one, which shows nothing and keeps the profile from the program's next start.
 */
export function openAppWindow(browser: ChildProcess, profile: string, startPage: string): void {
  const opener = spawn(findChromium(), [`--user-data-dir=${profile}`, `--app=${startPage}`, ...QUIETLY], { stdio: 'ignore' });
  const stop = () => { opener.kill(); };
  browser.once('exit', stop);
  opener.on('error', () => undefined).once('exit', () => browser.off('exit', stop)).unref();
}
