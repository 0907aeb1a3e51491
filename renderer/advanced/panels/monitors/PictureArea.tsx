import { useEffect, useRef } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { useElementSize } from '../../../ui';
import { useApp } from '../../core/store/useApp';
import { playerOf } from '../../media/playback/players';
import { transportTarget } from '../../media/transport';
import type { MonitorKind } from './kinds';
import { targetOf } from './kinds';

/** The picture, as large as the area lets it be. */
export function PictureArea({ kind }: { kind: MonitorKind }) {
  const name = targetOf(kind);
  const settings = useApp((state) => transportTarget(name, state)?.film.sequence.settings);
  const [area, size] = useElementSize();
  const place = useRef<HTMLDivElement>(null);
  const shape = settings ? settings.frameWidth / settings.frameHeight : 16 / 9;
  const width = Math.floor(Math.min(size.width, size.height * shape));
  const isShown = settings !== undefined && width > 0;
  useEffect(() => {
    if (!isShown) return;
    const player = playerOf(name);
    player.canvas.setAttribute('role', 'img');
    player.canvas.setAttribute('aria-label', t('{kind} monitor picture', { kind }));
    player.shownWidth = width * devicePixelRatio;
    place.current?.replaceChildren(player.canvas);
  }, [isShown, width, name, kind]);
  return (
    <div className="monitor-area" ref={area}>
      {isShown && <div className="monitor-picture" ref={place} style={{ width, height: Math.floor(width / shape) }} />}
    </div>
  );
}
