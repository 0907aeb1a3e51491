/** Keeps the desktop from darkening the screen while nobody touches anything. Answers what ends that. */
export function keepScreenOn(): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  const ask = async () => {
    if (document.hidden) return;
    const lock = await navigator.wakeLock.request('screen');
    const release = () => void lock.release();
    if (signal.aborted) release();
    else signal.addEventListener('abort', release, { once: true });
  };
  // Some desktops have no such thing, and show the film all the same.
  const tryToAsk = () => void ask().catch(() => undefined);
  tryToAsk();
  // The browser gives it up with the window's sight.
  document.addEventListener('visibilitychange', tryToAsk, { signal });
  return () => listening.abort();
}
