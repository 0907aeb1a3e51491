/** A name that every file system takes, and that stays in its folder. */
export function safeFileName(name: string): string {
  return name.replace(/[<>:"/\\|?*\p{Cc}]/gu, '_').replace(/[. ]+$/, '') || '_';
}

/** A name without spaces and signs, as a part of a file's name. Letters of every script stay. */
export const fileNamePart = (name: string): string => name.replace(/[^\p{L}\p{M}\p{N}_.-]+/gu, '_');
