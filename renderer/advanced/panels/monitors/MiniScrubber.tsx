import type { PointerEvent } from 'react';
import { useApp } from '../../core/store/useApp';
import type { TargetName } from '../../media/transport';
import { seek, transportTarget } from '../../media/transport';

function press(event: PointerEvent<HTMLElement>, name: TargetName): void {
  const target = transportTarget(name);
  if (!target || event.button !== 0) return;
  const { left, width } = event.currentTarget.getBoundingClientRect();
  seek(target.start + Math.round((event.clientX - left) / width * (target.end - target.start)), name);
}

/** The whole film in a line: what is marked of it, and where the playhead is. A press moves it there. */
export function MiniScrubber({ target: name }: { target: TargetName }) {
  const shareOf = (frame: number | null | undefined, state: Parameters<typeof transportTarget>[1]) => {
    const target = transportTarget(name, state);
    return target && frame != null ? (frame - target.start) / Math.max(1, target.end - target.start) : null;
  };
  const at = useApp((state) => shareOf(transportTarget(name, state)?.frame, state));
  const from = useApp((state) => shareOf(transportTarget(name, state)?.inPoint, state));
  const to = useApp((state) => shareOf(transportTarget(name, state)?.outPoint, state));
  const percent = (share: number) => `${Math.max(0, Math.min(1, share)) * 100}%`;
  return (
    <div className="monitor-scrubber" onPointerDown={(event) => press(event, name)}>
      {(from ?? to) !== null && <i style={{ left: percent(from ?? 0), right: percent(1 - (to ?? 1)) }} />}
      {at !== null && <b style={{ transform: `translateX(${percent(at)})` }} />}
    </div>
  );
}
