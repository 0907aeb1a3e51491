/**
 * A text or a path as the value of a filter's option. Two readers take it apart: the filter's own, for which ":" ends the
 * value, and that of the whole chain.
 */
export const quoted = (value: string): string => `'${value.replace(/[\\':]/g, String.raw`\$&`).replaceAll("'", String.raw`'\''`)}'`;

/** A text that FFmpeg draws, as the value of a filter's option: "%" would begin a command of the filter. */
export const drawn = (text: string): string => quoted(text.replace(/[\\%]/g, String.raw`\$&`));
