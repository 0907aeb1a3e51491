import type { CaptionCue } from '../../../../src/core/model/captions';
import type { Rational } from '../../../../src/core/time/rational';
import { createCue, unendedDuration } from './cue';
import type { Command } from './line21';
import { addReceived, receive, rowsOf } from './line21';

/** Words that come at a frame. */
export interface SentWords {
  time: number;
  words: readonly string[];
}

/**
 * Captions as a television shows them: each begins and ends with the frame of the word that shows or erases it. Where captions are shown
 * as they come, each run of words is one.
 */
export function receivedCaptions(runs: Iterable<readonly SentWords[]>, timebase: Rational): CaptionCue[] {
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
  const inTime = function* (run: readonly SentWords[]) {
    for (const sent of run) {
      time = sent.time;
      yield* sent.words;
    }
  };
  for (const run of runs) {
    for (const received of receive(inTime(run))) {
      addReceived(loaded, received.text ?? '');
      if (received.command) obey[received.command]();
    }
    if (isKept || !rowsOf(loaded)) continue;
    time = run[0]!.time;
    show();
  }
  // The end of a file that was cut short.
  if (rowsOf(loaded)) show();
  return cues;
}
