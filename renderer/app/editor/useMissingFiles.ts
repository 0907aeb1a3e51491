import { useEffect, useMemo } from 'react';
import { faultIn } from '../../bridge/faults';
import { invokeMain } from '../../bridge/invoke';
import { simpleStore } from '../store/simpleStore';
import { useStore } from '../store/useStore';
import { forgetLostCopies } from './lostCopies';

/** Looks for the project's files and their editing copies whenever their paths change and whenever the window comes forward. */
export function useMissingFiles(): void {
  const items = useStore((state) => state.project?.items);
  const list = useMemo(
    () => [...new Set(Object.values(items ?? {}).flatMap(({ media, proxyPath }) => [media?.path ?? [], proxyPath ?? []].flat()))].sort().join('\n'),
    [items],
  );
  useEffect(() => {
    let shown = true;
    const look = async () => {
      const absent = list ? await invokeMain<string[]>('media:missing', list.split('\n')) : [];
      if (!shown) return;
      const originals = new Set(Object.values(simpleStore.get().project?.items ?? {}).map(({ media }) => media?.path));
      const missing = absent.filter((path) => originals.has(path));
      if (missing.join('|') !== simpleStore.get().missing.join('|')) simpleStore.set({ missing });
      await forgetLostCopies(new Set(absent));
    };
    const lookQuietly = () => void look().catch(faultIn('Looking for missing files'));
    lookQuietly();
    window.addEventListener('focus', lookQuietly);
    return () => {
      shown = false;
      window.removeEventListener('focus', lookQuietly);
    };
  }, [list]);
}
