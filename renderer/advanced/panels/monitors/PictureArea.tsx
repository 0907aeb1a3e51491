import { useEffect, useRef } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { useElementSize, useStore } from '../../../ui';
import { useApp } from '../../core/store/useApp';
import { playerOf } from '../../media/playback/players';
import { transportTarget } from '../../media/transport';
import type { MonitorKind } from './kinds';
import { targetOf } from './kinds';

/** What the monitor has to say about its picture. */
function PictureWords({ kind }: { kind: MonitorKind }) {
  const { error, skipped, pending } = useStore(playerOf(targetOf(kind)).status, (status) => status);
  return (
    <>
      {error && <p className="monitor-error" role="alert">{error}</p>}
      {skipped.length > 0 && <p className="monitor-note">{t('Software preview skips: {effects}', { effects: skipped.join(', ') })}</p>}
      {pending > 0 && <p className="monitor-pending">{t('decoding {pendingFrames}…', { pendingFrames: pending })}</p>}
    </>
  );
}

/** The picture, as large as the area lets it be. */
export function PictureArea({ kind }: { kind: MonitorKind }) {
  const name = targetOf(kind);
  const settings = useApp((state) => transportTarget(name, state)?.film.sequence.settings);
  const [area, size] = useElementSize();
  const canvas = useRef<HTMLCanvasElement>(null);
  const shape = settings ? settings.frameWidth / settings.frameHeight : 16 / 9;
  const width = Math.floor(Math.min(size.width, size.height * shape));
  const isShown = settings !== undefined && width > 0;
  useEffect(() => (isShown ? playerOf(name).showOn(canvas.current!) : undefined), [isShown, name]);
  useEffect(() => { if (isShown) playerOf(name).setWidth(canvas.current!, width * devicePixelRatio); }, [isShown, name, width]);
  return (
    <div className="monitor-area" ref={area}>
      {isShown && (
        <>
          <canvas
            ref={canvas} className="monitor-picture" role="img" aria-label={t('{kind} monitor picture', { kind })}
            style={{ width, height: Math.floor(width / shape) }}
          />
          <PictureWords kind={kind} />
        </>
      )}
    </div>
  );
}
