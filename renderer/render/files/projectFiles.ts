import { LARGEST_LOOK_FILE } from '../../../src/core/color/lookFile';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { FrameGraph } from '../../../src/core/model/frameGraph';
import { evalStringParam } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import { reportMistake } from '../../bridge/faults';
import { drawnSides } from '../../model/frameGraph/sides';
import { isForeignPhoto } from '../../model/media/media';
import { pictureFiles } from '../../model/titles/pictures';
import { lutFile, registerLutFile } from './lutFiles';
import { hasMatte, matteReady, openMatte } from './mattes';

/** Answers the address under which the window can fetch a file. */
export type FileAddress = (path: string) => Promise<string>;

/**
 * Every effect that a project draws: those of its items and of its clips. Lists of effects that are `known` are left out, and
 * frozen ones, which don't change, get known.
 */
export function* videoEffectsOf(project: Project, known?: WeakSet<readonly EffectInstance[]>): Generator<EffectInstance> {
  for (const item of Object.values(project.items)) yield* item.masterEffects ?? [];
  for (const sequence of Object.values(project.sequences)) {
    for (const track of sequence.videoTracks) {
      for (const { effects } of track.clips) {
        if (known?.has(effects)) continue;
        if (Object.isFrozen(effects)) known?.add(effects);
        yield* effects;
      }
    }
  }
}

/** The colour table files that a grade's settings name. */
export function lutPathsOf({ effectId, params }: EffectInstance): string[] {
  if (effectId !== 'ruzudod') return [];
  const chosen = (choice: string, file: string) =>
    (evalStringParam(params[choice]) === 'custom' ? [evalStringParam(params[file])].filter(Boolean) : []);
  return [...chosen('inputLUT', 'inputLUTFile'), ...chosen('look', 'lookFile')];
}

/** The recorded rooms that a project's sounds are put into: on clips, tracks, submixes and the master. */
function impulsesOf({ sequences }: Project): string[] {
  const effects = Object.values(sequences).flatMap(({ audioTracks, submixes, master }) => [
    ...audioTracks.flatMap(({ clips }) => clips.flatMap((clip) => clip.effects)), ...[...audioTracks, ...submixes, master].flatMap(({ inserts = [] }) => inserts),
  ]);
  return effects.flatMap((effect) => (effect?.effectId === 'convolution-reverb' && evalStringParam(effect.params.impulse)) || []);
}

/** Files besides media that a film is made of: colour tables, mattes, pictures in titles, rooms, and copies by which alone a photo can be shown. */
export function otherFilesOf(project: Project): string[] {
  const effects = [...videoEffectsOf(project)];
  const photos = Object.values(project.items).filter(({ media }) => media && isForeignPhoto(media.path));
  return [...new Set([
    ...effects.flatMap(lutPathsOf), ...effects.flatMap(({ masks = [] }) => masks.flatMap(({ matte }) => matte?.file || [])),
    ...Object.values(project.graphics).flatMap(pictureFiles), ...impulsesOf(project), ...photos.flatMap(({ proxyPath }) => proxyPath ?? []),
  ])];
}

async function fetched(url: string, from?: number, to?: number): Promise<Response> {
  const response = await fetch(url, to === undefined ? {} : { headers: { Range: `bytes=${from}-${to - 1}` } });
  if (!response.ok) throw new Error(`${url}: ${response.status}`);
  return response;
}

async function lookFile(url: string): Promise<Blob> {
  const response = await fetched(url);
  if (Number(response.headers.get('Content-Length')) <= LARGEST_LOOK_FILE) return response.blob();
  await response.body?.cancel();
  throw new Error(`${url} is no colour table: it is too large`);
}

/** Reads parts of a file. */
async function readRange(url: string, from: number, to: number): Promise<Uint8Array> {
  const response = await fetched(url, from, to);
  const bytes = new Uint8Array(await response.arrayBuffer());
  // A server without ranges answers with the whole file.
  return response.status === 206 ? bytes : bytes.slice(from, to);
}

/**
 * Makes the colour tables and background mattes that a project's effects name ready to be drawn. Returns the paths that
 * couldn't be read: their effects draw without them.
 */
export async function openProjectFiles(project: Project, addressOf: FileAddress): Promise<string[]> {
  const effects = [...videoEffectsOf(project)];
  const luts = new Set(effects.flatMap(lutPathsOf).filter((path) => !lutFile(path)));
  const mattes = new Set(effects.flatMap(({ masks = [] }) =>
    masks.flatMap(({ kind, matte }) => (kind === 'matte' && matte && !hasMatte(matte.file) ? [matte.file] : []))));

  const failed: string[] = [];
  const open = async (path: string, use: (url: string) => Promise<void> | void) => {
    try {
      await use(await addressOf(path));
    } catch (error) {
      reportMistake('Reading a file of an effect', error);
      failed.push(path);
    }
  };
  await Promise.all([
    ...Array.from(luts, (path) => open(path, async (url) => registerLutFile(path, await lookFile(url)))),
    ...Array.from(mattes, (path) => open(path, (url) => openMatte(path, (from, to) => readRange(url, from, to)))),
  ]);
  return failed;
}

/** Waits until the background mattes of one frame can be drawn. */
export async function graphMattesReady(graph: FrameGraph): Promise<void> {
  for (const { side: { source, effects } } of drawnSides(graph)) {
    for (const { matte } of effects.flatMap(({ masks = [] }) => masks)) {
      if (matte) await matteReady(matte, source.sourceSeconds ?? 0);
    }
  }
}
