import type { CaptionCue } from '../../../../src/core/model/captions';
import type { Rational } from '../../../../src/core/time/rational';
import { convertFrames, nominalFps, rational } from '../../../../src/core/time/rational';
import { framesToTimecode, parseTimecode } from '../../../../src/core/time/timecode';
import { createCue, unendedDuration } from './cue';
import type { Command } from './line21';
import { addReceived, inTurn, receive, rowsOf, sccCaptionWords } from './line21';

const TELEVISION = rational(30_000, 1001);

/** The rate of the file's timecode. Others read it as television's, which drifts from 23.976 and 30 by 3.6 s an hour. */
const fileRate = (timebase: Rational): Rational => (nominalFps(timebase) >= 30 || timebase.den > 1 ? TELEVISION : timebase);

export function writeScc(cues: readonly CaptionCue[], timebase: Rational, dropFrame = true): string {
  const rate = fileRate(timebase);
  const time = (frames: number) => framesToTimecode(convertFrames(frames, timebase, rate), rate, dropFrame);
  const lines = inTurn(cues).flatMap(({ start, duration, rows }, i, sorted) => {
    // Only one caption is shown at a time: erased any later, this one would take the next along.
    const end = Math.min(start + duration, sorted[i + 1]?.start ?? Infinity);
    return [`${time(start)}\t${sccCaptionWords(rows).join(' ')}`, '', `${time(end)}\t942c 942c`, ''];
  });
  return ['Scenarist_SCC V1.0', '', ...lines].join('\n');
}

const LINE = /^(\d\d:\d\d:\d\d([:;])(\d\d))[ \t](.*)/gm;

/** A caption begins and ends with the timecode of the line that shows or erases it. */
export function readScc(text: string, timebase: Rational): CaptionCue[] {
  const lines = Array.from(text.matchAll(LINE));
  // Only television drops frame numbers, and only its own go beyond those of the sequence.
  const isTelevision = lines.some(([, , separator, frame]) => separator === ';' || Number(frame) >= nominalFps(timebase));
  const rate = isTelevision ? TELEVISION : fileRate(timebase);
  const cues: CaptionCue[] = [];
  let shown: CaptionCue | undefined;
  let loaded: string[] = [];
  let isKept = false;
  let time = 0;
  const erase = () => {
    if (shown) shown.duration = Math.max(1, time - shown.start);
    shown = undefined;
  };
  const show = () => {
    erase();
    if (rowsOf(loaded)) cues.push(shown = createCue(time, time + unendedDuration(timebase), rowsOf(loaded)));
    loaded = [];
  };
  const obey: Record<Command, () => void> = {
    load: () => { isKept = true; },
    paint: () => { isKept = false; },
    show,
    eraseShown: erase,
    eraseLoaded: () => { loaded = []; },
  };
  for (const [, timecode, , , words] of lines) {
    time = convertFrames(parseTimecode(timecode!, rate), rate, timebase);
    for (const received of receive(words!.match(/\b[\da-f]{4}\b/gi) ?? [])) {
      addReceived(loaded, received.text ?? '');
      if (received.command) obey[received.command]();
    }
    if (!isKept && rowsOf(loaded)) show();
  }
  // The end of a file that was cut short.
  if (rowsOf(loaded)) show();
  return cues;
}
