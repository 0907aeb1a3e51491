import { SoundMixer } from '../../audio/soundMixer';
import type { ReadSound } from '../../audio/types';
import { openMediaUrl } from '../../bridge/files';
import { SourceFrameCache } from '../../media/frames/sourceFrameCache';
import { forgetReaders } from '../../media/reading/mediaReaders';
import { soundReader } from '../../media/reading/soundService';
import { forgetSoundLevels } from '../../media/strips/soundLevels';
import { forgetThumbnails } from '../../media/strips/thumbnails';
import { host } from '../core/host/hostAdapter';
import { onNextProject } from '../core/store/edits';
import { forgetCameraCopies } from './playback/cameraCopies';

/** The decoded pictures of the open project, for all monitors and scopes. Whoever shows one holds it. */
export const projectFrames = new SourceFrameCache(openMediaUrl);

/** Reads the sound of files, for this editor's mixer. */
const readSound: ReadSound = soundReader(openMediaUrl);

/** The mixer of the open project, for all that is played and measured. Exports have one of their own. */
export const projectMixer = new SoundMixer(readSound);

/** Forgets all that was read of files, which may have changed. What is shown afterwards is read anew. */
export async function clearMediaCaches(): Promise<void> {
  projectFrames.dispose();
  projectMixer.lookAgain();
  forgetReaders();
  forgetThumbnails();
  forgetSoundLevels();
  forgetCameraCopies();
  await host.media.releaseDecoders();
}

// Pictures and sounds belong to the project and go with it, before the next one is drawn; never when a monitor closes.
onNextProject(() => {
  projectFrames.dispose();
  projectMixer.dispose();
});
