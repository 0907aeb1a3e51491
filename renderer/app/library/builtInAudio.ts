import { useEffect, useState } from 'react';
import { faultIn } from '../../bridge/faults';
import { invokeMain } from '../../bridge/invoke';
import { builtInNames } from '../editing/importPaths';

export interface BuiltInSound {
  path: string;
  name: string;
  /** 0 when it is not known. */
  seconds: number;
}

export interface BuiltInAudio {
  music: readonly BuiltInSound[];
  sounds: readonly BuiltInSound[];
}

const NONE: BuiltInAudio = { music: [], sounds: [] };

/** The songs and sounds that come with the program; null until they are there. A first start makes them, which takes a while. */
export function useBuiltInAudio(): BuiltInAudio | null {
  const [audio, setAudio] = useState<BuiltInAudio | null>(null);
  useEffect(() => {
    let isShown = true;
    void invokeMain<BuiltInAudio>('library:audio').catch(faultIn('library:audio', NONE)).then((answer) => {
      for (const { path, name } of [...answer.music, ...answer.sounds]) builtInNames.set(path, name);
      if (isShown) setAudio(answer);
    });
    return () => { isShown = false; };
  }, []);
  return audio;
}
