import { useEffect, useEffectEvent, useState } from 'react';

/** What is being loaded, and how whoever asked says that it is no longer wanted. */
export interface Loading<Value> {
  value: Promise<Value>;
  drop?: () => void;
}

/**
 * A value that has to be waited for, known by a key: null until it is there. With another key, or without one, it is
 * null again at once, and an answer that comes too late is forgotten.
 */
export function useLoaded<Value>(key: string | null, load: () => Loading<Value | null>): Value | null {
  const [loaded, setLoaded] = useState<{ key: string; value: Value | null } | null>(null);
  const start = useEffectEvent(load);
  useEffect(() => {
    if (key === null) return undefined;
    let isWanted = true;
    const { value: loading, drop } = start();
    void loading.then((value) => { if (isWanted) setLoaded({ key, value }); });
    return () => {
      isWanted = false;
      drop?.();
    };
  }, [key]);
  return loaded?.key === key ? loaded.value : null;
}
