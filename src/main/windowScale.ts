import path from 'node:path';
import { StoredJson } from './host/storedJson';
import { fieldsOf } from './services/checks';

const displayFile = (userData: string) => new StoredJson(path.join(userData, 'display.json'));

/** Pixels of the screen for one of the window's: a person's percent of the desktop's own number. Nothing: as the desktop has it. */
export async function windowScale(userData: string, percent: number): Promise<number | undefined> {
  if (percent === 100) return undefined;
  const { scale } = fieldsOf(await displayFile(userData).read());
  const desktop = typeof scale === 'number' && scale >= 0.5 && scale <= 8 ? scale : 1;
  return (desktop * percent) / 100;
}

/** Only a window without a scale of its own can tell the desktop's. */
export async function rememberDesktopScale(userData: string, percent: number, pixelRatio: number): Promise<void> {
  if (percent === 100) await displayFile(userData).write({ scale: pixelRatio });
}
