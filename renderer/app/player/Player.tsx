import { useEffect, useRef, useState } from 'react';
import type { PointerEvent } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { formatTime } from '../../bridge/formatTime';
import { frameShape } from '../../model/frameGraph/frameShape';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { textDoc } from '../../model/simple/titles/simpleGraphic';
import { getTitle } from '../../model/simple/titles/simpleTitle';
import { clipEnd, findClip } from '../../model/timeline/lookup';
import { editWords } from '../editing/commands';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import { useDrag, useElementSize } from '../../ui';
import { CropBar, CropBox } from './CropBox';
import { croppedClip } from './croppedClip';
import { titleAt } from './drawnTitles';
import { PictureHandles } from './PictureHandles';
import './player.css';
import { openPreview, resizePreview } from './preview';
import { titleDrag } from './titleMoves';
import { thumbnailOf } from '../../render/projectThumbnail';
import { TransportBar } from './TransportBar';

/** Pixels of the stage in a usual window. */
const USUAL_STAGE = { width: 664, height: 372 };
/** Pixels of the stage left free around the picture. */
const MARGIN = { across: 24, down: 12 };
const LEAST = { width: 80, height: 45 };
const MOST_PIXELS = 1920;
/** Pixels that a hand may go which only means to select a title. */
const TREMOR = 4;

interface Size {
  width: number;
  height: number;
}

/** The largest picture of a shape on a stage. */
function fittedPicture(stage: Size, shape: number): Size {
  const width = Math.max(LEAST.width, stage.width - MARGIN.across);
  const height = Math.max(LEAST.height, stage.height - MARGIN.down);
  const fitted = Math.floor(Math.min(width, height * shape));
  return { width: fitted, height: Math.floor(fitted / shape) };
}

/** The pixels to draw: no more than the film or the screen has. */
export function previewPixels(box: Size, frameWidth: number, shape: number, quality: number): Size {
  const screen = Math.round(box.width * (globalThis.devicePixelRatio || 1));
  const width = Math.max(2, Math.round(Math.min(frameWidth, screen, MOST_PIXELS) * quality));
  return { width, height: Math.max(2, Math.round(width / shape)) };
}

/** The canvas with the film's picture. What can't be drawn says why. */
function Picture({ box, pixels, fps }: { box: Size; pixels: Size; fps: number }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [failure, setFailure] = useState('');
  const still = useStore((state) => (state.playing ? null : state.playhead));
  const first = useRef(pixels);
  useEffect(() => {
    const element = canvas.current;
    if (!element) return undefined;
    Object.assign(element, first.current);
    const close = openPreview(element, setFailure);
    simpleStore.setThumbSource(() => thumbnailOf(element));
    return () => {
      simpleStore.setThumbSource(null);
      close();
    };
  }, []);
  const { width, height } = pixels;
  useEffect(() => resizePreview(width, height), [width, height]);
  if (failure) return <p className="player-empty" role="alert" style={box}>{failure}</p>;
  const label = still === null ? t('Preview') : t('Preview at {time}', { time: formatTime(still / fps, true) });
  return <canvas ref={canvas} role="img" style={box} aria-label={label} />;
}

/** What lies over the picture while it stands: the crop box, or the frame around the selected title or sticker. */
function PictureTools({ box }: { box: Size }) {
  const project = useStore((state) => state.project);
  const playing = useStore((state) => state.playing);
  const playhead = useStore((state) => (state.playing ? 0 : state.playhead));
  const selection = useStore((state) => state.selection);
  const crop = useStore((state) => state.crop);
  const cropped = croppedClip({ crop, project, selection });
  const isGone = crop && !playing && !(cropped && playhead >= cropped.start && playhead < clipEnd(cropped));
  // Crop mode ends with the sight of its clip: another was selected, or the playhead went on.
  useEffect(() => { if (isGone) simpleStore.set({ crop: false }); }, [isGone]);
  if (playing || !project) return null;
  if (cropped) return <CropBox key={cropped.id} project={project} clip={cropped} {...box} />;
  const title = selection.flatMap((id) => findClip(seqOf(project), id) ?? [])
    .find((clip) => textDoc(project, clip) && playhead >= clip.start && playhead < clip.start + clip.duration);
  return title ? <PictureHandles key={title.id} project={project} clip={title} frame={playhead} {...box} /> : null;
}

/** Selects the title or sticker under the pointer, and takes it along. */
function useTitlePress(picture: Size): (event: PointerEvent<HTMLElement>) => void {
  const startDrag = useDrag();
  return (event) => {
    const { project, playhead, playing, crop } = simpleStore.get();
    if (!project || crop) return;
    const { left, top } = event.currentTarget.getBoundingClientRect();
    const title = titleAt(project, playhead, { x: event.clientX - left, y: event.clientY - top }, picture.width, picture.height);
    if (!title) return;
    simpleStore.set({ selection: [title.id], cut: null });
    // The simple editor leaves some titles where the advanced one put them.
    if (!playing && getTitle(project, title)) startDrag(event, titleDrag(project, title, picture, TREMOR));
  };
}

/** Lets the selected title be typed at once. */
function editTitle(): void {
  const { project, selection, playhead, crop } = simpleStore.get();
  const clip = project && selection[0] ? findClip(seqOf(project), selection[0]) : undefined;
  const isShown = clip && playhead >= clip.start && playhead < clip.start + clip.duration;
  if (!project || crop || !isShown || !textDoc(project, clip)) return;
  editWords();
}

export interface PlayerProps {
  fullScreen: boolean;
  onFullScreen: (full: boolean) => void;
}

/** The film's picture with the controls that play it. */
export function Player({ fullScreen, onFullScreen }: PlayerProps) {
  const settings = useStore(({ project }) => project && seqOf(project).settings);
  const length = useStore(({ project }) => (project ? filmLength(seqOf(project)) : 0));
  const quality = useStore((state) => state.previewQuality);
  const cropped = useStore(croppedClip);
  const [stage, stageSize] = useElementSize(USUAL_STAGE);
  const shape = settings ? frameShape(settings) : 1;
  const box = fittedPicture(stageSize, shape);
  const pressTitle = useTitlePress(box);
  if (!settings) return null;

  const { frameWidth, frameHeight, timebase } = settings;
  const fps = timebase.num / timebase.den;
  // The full-screen preview shows this picture too, as large as the screen.
  const seen = fullScreen ? { width: Math.min(screen.width, screen.height * shape), height: screen.height } : box;
  return (
    <section className="mv-panel player" aria-label={t('Player')}>
      {/* Between the presses of a double-click an upright picture goes aside for the title's settings. */}
      <div className="player-stage" ref={stage} onDoubleClick={editTitle}>
        {length === 0 ? <p className="player-empty" style={box}>{t('Your video shows here.')}</p> : (
          <div className="player-picture" style={box} onPointerDown={pressTitle}>
            <Picture box={box} pixels={previewPixels(seen, frameWidth, frameWidth / frameHeight, quality)} fps={fps} />
            <PictureTools box={box} />
          </div>
        )}
      </div>
      {cropped && <CropBar clip={cropped} />}
      <TransportBar length={length} fps={fps} fullScreen={fullScreen} onFullScreen={onFullScreen} />
    </section>
  );
}
