/** What SubRip and WebVTT mark in their text: <i>, <font color="…">, <c.yellow>, <v Anna>, <00:01.500>, {\an8}. A "<3" is none. */
const MARKS = /<\/?(?:[bius]|c|v|font|lang|ruby|rt)(?:[\s.][^<>]*)?>|<[\d:.]+>|\{\\[^{}]*\}/gi;

/** A caption's words without the marks of the file that they came from. They stay in the cue, for files that are written. */
export const spokenText = (text: string): string => text.replace(MARKS, '');
