import { filmLength, seqOf } from '../../model/simple/lanes';
import { sendEditorEvent } from '../editing/events';
import { simpleStore } from '../store/simpleStore';
import { getPreview } from './preview';

export { getPreview };

const filmFrames = (): number => {
  const { project } = simpleStore.get();
  return project ? filmLength(seqOf(project)) : 0;
};

/** The frame from which the film would play: the playhead's, or the first when that stands at the end. */
export function playStart(): number {
  const { playhead } = simpleStore.get();
  return playhead >= filmFrames() - 1 ? 0 : playhead;
}

/** Plays from {@link playStart}. Pauses a film that plays. */
export function togglePlay(): void {
  const preview = getPreview();
  if (!preview) return;
  if (preview.isPlaying) {
    stopPlayback();
    return;
  }
  if (filmFrames() === 0) return;
  simpleStore.set({ playing: true });
  // An edit may make the film longer or shorter while it plays.
  const course = { start: playStart(), get end() { return filmFrames(); } };
  const playing = preview.play(course, (frame) => simpleStore.set({ playhead: frame }));
  // Nobody has stopped it: it is over, also where a busy computer dropped its last frames.
  const atEnd = () => { if (!preview.isPlaying && simpleStore.get().playing) simpleStore.set({ playhead: Math.max(0, filmFrames() - 1) }); };
  // Another playback may have begun when this one ends.
  void playing.then(atEnd).finally(() => { if (!preview.isPlaying) simpleStore.set({ playing: false }); });
}

export function stopPlayback(): void {
  const preview = getPreview();
  if (!preview?.isPlaying) return;
  preview.stop();
  simpleStore.set({ playing: false });
}

// Another film stands at its start, whatever the last one did.
simpleStore.whenOpened(stopPlayback);

/** Puts the playhead on a frame of the film. */
export function seek(frame: number): void {
  if (!simpleStore.get().project) return;
  stopPlayback();
  simpleStore.set({ playhead: Math.max(0, Math.min(Math.round(frame), filmFrames() - 1)) });
  sendEditorEvent('vyk:seek');
}

/** Puts the playhead on a frame of the film, and lets that moment be heard if the person wants it. */
export function scrubTo(frame: number): void {
  seek(frame);
  const { scrubSound, playhead } = simpleStore.get();
  if (scrubSound) void getPreview()?.scrubAudio(playhead);
}
