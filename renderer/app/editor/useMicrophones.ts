import { useCallback, useEffect, useState } from 'react';

export const release = (stream: MediaStream | undefined) => stream?.getTracks().forEach((track) => track.stop());

const offered = async () => (await navigator.mediaDevices.enumerateDevices()).filter(({ kind }) => kind === 'audioinput');

/** The microphones, once the person allowed their use: only then have they names. */
async function microphones(): Promise<MediaDeviceInfo[]> {
  const named = (await offered()).filter(({ label }) => label !== '');
  if (named.length > 0) return named;
  release(await navigator.mediaDevices.getUserMedia({ audio: true }));
  return offered();
}

/** The microphones that can be used, also those that are plugged in later; null until that is known. `look` asks again. */
export function useMicrophones(): { inputs: readonly MediaDeviceInfo[] | null; look(): void } {
  const [inputs, setInputs] = useState<readonly MediaDeviceInfo[] | null>(null);
  const look = useCallback(() => void microphones().catch(() => []).then(setInputs), []);
  useEffect(() => {
    look();
    navigator.mediaDevices.addEventListener('devicechange', look);
    return () => navigator.mediaDevices.removeEventListener('devicechange', look);
  }, [look]);
  return { inputs, look };
}
