import { useEffect, useEffectEvent } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { baseName, openMediaUrl } from '../../bridge/files';
import { useLoaded } from '../../ui';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';

/** Lets a file be heard while it is drawn, until the film plays. */
export function SoundPreview({ path, onEnd }: { path: string; onEnd(): void }) {
  const url = useLoaded(path, () => ({ value: openMediaUrl(path).catch(() => '') }));
  const isFilmPlaying = useStore((state) => state.playing);
  const end = useEffectEvent(onEnd);
  useEffect(() => { if (isFilmPlaying) end(); }, [isFilmPlaying]);
  const fail = () => {
    simpleStore.toast('error', t('{name} can’t be played.', { name: baseName(path) }));
    onEnd();
  };
  return url === null ? null : <audio key={path} src={url} autoPlay onEnded={onEnd} onError={fail} />;
}
