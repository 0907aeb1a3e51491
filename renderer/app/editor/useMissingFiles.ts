import { useEffect, useMemo } from 'react';
import { invokeMain } from '../../bridge/invoke';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';

/** Looks for the project's files whenever their paths change and whenever the window comes forward. */
export function useMissingFiles(): void {
  const items = useStore((state) => state.project?.items);
  const list = useMemo(
    () => [...new Set(Object.values(items ?? {}).flatMap((item) => item.media?.path ?? []))].sort().join('\n'),
    [items],
  );
  useEffect(() => {
    let shown = true;
    const look = async () => {
      const missing = list ? await invokeMain<string[]>('media:missing', list.split('\n')) : [];
      if (shown && missing.join('|') !== simpleStore.get().missing.join('|')) simpleStore.set({ missing });
    };
    const lookQuietly = () => void look().catch(() => undefined);
    lookQuietly();
    window.addEventListener('focus', lookQuietly);
    return () => {
      shown = false;
      window.removeEventListener('focus', lookQuietly);
    };
  }, [list]);
}
