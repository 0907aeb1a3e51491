import { remedyFor } from '../../packages/app-core/i18n/systemErrors';
import { t, translateValue } from '../../packages/app-core/i18n/translator';
import { MissingProgramError } from '../../packages/desktop-shell/programs';
import { CHANNELS } from './channels';
import type { RequestHandlers } from './requests';

/** Joins areas of requests. Every name has one handler and stands in the allow list. */
export function joinHandlers(areas: readonly RequestHandlers[]): ReadonlyMap<string, (payload: unknown) => unknown> {
  const joined = new Map<string, (payload: unknown) => unknown>();
  for (const [name, handler] of areas.flatMap((area) => Object.entries(area))) {
    if (!CHANNELS.includes(name)) throw new Error(`The request ${name} is not in the allow list.`);
    if (joined.has(name)) throw new Error(`The request ${name} has two handlers.`);
    joined.set(name, handler);
  }
  return joined;
}

/** The reason of a failure as a person reads it. */
export const reasonOf = (error: unknown): string => {
  const shown = readable(error);
  return shown instanceof Error ? shown.message : String(shown);
};

/** The error as a person reads it, in the program's language. */
export function readable(error: unknown): unknown {
  if (error instanceof MissingProgramError) {
    const [program] = error.programs;
    return new Error(t('{program} is needed for this. Install it with: sudo apt-get install {program}', { program }));
  }
  const remedy = remedyFor(error);
  return remedy ? new Error(translateValue(remedy), { cause: error }) : error;
}
