import { markMessage } from './translator';

const full = markMessage('The disk is full. Make room on it and try again.');
const closed = markMessage('You may not write or read there. Choose another folder.');
const silent = markMessage('The disk does not answer. Is it still connected?');

/**
 * What a person can do about the system's errors, by their code, and the words by which FFmpeg tells of some. It speaks of `ENOENT` and
 * `EIO` also where a file that it reads is gone or damaged.
 */
const REMEDIES: Readonly<Record<string, readonly [remedy: string, words?: RegExp]>> = {
  ENOSPC: [full, /No space left on device/],
  EDQUOT: [full, /Disk quota exceeded/],
  EFBIG: [markMessage('That disk takes no file as large as this one: many sticks end at 4 GB. Choose another disk.'), /File too large/],
  EROFS: [markMessage('That disk can only be read. Choose another folder.')],
  EACCES: [closed, /Permission denied/],
  EPERM: [closed],
  ENOENT: [markMessage('The file or its folder is not there any more. Is its disk still connected?'), /Error writing .*: No such file/],
  EIO: [silent, /(?:Error writing|Error closing|write_frame).*: Input\/output error/],
  ENODEV: [silent],
  ENXIO: [silent],
  ESTALE: [silent],
  ENOTCONN: [silent],
  ETIMEDOUT: [silent],
  EHOSTDOWN: [silent],
  ENAMETOOLONG: [markMessage('That name is too long. Choose a shorter one.')],
  // Node reads no more at once. Of the files that are read whole, only timelines with media inside grow so large.
  ERR_FS_FILE_TOO_LARGE: [markMessage('The file is larger than 2 GB. Save it without the media inside where it was made.')],
};

/** The marked text for an error of the system's about a file. Others keep their own words, such as that of a program that couldn't start. */
export function remedyFor(error: unknown): string | undefined {
  const { code, syscall = '' } = (error ?? {}) as NodeJS.ErrnoException;
  return syscall.startsWith('spawn') ? undefined : REMEDIES[String(code)]?.[0];
}

/** Words for a person for what FFmpeg said of a disk; nothing where it said something else. */
export const remedyIn = (said: string): string | undefined => Object.values(REMEDIES).find(([, words]) => words?.test(said))?.[0];
