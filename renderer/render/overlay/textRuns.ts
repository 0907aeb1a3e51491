import type { Context } from './canvas';

/** A piece of a line that is drawn at once. */
export interface TextRun {
  text: string;
  /** Pixels, with the spacing after the last letter. */
  width: number;
  /** In lines that run downwards: a character that stands upright instead of lying on its side. */
  upright: boolean;
}

/**
 * Characters that stand upright in lines that run downwards, also wide digits, letters and marks such as "！". Brackets and long vowels lie
 * on their side.
 */
const UPRIGHT = /([\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Extended_Pictographic}、。！-＇＊-，．-９？-Ｚａ-ｚ￠￡￥￦])/u;
/** Marks that end a phrase in the lower left corner of their square, and in the upper right one of lines that run downwards. */
const IN_CORNER = /[、。，．]/;

const spacingOf = (context: Context) => Number.parseFloat(context.letterSpacing) || 0;
const emOf = (context: Context) => Number.parseFloat(/([\d.]+)px/.exec(context.font)?.[1] ?? '0');

/** A line in the context's font. Lines that run downwards set each East Asian character upright in a square. */
export function runsOf(context: Context, line: string, downwards: boolean): TextRun[] {
  const pieces = downwards ? line.split(UPRIGHT).filter(Boolean) : [line];
  return pieces.map((text) => {
    const upright = downwards && UPRIGHT.test(text);
    return { text, upright, width: upright ? emOf(context) + spacingOf(context) : context.measureText(text).width };
  });
}

export function widthOfRuns(context: Context, runs: readonly TextRun[]): number {
  const width = runs.reduce((sum, run) => sum + run.width, 0);
  return runs.some((run) => run.text) ? width - spacingOf(context) : 0;
}

export function drawRuns(context: Context, runs: readonly TextRun[], x: number, y: number, how: 'fillText' | 'strokeText'): void {
  for (const { text, width, upright } of runs) {
    if (upright) drawUpright(context, text, x, y, how);
    else context[how](text, x, y);
    x += width;
  }
}

function drawUpright(context: Context, text: string, x: number, y: number, how: 'fillText' | 'strokeText'): void {
  const half = emOf(context) / 2;
  context.save();
  context.translate(x + half, y + half);
  context.rotate(-Math.PI / 2);
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.letterSpacing = '0px';
  const aside = IN_CORNER.test(text) ? half : 0;
  context[how](text, aside, -aside);
  context.restore();
}
