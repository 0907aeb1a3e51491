// Writes the licences of the open-source packages that the program brings along (dist/notices.txt).
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { ROOT } from './setup.mjs';

const INTRODUCTION = `Movri Video Editor uses the open-source packages below. It also calls programs of your system, which come
with their own licences in /usr/share/doc: Chromium, FFmpeg, PocketSphinx and libheif.`;

/** Texts of a package's licence files. */
function licencesIn(folder) {
  return readdirSync(folder).filter((name) => /^(licen[cs]e|notice|copying|ofl)/i.test(name)).sort()
    .map((name) => readFileSync(path.join(folder, name), 'utf8').trim());
}

export function writeNotices() {
  const { packages } = JSON.parse(readFileSync(path.join(ROOT, 'package-lock.json'), 'utf8'));
  const notices = Object.entries(packages)
    .filter(([place, { dev, devOptional }]) => place && !dev && !devOptional && existsSync(path.join(ROOT, place)))
    .map(([place, { version, license }]) => {
      const title = `${place.split('node_modules/').at(-1)} ${version} (${license ?? 'see below'})`;
      return [title, '-'.repeat(title.length), ...licencesIn(path.join(ROOT, place))].join('\n\n');
    });
  mkdirSync(path.join(ROOT, 'dist'), { recursive: true });
  writeFileSync(path.join(ROOT, 'dist', 'notices.txt'), `${[INTRODUCTION, ...notices].join('\n\n\n')}\n`);
}
