import { t } from '../../packages/app-core/i18n/translator';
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

const full = () => t('The disk is full. Make room on it and try again.');
const closed = () => t('You may not write or read there. Choose another folder.');
const silent = () => t('The disk does not answer. Is it still connected?');

/** What a person can do about the system's errors. Others keep their own words. */
const SYSTEM_ERRORS: Readonly<Record<string, () => string>> = {
  ENOSPC: full,
  EDQUOT: full,
  EROFS: () => t('That disk can only be read. Choose another folder.'),
  EACCES: closed,
  EPERM: closed,
  ENOENT: () => t('The file or its folder is not there any more. Is its disk still connected?'),
  EIO: silent,
  ENODEV: silent,
  ENXIO: silent,
  ESTALE: silent,
  ENOTCONN: silent,
  ETIMEDOUT: silent,
  ENAMETOOLONG: () => t('That name is too long. Choose a shorter one.'),
  // Node reads no more at once. Of the files that are read whole, only timelines with media inside grow so large.
  ERR_FS_FILE_TOO_LARGE: () => t('The file is larger than 2 GB. Save it without the media inside where it was made.'),
};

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
  const words = SYSTEM_ERRORS[String((error as NodeJS.ErrnoException | null)?.code)];
  return words ? new Error(words(), { cause: error }) : error;
}
