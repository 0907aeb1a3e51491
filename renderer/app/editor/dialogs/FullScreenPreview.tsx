import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import { faultIn } from '../../../bridge/faults';
import { invokeMain } from '../../../bridge/invoke';
import { keepFocus } from '../../../ui';
import { previewCanvas } from '../../player/preview';
import { togglePlay } from '../../player/transport';

/** The picture alone on the whole screen. A press plays or pauses. */
export function FullScreenPreview({ onClose }: { onClose(): void }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    const giveBack = keepFocus();
    // Nobody sees what lies below: no key may reach it.
    const below = [...document.querySelectorAll<HTMLElement>('.editor > :not([inert], .editor-full)')];
    for (const part of below) part.inert = true;
    return () => {
      for (const part of below) part.inert = false;
      giveBack();
    };
  }, []);
  const close = useEffectEvent(onClose);
  useEffect(() => {
    // Not the page's own full screen, over which the browser writes an address.
    const setFullScreen = (full: boolean) => void invokeMain('sx:window.setFullScreen', [full]).catch(faultIn('sx:window.setFullScreen'));
    const isFull = () => window.innerWidth >= screen.width && window.innerHeight >= screen.height;
    const fullBefore = isFull();
    if (!fullBefore) setFullScreen(true);
    let wasFull = fullBefore;
    /** The desktop has ways of its own to leave. */
    const look = () => {
      if (wasFull && !isFull()) close();
      wasFull = isFull();
    };
    window.addEventListener('resize', look);
    let frame = 0;
    const copy = () => {
      const picture = previewCanvas();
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
      window.removeEventListener('resize', look);
      if (!fullBefore) setFullScreen(false);
    };
  }, []);
  return (
    <div className="editor-full" role="dialog" aria-label={t('Full screen preview')} onClick={togglePlay}>
      <canvas ref={canvas} />
    </div>
  );
}
