/*
 * Lays out a monitor's picture and what lies over it, and handles the pointer on it: panning,
 * dragging the source clip out and picking a colour. PictureArea measures its element, works out
 * the picture's size from the sequence's shape and the zoom, and hands that to Picture. Picture
 * lends its canvas to the player of its target, which does the drawing, so program and reference
 * monitors show the same player's work. Messages come from that player's status, while the
 * eyedropper is shared state: PickerHint shows it, and a click on a picture ends it.
 */
import { useEffect, useLayoutEffect, useRef } from 'react';
import type { DragEvent, MouseEvent, PointerEvent, RefObject } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { Button, classes, useDrag, useElementSize, useKeys, useStore } from '../../../ui';
import { setDragData } from '../../core/dragData';
import { getState } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { applyPickedColor, cancelPicker } from '../../core/store/windows';
import { frameShape } from '../../../model/frameGraph/frameShape';
import { playerOf } from '../../media/playback/players';
import { transportTarget } from '../../media/transport';
import { PictureTools } from '../drawing/PictureTools';
import { ComparisonView } from './ComparisonView';
import type { MonitorKind } from './kinds';
import { targetOf } from './kinds';
import { pictureSize } from './pictureSize';
import { SoundPicture } from './SoundPicture';
import { HeldCut, TrimMonitor } from './TrimMonitor';

/** What the monitor has to say about its picture. */
function PictureWords({ kind }: { kind: MonitorKind }) {
  // The status belongs to the player, so the program and the reference monitor report the same
  // errors and skipped effects.
  const { error, skipped, pending } = useStore(playerOf(targetOf(kind)).status, (status) => status);
  return (
    <>
      {error && <p className="monitor-error" role="alert">{error}</p>}
      {skipped.length > 0 && <p className="monitor-note">{t('Software preview skips: {effects}', { effects: skipped.join(', ') })}</p>}
      {pending > 0 && <p className="monitor-pending">{t('decoding {pendingFrames}…', { pendingFrames: pending })}</p>}
    </>
  );
}

/** What an eyedropper that waits for a colour asks for. */
function PickerHint() {
  const hint = useApp((state) => state.picker?.hint);
  // Escape is kept from other listeners by returning true, other keys pass on. The last argument
  // has the keys heard while a picker waits.
  useKeys('panel', ({ key }) => {
    if (key === 'Escape') cancelPicker();
    return key === 'Escape';
  }, hint !== undefined);
  return hint !== undefined && (
    <div className="monitor-picker">
      <span>{hint}</span>
      <Button size="sm" onClick={cancelPicker}>{t('Cancel')}</Button>
    </div>
  );
}

/**
 * With no item open nothing is put on the drag, so there is nothing for a target to take.
 */
function dragSource(event: DragEvent): void {
  const { itemId } = getState().source;
  if (itemId === null) return;
  setDragData(event, 'source', itemId);
  event.dataTransfer.effectAllowed = 'copy';
}

/** Gives the pixel under the pointer to an eyedropper that waits for a colour. */
async function pickMonitorColor({ currentTarget, clientX, clientY }: MouseEvent<HTMLElement>, kind: MonitorKind): Promise<void> {
  // The picker is remembered here because reading the colour takes time, and it is compared again
  // afterwards.
  const { picker } = getState();
  if (!picker) return;
  // The position is handed on as a part of the picture, independent of zoom: 160 pixels into a
  // width of 640 is 0.25.
  const { left, top, width, height } = currentTarget.getBoundingClientRect();
  const color = await playerOf(targetOf(kind)).colorAt((clientX - left) / width, (clientY - top) / height);
  // Meanwhile the picker may have been cancelled or replaced by another; the colour is then
  // dropped, as it was read for the old one.
  if (getState().picker !== picker) return;
  // No colour at that place ends the picking too, so the eyedropper doesn't stay behind.
  if (color) applyPickedColor(color);
  else cancelPicker();
}

/** Lets the hand tool move a picture that is larger than its area. */
function usePan(): (event: PointerEvent<HTMLElement>) => void {
  const startDrag = useDrag();
  return (event) => {
    if (getState().tool !== 'hand') return;
    const area: HTMLElement = event.currentTarget;
    // The scroll position at the press is the base for the whole drag, as the moves are counted
    // from there: from 300, a pull of 40 to the right scrolls to 260.
    const { scrollLeft, scrollTop } = area;
    startDrag(event, { onMove: ({ dx, dy }) => area.scrollTo(scrollLeft - dx, scrollTop - dy), onEnd: () => undefined });
  };
}

