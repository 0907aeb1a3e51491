import { useSyncExternalStore } from 'react';
import type { FrameSource } from '../../../src/core/model/frameGraph';
import type { Project } from '../../../src/core/model/project';
import { PreviewEngine } from '../../media/frames/previewEngine';
import { SourceFrameCache } from '../../media/frames/sourceFrameCache';
import { filmLength, seqOf } from '../../model/simple/lanes';
import type { Edit } from '../../model/store/edit';
import { applyEdit } from '../../model/store/edit';
import { createStore } from '../../model/store/store';
import { GpuCompositor } from '../../render/compositor';
import { simpleStore } from '../store/simpleStore';
import { croppedClip, withWholePicture } from './croppedClip';
import { filmFrames, filmMixer } from './filmMedia';

interface OpenPreview {
  canvas: HTMLCanvasElement;
  engine: PreviewEngine;
  width: number;
  height: number;
  /** Ends following the store. */
  end: () => void;
}

let open: OpenPreview | undefined;
let volume = 1;
/** The film with an edit that isn't made yet, the film that it was tried on, and the frame to show if not the playhead's. */
const trial = createStore<{ on?: Project; shown?: Project; frame?: number }>({});

/** Files that should be seen in the picture, but can't be read. */
export const unreadFiles = createStore<{ paths: readonly string[] }>({ paths: [] });

function tellUnread(missing: readonly FrameSource[]): void {
  const paths = [...new Set(missing.flatMap((source) => SourceFrameCache.pathOf(source) ?? []))];
  if (paths.join('\n') !== unreadFiles.get().paths.join('\n')) unreadFiles.set({ paths });
}

/** The one preview, while there is a player with a picture. */
export const getPreview = (): PreviewEngine | undefined => open?.engine;

/** The canvas that it draws on. */
export const previewCanvas = (): HTMLCanvasElement | undefined => open?.canvas;

/** What the preview depends on. A film that plays moves its picture by itself. */
const followed = () => {
  const { project, playhead, playing, crop, selection, matteVersion } = simpleStore.get();
  return [project, playing || playhead, crop && selection, matteVersion];
};

function draw(): void {
  const state = simpleStore.get();
  const { project } = state;
  if (!open || !project) return;
  const { on, shown: tried, frame = state.playhead } = trial.get();
  if (on && on !== project) trial.set({ on: undefined, shown: undefined, frame: undefined });
  const film = on === project && tried ? tried : project;
  const length = filmLength(seqOf(film));
  if (length === 0) return tellUnread([]);
  const cropped = croppedClip(state);
  const shown = cropped ? withWholePicture(film, cropped) : film;
  open.engine.setProject(shown, seqOf(shown), open.width, open.height);
  if (!state.playing) void open.engine.show(Math.min(on === project ? frame : state.playhead, length - 1));
}

/**
 * Shows the open film on a canvas, at the canvas's size, and follows every change of it until the answer is called.
 * `onFailure` gets the reason where nothing can be drawn.
 */
export function openPreview(canvas: HTMLCanvasElement, onFailure: (reason: string) => void): () => void {
  let engine: PreviewEngine;
  try {
    engine = new PreviewEngine(new GpuCompositor(canvas), filmFrames, filmMixer);
  } catch (error) {
    onFailure(error instanceof Error ? error.message : String(error));
    return () => undefined;
  }
  engine.setVolume(volume);
  engine.onState = ({ pending, missing: lacking }) => { if (pending === 0) tellUnread(lacking); };
  let last = followed();
  let { missing } = simpleStore.get();
  const end = simpleStore.subscribe(() => {
    if (simpleStore.get().missing !== missing) {
      ({ missing } = simpleStore.get());
      // What is there again isn't damaged: the picture tells anew.
      tellUnread([]);
      engine.lookAgain();
    }
    const now = followed();
    const hasChanged = now.some((value, at) => value !== last[at]);
    last = now;
    if (hasChanged) draw();
  });
  const own: OpenPreview = { canvas, engine, width: canvas.width, height: canvas.height, end };
  open?.end();
  open = own;
  draw();
  return () => {
    end();
    if (engine.isPlaying) simpleStore.set({ playing: false });
    engine.dispose();
    if (open === own) open = undefined;
    tellUnread([]);
  };
}

export const previewVolume = (): number => volume;

/** 0 to 2; also for the next preview. */
export function setPreviewVolume(next: number): void {
  volume = next;
  open?.engine.setVolume(next);
}

/** Silences the preview for as long as a microphone listens. The person's volume stays what it is. */
export const silencePreview = (isSilent: boolean): void => open?.engine.setVolume(isSilent ? 0 : volume);

/** Draws with other pixels, at once. */
export function resizePreview(width: number, height: number): void {
  if (!open || (open.width === width && open.height === height)) return;
  Object.assign(open, { width, height });
  draw();
}

/**
 * Shows the film as an edit would leave it, while a person still moves a control: the playhead's frame, or another. Null,
 * or a change of the film, shows it as it is.
 */
export function previewEdit(edit: Edit<Project> | null, frame?: number): void {
  const { project } = simpleStore.get();
  const shown = edit && project ? applyEdit(project, edit) : undefined;
  trial.set(shown && project ? { on: project, shown, frame } : { on: undefined, shown: undefined, frame: undefined });
  draw();
}

/** The open film as it stands on the picture, with an edit that is being tried. */
export const usePreviewedFilm = (project: Project): Project => useSyncExternalStore(trial.subscribe, () => {
  const { on, shown } = trial.get();
  return on === project && shown ? shown : project;
});
