/** Whether a decoder failed over what it was given. Files that can't be read fail with other errors. */
export const isDamage = (error: unknown): boolean => error instanceof DOMException;