/** Begins in the middle of a picture that is larger than its area. */
function useCentre(zoom: unknown, shape: number | undefined, isLarger: boolean): RefObject<HTMLDivElement | null> {
  const stage = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // Before the stage is there, all sizes are 0 and nothing scrolls.
    const { scrollWidth = 0, clientWidth = 0, scrollHeight = 0, clientHeight = 0 } = stage.current ?? {};
    // Half of what is hidden goes to either side: 1200 pixels of picture in 800 of stage scroll to
    // 200. As a layout effect this happens before the browser paints, and it happens again just
    // when zoom, shape or isLarger change, so a picture that was panned stays put otherwise.
    stage.current?.scrollTo((scrollWidth - clientWidth) / 2, (scrollHeight - clientHeight) / 2);
  }, [zoom, shape, isLarger]);
  return stage;
}

const KINDS: Readonly<Record<MonitorKind, string>> = { source: t('source'), program: t('program'), reference: t('reference') };

/** The picture, drawn by the player that all monitors of its target share. */
function Picture({ kind, width, height }: { kind: MonitorKind; width: number; height: number }) {
  const name = targetOf(kind);
  // Matches 'vertical-split' but not 'side-by-side', which PictureArea draws beside the stage
  // instead.
  const isSplit = useApp(({ monitor: { comparison } }) => kind === 'program' && comparison.endsWith('split'));
  const canvas = useRef<HTMLCanvasElement>(null);
  const isPicking = useApp((state) => state.picker !== null);
  // What showOn returns goes to React as the clean-up, run when the target changes or the canvas
  // goes.
  useEffect(() => playerOf(name).showOn(canvas.current!), [name]);
  // The player counts in device pixels: 640 CSS pixels at a ratio of 2 ask for 1280. It is an
  // effect of its own, so a new size doesn't take the canvas off the player and put it back.
  useEffect(() => playerOf(name).setWidth(canvas.current!, width * devicePixelRatio), [name, width]);
  return (
    <div
      className={classes('monitor-frame', isPicking && 'is-picking')} style={{ width, height }}
      draggable={kind === 'source' && !isPicking} onDragStart={dragSource} onClick={(event) => void pickMonitorColor(event, kind)}
    >
      <canvas ref={canvas} className="monitor-picture" role="img" aria-label={t('{kind} monitor picture', { kind: KINDS[kind] })} />
      {kind === 'source' && <SoundPicture width={width} />}
      {isSplit && !isPicking && <ComparisonView width={width} height={height} />}
      {kind === 'program' && !isPicking && <PictureTools width={width} height={height} />}
    </div>
  );
}

/** The picture in the middle of its dark stage, with whatever lies over it. */
export function PictureArea({ kind }: { kind: MonitorKind }) {
  const name = targetOf(kind);
  // Undefined while the target is empty; shape and picture then stay undefined as well, and no
  // stage is drawn.
  const settings = useApp((state) => transportTarget(name, state)?.film.sequence.settings);
  const zoom = useApp((state) => state.monitor.zoom);
  const [area, size] = useElementSize();
  const pan = usePan();
  const isBeside = useApp(({ monitor }) => kind === 'program' && monitor.comparison === 'side-by-side');
  // Side by side, the picture gets half the width, rounded down so that the two halves don't
  // exceed the area.
  const stage = { width: isBeside ? Math.floor(size.width / 2) : size.width, height: size.height };
  const shape = settings && frameShape(settings);
  const picture = shape && pictureSize(stage, shape, zoom);
  // One side that sticks out is enough. This turns on the scrolling style and makes useCentre run
  // again.
  const isLarger = !!picture && (picture.width > stage.width || picture.height > stage.height);
  const stageRef = useCentre(zoom, shape, isLarger);
  return (
    <div className="monitor-area" ref={area}>
      {picture && picture.width > 0 && (
        <>
          {isBeside && <ComparisonView {...pictureSize(stage, shape, 'fit')} />}
          <div ref={stageRef} className={classes('monitor-stage', isBeside && 'is-beside', isLarger && 'is-larger')} onPointerDown={pan}>
            <Picture kind={kind} {...picture} />
          </div>
          <PictureWords kind={kind} />
        </>
      )}
      {kind === 'source' && !shape && <span className="monitor-empty">{t('Double-click a clip in the project to see it here.')}</span>}
      <PickerHint />
      {kind === 'program' && <TrimMonitor />}
      {kind === 'program' && <HeldCut />}
    </div>
  );
}
