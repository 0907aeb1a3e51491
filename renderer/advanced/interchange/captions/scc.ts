import type { CaptionCue } from '../../../../src/core/model/captions';
import type { Rational } from '../../../../src/core/time/rational';
import { convertFrames, nominalFps, rational } from '../../../../src/core/time/rational';
import { framesToTimecode, parseTimecode } from '../../../../src/core/time/timecode';
import { inTurn, sccCaptionWords } from './line21';
import { receivedCaptions } from './received';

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
  return receivedCaptions(lines.map(([, timecode, , , words]) => [{
    time: convertFrames(parseTimecode(timecode!, rate), rate, timebase), words: words!.match(/\b[\da-f]{4}\b/gi) ?? [],
  }]), timebase);
}
