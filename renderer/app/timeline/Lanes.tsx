import { useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { clipById } from '../../model/simple/clips';
import { filmLength, seqOf } from '../../model/simple/lanes';
import { trackById } from '../../model/timeline/lookup';
import { classes, commandKey, PopupMenu, useKeys } from '../../ui';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import { clipMenu } from './clipMenu';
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
import { useLaneEvents } from './useLaneEvents';
import { useReveal } from './useReveal';
import { useView } from './useView';
import { LANE_HEAD_WIDTH } from './zoom';

/** The ruler and the lanes, with what is being dragged over them. */
export function Lanes({ project }: { project: Project }) {
  const zoom = useStore((state) => state.zoom);
  const selected = useStore((state) => state.selection);
  const missingPaths = useStore((state) => state.missing);
  const cut = useStore((state) => state.cut);
  const area = useRef<HTMLDivElement>(null);
  const view = useView(area, zoom);
  const [drag, showDrag] = useState<DragView | null>(null);
  const [menu, setMenu] = useState<Point & { clip: Clip } | null>(null);
  // In the frame in which the hand moved.
  const [drops] = useState(() => dropTarget((drop) => flushSync(() => showDrag(drop))));
  const sequence = seqOf(project);
  const events = useLaneEvents(showDrag, (id, at) => {
    const clip = clipById(sequence, id);
    if (clip) setMenu({ ...at, clip });
  });
  // While something is in the hand, no key changes the film under it. Whether it snaps is part of the movement.
  useKeys('drag', (event) => {
    if (commandKey(event) === 'n' && !event.repeat) simpleStore.set({ snap: !simpleStore.get().snap });
    return event.key !== 'Escape';
  }, drag !== null);

  const selection = useMemo(() => new Set(selected), [selected]);
  const missing = useMemo(() => new Set(missingPaths), [missingPaths]);
  const lanes = useMemo(() => lanesOf(sequence), [sequence]);
  const film = drag?.film ?? project;
  const { num, den } = seqOf(film).settings.timebase;
  const fps = num / den;
  const length = filmLength(sequence);
  const { from, to, edge } = view;
  useReveal(area, { lanes, selection: selected, length, perFrame: zoom / fps, room: view.width });
  return (
    <div ref={area} className="timeline-area" data-timeline-scroll="" dir="ltr" {...events} {...drops}>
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
                key={id} {...lane} track={trackById(seqOf(film), id) ?? lane.track} items={film.items} graphics={film.graphics}
                zoom={zoom} fps={fps} from={from} to={to} edge={edge} selection={selection} missing={missing} landing={drag?.landing ?? NOTHING}
                takesClip={drag?.takesClip} origin={drag?.origin?.trackId === id ? drag.origin : undefined} {...forMain}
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
