import { execFileSync } from 'node:child_process';
import type { CaptionScreen } from '@svta/cml-608';
import { Cta608Parser, SccParser } from '@svta/cml-608';
import imscDoc from 'imsc/src/main/js/doc.js';
import type { ShownNode } from 'imsc/src/main/js/isd.js';
import imscISD from 'imsc/src/main/js/isd.js';
import type { VttNode } from 'webvtt-parser';
import webvtt from 'webvtt-parser';
import entities from 'webvtt-parser/html-entities.json';

/** A caption as another program shows it. */
export interface ShownCaption {
  /** Seconds. */
  start: number;
  end: number;
  text: string;
}

/** The captions of a text as FFmpeg writes them in another format. */
export const throughFfmpeg = (text: string, from: string, to: string): string =>
  execFileSync('ffmpeg', ['-v', 'error', '-f', from, '-i', '-', '-f', to, '-'], { input: text, encoding: 'utf8' });

/** Reads WebVTT as its standard says, and fails at the first mistake in the file. */
export function strictVtt(text: string): ShownCaption[] {
  const { cues, errors } = new webvtt.WebVTTParser(entities).parse(text, 'subtitles');
  if (errors[0]) throw new Error(`line ${errors[0].line}: ${errors[0].message}`);
  const words = ({ value, children = [] }: VttNode): string => value ?? children.map(words).join('');
  return cues.map(({ startTime, endTime, tree }) => ({ start: startTime, end: endTime, text: words(tree) }));
}

/** Reads Timed Text whose time base is "media", and fails at the first mistake in the file. */
export function strictTtml(text: string): ShownCaption[] {
  const fail = (message: string) => {
    // Sizes in pixels are Timed Text, but not of the profile that this reader is made for.
    if (!message.includes('fontSize')) throw new Error(message);
  };
  const reporter = { warn: fail, error: fail, fatal: fail };
  const document = imscDoc.fromXML(text, reporter);
  const words = ({ kind, text: own, contents = [] }: ShownNode): string =>
    (kind === 'br' ? '\n' : own ?? contents.map(words).join(''));
  const times = document.getMediaTimeEvents();
  return times.map((start, i) => (
    { start, end: times[i + 1] ?? Infinity, text: words(imscISD.generateISD(document, start, reporter)) }
  )).filter((caption) => caption.text);
}

/** Follows line 21 as a television does, which shows a caption only once all its words came. Drop-frame timecode only. */
export function strictScc(text: string): ShownCaption[] {
  const captions: ShownCaption[] = [];
  const channel = {
    newCue: (start: number, end: number, screen: CaptionScreen) => captions.push({ start, end, text: screen.getDisplayText() }),
  };
  new SccParser(new Cta608Parser(1, channel, null)).parse(text);
  return captions;
}
