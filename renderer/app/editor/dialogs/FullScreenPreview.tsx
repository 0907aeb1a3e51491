import { useEffect, useEffectEvent, useRef } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { getPreview, togglePlay } from '../../player/transport';

/** The picture alone on the whole screen. A press plays or pauses. */
export function FullScreenPreview({ onClose }: { onClose(): void }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const close = useEffectEvent(onClose);
  useEffect(() => {
    // Refused, the picture still fills the window.
    void document.documentElement.requestFullscreen().catch(() => undefined);
    const left = () => { if (!document.fullscreenElement) close(); };
    document.addEventListener('fullscreenchange', left);
    let frame = 0;
    const copy = () => {
      const picture = getPreview()?.canvas;
      const own = canvas.current;
      if (picture && own && picture.width > 0) {
        if (own.width !== picture.width || own.height !== picture.height) Object.assign(own, { width: picture.width, height: picture.height });
        own.getContext('2d')?.drawImage(picture, 0, 0);
      }
      frame = requestAnimationFrame(copy);
    };
    copy();
    return () => {
      cancelAnimationFrame(frame);
      document.removeEventListener('fullscreenchange', left);
      if (document.fullscreenElement) void document.exitFullscreen().catch(() => undefined);
    };
  }, []);
  return (
    <div className="editor-full" role="dialog" aria-label={t('Full screen preview')} onClick={togglePlay}>
      <canvas ref={canvas} />
    </div>
  );
}
