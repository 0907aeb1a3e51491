import { faultIn } from '../../bridge/faults';
import { invokeMain } from '../../bridge/invoke';

const LOOK_AGAIN_MS = 2000;

/** Those that are lost, and one of each folder: with that its disk would be gone, or somebody has renamed it. */
function worthALook(files: readonly string[], lost: ReadonlySet<string>): string[] {
  const folders = new Map(files.filter((path) => !lost.has(path)).map((path) => [path.replace(/[^\\/]*$/, ''), path]));
  return [...lost, ...folders.values()];
}

/**
 * Tells when a project's lost files are there again, or others have gone, as with a disk: the window may have been in front all the
 * time. Until the answer is called.
 */
export function watchFiles(files: () => readonly string[], lostNow: () => Iterable<string>, changed: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let ended = false;
  const look = async () => {
    const lost = new Set(lostNow());
    const paths = worthALook(files(), lost);
    const absent = paths.length > 0 ? await invokeMain<string[]>('media:missing', paths) : [];
    if (!ended && (absent.length !== lost.size || absent.some((path) => !lost.has(path)))) changed();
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
