import type { Context } from './canvas';

/** Numbers that each command takes. */
const ARGUMENTS: Readonly<Record<string, number>> = { M: 2, L: 2, C: 6, Q: 4 };

/**
 * Adds an outline to the context's path. The data has the commands M, L, C, Q and Z, in either case, and coordinates
 * in a box of 100 × 100, which are multiplied by the scales.
 */
export function tracePathData(context: Context, data: string, scaleX: number, scaleY: number): void {
  const tokens = data.match(/[MLCQZ]|-?\d+(?:\.\d+)?/gi) ?? [];
  let command = '';
  let at = 0;
  while (at < tokens.length) {
    const token = tokens[at]!;
    if (/[a-z]/i.test(token)) {
      command = token.toUpperCase();
      at++;
      if (command === 'Z') {
        context.closePath();
        command = '';
      }
      continue;
    }
    const count = ARGUMENTS[command];
    if (!count) {
      at++;
      continue;
    }
    const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] =
      tokens.slice(at, at + count).map((number, i) => Number(number) * (i % 2 ? scaleY : scaleX));
    at += count;
    if (command === 'M') {
      context.moveTo(a, b);
      command = 'L';
    } else if (command === 'L') context.lineTo(a, b);
    else if (command === 'Q') context.quadraticCurveTo(a, b, c, d);
    else context.bezierCurveTo(a, b, c, d, e, f);
  }
}
