import { t } from '../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { frames, roleOf, seconds } from './clips';
import { filmLength, seqOf, textTracks } from './lanes';
import { textDoc } from './titles/simpleGraphic';
import { getText } from './titles/simpleText';
import { TEXT_STYLES } from './titles/textPresets';

/** `from`: what they were made of. */
export type ChaptersResult = { text: string; count: number; from: 'markers' | 'titles' } | { error: string };

interface Chapter {
  frame: number;
  name: string;
}

/** Seconds that a chapter lasts at least. */
const SHORTEST = 10;
const FEWEST = 3;

const GROUPS = new Map(TEXT_STYLES.map(({ name, group }) => [name, group]));

/** Where there are chapter markers, the others are notes of whoever cut the film. */
function markerChapters(project: Project): Chapter[] {
  const { markers } = seqOf(project);
  const meant = markers.filter(({ kind }) => kind === 'chapter');
  return (meant.length >= 2 ? meant : markers).flatMap(({ name, comment, start }) => {
    const text = (name || comment).trim();
    return text ? { frame: start, name: text } : [];
  });
}

/** Neither stickers nor what is being said. Where titles tell the chapters, lower thirds name whoever is seen in them. */
function titleChapters(project: Project): Chapter[] {
  const sequence = seqOf(project);
  const groupOf = (clip: Clip) => GROUPS.get(textDoc(project, clip)?.name ?? '');
  const written = textTracks(sequence).flatMap((track) => track.clips)
    .filter((clip) => roleOf(project, sequence, clip) === 'text' && groupOf(clip) !== 'caption');
  const titles = written.filter((clip) => groupOf(clip) !== 'lower');
  return (titles.length >= FEWEST ? titles : written).flatMap((clip) => {
    const name = (getText(project, clip)?.text ?? clip.name).split('\n')[0]!.trim();
    return name ? { frame: clip.start, name } : [];
  });
}

/** "4:05", or "1:04:05" from one hour on. */
function chapterTime(wholeSeconds: number): string {
  const two = (value: number) => String(value).padStart(2, '0');
  const [hours, minutes, rest] = [Math.floor(wholeSeconds / 3600), Math.floor(wholeSeconds / 60) % 60, wholeSeconds % 60];
  return hours > 0 ? `${hours}:${two(minutes)}:${two(rest)}` : `${minutes}:${two(rest)}`;
}

/** The film's chapters as video sites read them from a description, by its markers, else by its titles. */
export function youtubeChapters(project: Project): ChaptersResult {
  const sequence = seqOf(project);
  const markers = markerChapters(project);
  const from = markers.length >= 2 ? 'markers' : 'titles';
  const found = (from === 'markers' ? markers : titleChapters(project)).sort((a, b) => a.frame - b.frame);
  const [first] = found;
  if (!first) return { error: t('Add titles (or markers in Advanced mode) where chapters start.') };
  const shortest = frames(sequence, SHORTEST);
  if (first.frame >= shortest) found.unshift({ frame: 0, name: t('Intro') });
  else first.frame = 0;

  const chapters: Chapter[] = [];
  for (const chapter of found) {
    if (!chapters.length || chapter.frame >= chapters.at(-1)!.frame + shortest) chapters.push(chapter);
  }
  while (chapters.length > 1 && filmLength(sequence) < chapters.at(-1)!.frame + shortest) chapters.pop();
  if (chapters.length < FEWEST) return { error: t('YouTube needs at least three chapters of ten seconds or more.') };
  // The small part forgives what rates such as 29.97 lose in floating point.
  const lines = chapters.map(({ frame, name }) => `${chapterTime(Math.floor(seconds(sequence, frame) + 1e-6))} ${name}`);
  return { text: lines.join('\n'), count: chapters.length, from };
}
