import { faultIn } from '../../bridge/faults';
import { invokeMain } from '../../bridge/invoke';

const LOOK_AGAIN_MS = 2000;

/**
 * Tells when a lost file is there again, as after somebody connected its disk: the window may have been in front all the
 * time. Looks only while files are lost, until the answer is called.
 */
export function followReturningFiles(lost: () => readonly string[], found: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let ended = false;
  const look = async () => {
    const paths = lost();
    if (paths.length === 0) return;
    const absent = await invokeMain<string[]>('media:missing', paths);
    if (!ended && absent.length < paths.length) found();
  };
  // A disk that is slow to answer is asked once at a time.
  const wait = () => {
    if (!ended) timer = setTimeout(() => void look().catch(faultIn('Looking for missing files')).then(wait), LOOK_AGAIN_MS);
  };
  wait();
  return () => {
    ended = true;
    clearTimeout(timer);
  };
}
