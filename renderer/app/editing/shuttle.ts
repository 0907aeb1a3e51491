import { seconds } from '../../model/simple/clips';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { seek, stopPlayback, togglePlay } from '../player/transport';
import { simpleStore } from '../store/simpleStore';

const FASTEST = 4;

/** Frames a step, signed; 1 is normal playback. 0 when nothing runs that these keys began. */
let speed = 0;
let timer: ReturnType<typeof setInterval> | undefined;

function halt(): void {
  speed = 0;
  clearInterval(timer);
}

function run(): void {
  const { project: film, playhead: start } = simpleStore.get();
  if (!film) {
    halt();
    return;
  }
  let at = start;
  timer = setInterval(() => {
    const { project, playhead, playing } = simpleStore.get();
    const next = at + speed;
    // Whoever plays the film or moves the playhead meanwhile takes over.
    if (!project || playing || playhead !== at || next < 0 || next >= filmLength(seqOf(project))) {
      halt();
      return;
    }
    seek(next);
    at = next;
  }, seconds(seqOf(film), 1) * 1000);
}

/** The keys J and L: each press in one direction doubles the speed; the first L plays as usual, with sound. */
export function shuttle(direction: 1 | -1): void {
  if (speed === 1 && !simpleStore.get().playing) halt();
  speed = Math.sign(speed) === direction ? Math.max(-FASTEST, Math.min(FASTEST, speed * 2)) : direction;
  clearInterval(timer);
  stopPlayback();
  if (speed === 1) togglePlay();
  else run();
}

/** The key K. */
export function stopShuttle(): void {
  halt();
  stopPlayback();
}
