/** Seconds: no sequence is longer, but for the numbers in damaged files. */
export const LONGEST_SECONDS = 30 * 24 * 3600;

/** Frames a second that a sequence may have. Files may count samples, too. */
export const FASTEST = 1000;
