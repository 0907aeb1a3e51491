// Installs what the program needs on a fresh machine: npm packages from the lock file, and Debian programs by apt.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

export const ROOT = path.resolve(path.dirname(fileURLToPath(import.meta.url)), '..');

/** Program looked for on PATH, or a file as seen from a program's folder, and the Debian package that brings it. */
const TO_RUN = {
  chromium: 'chromium', ffmpeg: 'ffmpeg', ffprobe: 'ffmpeg', zenity: 'zenity', xclip: 'xclip', gio: 'libglib2.0-bin',
  // Captions from speech, photos of phones, and the list of screens to record.
  pocketsphinx_batch: 'pocketsphinx', '../share/pocketsphinx/model/en-us/en-us.lm.bin': 'pocketsphinx-en-us',
  'heif-convert': 'libheif-examples', xrandr: 'x11-xserver-utils',
  // Emoji in titles.
  '../share/fonts/truetype/noto/NotoColorEmoji.ttf': 'fonts-noto-color-emoji',
};
const TO_TEST = { Xvfb: 'xvfb', xdotool: 'xdotool' };

const onPath = (name) => (process.env.PATH ?? '').split(path.delimiter).some((folder) => existsSync(path.join(folder, name)));

export function checkNode() {
  const major = Number(process.versions.node.split('.')[0]);
  if (major >= 20) return;
  console.error(`Node 20 or newer is needed; this is ${process.version}.`);
  process.exit(1);
}

/** Runs `npm ci` when node_modules is missing or was installed from another lock file. */
export function installPackages() {
  const lock = createHash('sha256').update(readFileSync(path.join(ROOT, 'package-lock.json'))).digest('hex');
  const stamp = path.join(ROOT, 'node_modules', '.installed-from');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return;
  console.log('Installing packages …');
  const { status } = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], { cwd: ROOT, stdio: 'inherit' });
  if (status !== 0) {
    console.error('The packages could not be installed. The first start needs an internet connection.');
    process.exit(1);
  }
  writeFileSync(stamp, lock);
}

export function installPrograms({ test = false } = {}) {
  const needed = test ? { ...TO_RUN, ...TO_TEST } : TO_RUN;
  const missing = () => [...new Set(Object.entries(needed).filter(([name]) => !onPath(name)).map(([, name]) => name))];
  const packages = missing();
  if (packages.length === 0) return;
  if (process.getuid?.() === 0 && onPath('apt-get')) {
    console.log(`Installing ${packages.join(', ')} …`);
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    spawnSync('apt-get', ['update', '-qq'], { stdio: 'ignore', env });
    const install = (names) => spawnSync(
      'apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...names], { stdio: ['ignore', 'ignore', 'inherit'], env },
    );
    install(packages);
    // One package that this system doesn't have stops all others that come with it.
    for (const name of missing()) install([name]);
  }
  const still = missing();
  if (still.length === 0) return;
  console.error(`Please install what is missing: sudo apt-get install ${still.join(' ')}`);
  if (test || still.includes('chromium')) process.exit(1);
}
