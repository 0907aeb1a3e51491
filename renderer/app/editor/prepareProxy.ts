import { t } from '../../../packages/app-core/i18n/translator';
import type { MediaInfo } from '../../../src/core/model/media';
import type { ProjectItem } from '../../../src/core/model/project';
import { baseName } from '../../bridge/files';
import { hostErrorMessage } from '../../bridge/host';
import { invokeMain } from '../../bridge/invoke';
import { runMediaJob } from '../../bridge/mediaJob';
import { keepReadyCopy, playFrom, takeReadyCopies } from '../../media/reading/readyCopies';
import { isForeignPhoto, isStill } from '../../model/media/media';
import { applyEdit } from '../../model/store/edit';
import { createStore } from '../../model/store/store';
import { keepText, keptText } from '../store/kept';
import { simpleStore } from '../store/simpleStore';

/** Lines of the largest picture that the preview plays smoothly, counted on its shorter side: one that a phone filmed upright is no larger. */
const MOST_LINES = 2160;
const linesOf = ({ video }: MediaInfo): number => (video ? Math.min(video.width, video.height) : 0);

export interface FileToPrepare {
  path: string;
  name: string;
  /** "codec": the window can't decode it. */
  reason: 'codec' | 'size';
}

/**
 * Media that is hard to edit and has no editing copy yet; one entry for each file. Photos come first: they take a moment and are dark
 * until then, while films can be seen. Then comes what is `placed` in the film: the rest of its rushes may take hours.
 */
export function filesToPrepare(items: Readonly<Record<string, ProjectItem>>, placed: ReadonlySet<string> = new Set()): FileToPrepare[] {
  const files = new Map<string, FileToPrepare>();
  const all = Object.values(items);
  for (const item of [...all.filter(({ id }) => placed.has(id)), ...all]) {
    const { name, media, proxyPath } = item;
    if (!media || proxyPath || files.has(media.path)) continue;
    const undecodable = media.decodable === false;
    // A photo is read once, however large it is.
    if (undecodable || (!isStill(item) && linesOf(media) > MOST_LINES)) {
      files.set(media.path, { path: media.path, name, reason: undecodable ? 'codec' : 'size' });
    }
  }
  return [...files.values()].sort((one, other) => Number(isForeignPhoto(other.path)) - Number(isForeignPhoto(one.path)));
}

interface Preparing {
  /** The files whose copies are being made or wait for their turn. */
  paths: readonly string[];
  /** The share of the first one that is done, 0 to 1. */
  done: number;
}

/** Each keeps little more than one processor busy; a film takes all of them. */
const PHOTOS_AT_ONCE = 4;

export const preparing = createStore<Preparing>({ paths: [], done: 0 });
/** What was begun last in each of so many places. */
let places = Array.from({ length: PHOTOS_AT_ONCE }, () => Promise.resolve());

/** Makes a light copy for editing, of each file once: of some photos at a time, and of films one after the other. */
export function prepareProxy(file: FileToPrepare): Promise<void> {
  const { paths } = preparing.get();
  if (paths.includes(file.path)) return Promise.resolve();
  preparing.set({ paths: [...paths, file.path] });
  const [next, ...others] = places;
  const isPhoto = isForeignPhoto(file.path);
  const done = Promise.all(isPhoto ? [next] : places).then(() => prepare(file))
    .finally(() => preparing.set({ paths: preparing.get().paths.filter((path) => path !== file.path), done: 0 }));
  places = isPhoto ? [...others, done] : places.map(() => done);
  return done;
}

/** Nobody edits anything now, so there is no step to undo. */
function takeLateCopies(): void {
  const open = simpleStore.get().project;
  if (!open) return;
  takeReadyCopies(open, (edit) => {
    const project = applyEdit(open, edit);
    if (project) simpleStore.set({ project });
  });
}
simpleStore.whenOpened(takeLateCopies);

async function makeCopy(path: string): Promise<string> {
  const folder = await invokeMain<string>('project:proxyDir');
  const { output } = await runMediaJob({
    input: path,
    output: `${folder}${folder.includes('\\') ? '\\' : '/'}${baseName(path).replace(/\.[^.]*$/, '')}.movri-proxy.webm`,
    video: { encoder: 'libvpx-vp9', quality: 34, maxHeight: 720 },
    audio: { encoder: 'libopus', bitrateKbps: 128 },
  }, (done) => preparing.set({ done }));
  return output;
}

/**
 * The copy of a file. One that was made for another film serves this one too, as long as the file hasn't changed. Nothing when another
 * was put in the file's place meanwhile: the copy shows the old one.
 */
async function copyOf(path: string): Promise<string | undefined> {
  // Fingerprints won't do: two renders of a length that begin and end in black may share theirs.
  const keyOf = async () => `vyk.copy ${await invokeMain<string>('sx:media.stamp', [path])}`;
  const key = await keyOf();
  const earlier = keptText(key);
  if (earlier && (await invokeMain<string[]>('media:missing', [earlier])).length === 0) return earlier;
  const copy = await makeCopy(path);
  if (await keyOf() !== key) return undefined;
  keepText(key, copy);
  return copy;
}

async function prepare({ path, name }: FileToPrepare): Promise<void> {
  const { opening } = simpleStore;
  try {
    const output = await copyOf(path);
    // The file is offered again.
    if (output === undefined) return;
    // It comes while somebody works: their next undo means their own last step.
    if (simpleStore.opening !== opening || !simpleStore.adjust(playFrom(new Map([[path, output]])))) {
      keepReadyCopy(path, output);
      takeLateCopies();
      return;
    }
    simpleStore.toast('info', t('{name} is ready to edit.', { name }));
  } catch (error) {
    simpleStore.toast('error', t('{name} could not be prepared: {reason}', { name, reason: hostErrorMessage(error) }));
  }
}
