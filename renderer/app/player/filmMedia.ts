import { SoundMixer } from '../../audio/soundMixer';
import { openMediaUrl } from '../../bridge/files';
import { SourceFrameCache } from '../../media/frames/sourceFrameCache';
import { forgetReaders } from '../../media/reading/mediaReaders';
import { soundReader } from '../../media/reading/soundService';
import { forgetSoundLevels } from '../../media/strips/soundLevels';
import { forgetThumbnails } from '../../media/strips/thumbnails';
import { simpleStore } from '../store/simpleStore';

/** The decoded pictures of the open film, for all that show it. Whoever shows one holds it. */
export const filmFrames = new SourceFrameCache(openMediaUrl);

/** The mixer of the open film, for all that play it. */
export const filmMixer = new SoundMixer(soundReader(openMediaUrl));

/** Forgets all that was read of files which have changed since. What is shown afterwards is read anew. */
export function forgetFilmMedia(): void {
  filmFrames.dispose();
  filmMixer.lookAgain();
  forgetReaders();
  forgetThumbnails();
  forgetSoundLevels();
}

// Both belong to the film and are emptied when it goes, before the next one is drawn; never when a player closes.
let { opening } = simpleStore;
simpleStore.subscribe(() => {
  if (simpleStore.opening === opening) return;
  ({ opening } = simpleStore);
  filmFrames.dispose();
  filmMixer.dispose();
});
