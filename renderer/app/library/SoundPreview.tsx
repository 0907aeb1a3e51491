import { useEffect, useEffectEvent } from 'react';
import { t } from '../../../packages/app-core/i18n/translator';
import { baseName } from '../../bridge/files';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import type { HeardFile } from './listenTo';
import { listenTo } from './listenTo';

interface SoundPreviewProps extends HeardFile {
  seconds: number;
  onEnd(): void;
}

/** Lets a file be heard while it is drawn, until the film plays. */
export function SoundPreview({ path, speakers, seconds, onEnd }: SoundPreviewProps) {
  const isFilmPlaying = useStore((state) => state.playing);
  const end = useEffectEvent(onEnd);
  useEffect(() => { if (isFilmPlaying) end(); }, [isFilmPlaying]);
  useEffect(() => {
    const stopped = new AbortController();
    void listenTo({ path, speakers }, seconds, stopped.signal).catch(() => {
      if (!stopped.signal.aborted) simpleStore.toast('error', t('{name} can’t be played.', { name: baseName(path) }));
    }).then(() => { if (!stopped.signal.aborted) end(); });
    return () => stopped.abort();
  }, [path, speakers, seconds]);
  return null;
}
