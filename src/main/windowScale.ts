import path from 'node:path';
import { PREFERENCE_LIMITS } from '../core/project/preferenceLimits';
import { preferencesFile, StoredJson } from './host/storedJson';
import { fieldsOf } from './services/checks';

const displayFile = (userData: string) => new StoredJson(path.join(userData, 'display.json'));

/**
 * A person's percent of the desktop's own number. It opens the window, and all other preferences are read once the program
 * knows its language.
 */
export async function chosenScale(userData: string): Promise<number> {
  const { uiScale } = fieldsOf(fieldsOf(await preferencesFile(userData).read()).appearance);
  const { min, max } = PREFERENCE_LIMITS.appearance.uiScale;
  return typeof uiScale === 'number' && uiScale >= min && uiScale <= max ? uiScale : 100;
}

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
