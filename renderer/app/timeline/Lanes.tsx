import { useMemo, useRef, useState } from 'react';
import type { FocusEvent, KeyboardEvent, MouseEvent, PointerEvent } from 'react';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { placedClip, trackById } from '../../model/timeline/lookup';
import { classes, PopupMenu, useKeys } from '../../ui';
import { LANE_HEAD_WIDTH } from '../editing/commands';
import { stopPlayback } from '../player/transport';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import { clipMenu } from './clipMenu';
import type { Side } from './clipPlans';
import type { DragView } from './dragView';
import { NOTHING } from './dragView';
import { dropTarget } from './dropTarget';
import { Ghost } from './Ghost';
import { Lane } from './Lane';
import { lanesHeight, lanesOf } from './lanes';
import { Ruler, Ticks } from './Ruler';
import { lanesWidth } from './scale';
import type { Point } from './scene';
import { RULER_HEIGHT } from './scene';
import { useClipDrag } from './useClipDrag';
import { useReveal } from './useReveal';
import { useScrub } from './useScrub';
import { useView } from './useView';

const selectOnly = (id: string) => simpleStore.set({ selection: [id], cut: null });

function toggle(id: string): void {
  const { selection } = simpleStore.get();
  simpleStore.set({ selection: selection.includes(id) ? selection.filter((other) => other !== id) : [...selection, id], cut: null });
}

const selectIfNeeded = (id: string) => { if (!simpleStore.get().selection.includes(id)) selectOnly(id); };

const within = <Found extends HTMLElement>({ target }: { target: EventTarget }, selector: string): Found | null =>
  (target instanceof Element ? target.closest<Found>(selector) : null);

/** The id of the clip on which something happened. */
const clipUnder = (event: { target: EventTarget }): string | undefined => within(event, '[data-clip]')?.dataset.clip;

function presentClip(id: string | undefined) {
  const { project } = simpleStore.get();
  return project && id !== undefined ? placedClip(seqOf(project), id) : undefined;
}

interface OpenMenu extends Point {
  clip: Clip;
}

/** The ruler and the lanes. Everything that a hand does to them is heard here, for all clips together. */
export function Lanes({ project }: { project: Project }) {
  const zoom = useStore((state) => state.zoom);
  const selected = useStore((state) => state.selection);
  const missingPaths = useStore((state) => state.missing);
  const cut = useStore((state) => state.cut);
  const area = useRef<HTMLDivElement>(null);
  const view = useView(area, zoom);
  const [drag, showDrag] = useState<DragView | null>(null);
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const [drops] = useState(() => dropTarget(showDrag));
  const dragClip = useClipDrag(showDrag);
  const scrub = useScrub();
  // While something is in the hand, no key changes the film under it.
  useKeys('panel', ({ key }) => key !== 'Escape', drag !== null);

  const selection = useMemo(() => new Set(selected), [selected]);
  const missing = useMemo(() => new Set(missingPaths), [missingPaths]);
  const sequence = seqOf(project);
  const lanes = useMemo(() => lanesOf(sequence), [sequence]);
  useReveal(area, lanes, selected);
  const film = drag?.film ?? project;
  const shown = seqOf(film);
  const { num, den } = sequence.settings.timebase;
  const fps = num / den;
  const length = filmLength(sequence);
  const { from, to } = view;

  const press = (event: PointerEvent<HTMLElement>) => {
    if (within(event, '.timeline-head, [data-cut]')) return;
    const placed = presentClip(clipUnder(event));
    if (placed) {
      const { clip, track } = placed;
      if (event.button !== 0 || track.locked) return;
      stopPlayback();
      if (event.ctrlKey || event.metaKey || event.shiftKey) toggle(clip.id);
      else selectIfNeeded(clip.id);
      dragClip(event, clip, within(event, '[data-side]')?.dataset.side as Side | undefined);
      return;
    }
    const isOnLane = within(event, '.timeline-body') !== null;
    if (isOnLane) simpleStore.set({ selection: [], cut: null });
    if (isOnLane || within(event, '.timeline-ruler')) scrub(event);
  };

  /** The keyboard and screen readers click without a pointer; a pointer selects clips where it presses. */
  const click = (event: MouseEvent) => {
    const marker = within(event, '[data-cut]');
    if (marker) simpleStore.set({ selection: [], cut: Number(marker.dataset.cut) });
    const id = clipUnder(event);
    if (id !== undefined && event.detail === 0) selectOnly(id);
  };

  const focus = (event: FocusEvent) => {
    const id = clipUnder(event);
    if (id !== undefined && event.target.matches(':focus-visible')) selectIfNeeded(id);
  };

  const openMenu = (event: MouseEvent | KeyboardEvent, pointer?: Point) => {
    event.preventDefault();
    const placed = presentClip(clipUnder(event));
    const box = within(event, '[data-clip]')?.getBoundingClientRect();
    if (!placed || !box) return;
    selectIfNeeded(placed.clip.id);
    setMenu({ clip: placed.clip, ...pointer ?? { x: Math.max(box.left, 0), y: box.bottom } });
  };
  const key = (event: KeyboardEvent) => {
    if (event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey)) openMenu(event);
  };

  return (
    <div
      ref={area} className="timeline-area" data-timeline-scroll="" dir="ltr" onPointerDown={press} onClick={click} onFocus={focus} onKeyDown={key}
      onContextMenu={(event) => openMenu(event, event.button === 2 ? { x: event.clientX, y: event.clientY } : undefined)}
      {...drops}
    >
      <div
        className={classes('timeline-grid', drag && 'is-dragging', drag && drag.landing.size > 0 && 'is-opening')}
        style={{ width: LANE_HEAD_WIDTH + lanesWidth(length / fps, zoom, view.width), height: RULER_HEIGHT + lanesHeight(lanes) }}
      >
        <div className="timeline-corner" />
        <Ruler area={area} zoom={zoom} fps={fps} length={length} height={view.height}>
          <Ticks zoom={zoom} from={from} to={to} />
        </Ruler>
        <div className="timeline-lanes">
          {lanes.filter(({ top, height }) => top < view.bottom && top + height > view.top).map((lane) => {
            const { track: { id }, kind } = lane;
            const forMain = kind === 'main' ? { cut, takesCut: drag?.takesCut, mark: drag?.mark } : {};
            return (
              <Lane
                key={id} {...lane} track={trackById(shown, id) ?? lane.track} items={film.items} graphics={film.graphics} zoom={zoom} fps={fps}
                from={from} to={to} selection={selection} missing={missing} landing={drag?.landing ?? NOTHING} takesClip={drag?.takesClip}
                origin={drag?.origin?.trackId === id ? drag.origin : undefined} {...forMain}
              />
            );
          })}
          {drag?.line !== undefined && <div className="timeline-snap" style={{ left: LANE_HEAD_WIDTH + drag.line * zoom / fps }} />}
          {drag?.ghost && <Ghost ghost={drag.ghost} project={project} zoom={zoom} fps={fps} view={view} />}
        </div>
      </div>
      {menu && <PopupMenu x={menu.x} y={menu.y} label={menu.clip.name} items={clipMenu(menu.clip)} onClose={() => setMenu(null)} />}
    </div>
  );
}
