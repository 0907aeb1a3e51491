import { memo } from 'react';
import { fixed } from '../../../../packages/app-core/i18n/translator';
import type { ScopeOptions } from '../../core/state/color';
import type { ScopePart } from './layout';
import { vectorscopeTargets } from './vectorscope';

const STEPS = 10;
/** Pixels that a label needs. */
const LABEL = 13;

/** The highest code value of a depth. */
const HIGHEST: Record<ScopeOptions['bitDepth'], number> = { 8: 255, 10: 1023, float: 1, hdr: 1 };

/** What a line stands for: percent, or code values of the chosen depth. */
export function levelLabel(share: number, { percentageScale, bitDepth }: Pick<ScopeOptions, 'percentageScale' | 'bitDepth'>): string {
  const highest = percentageScale ? 100 : HIGHEST[bitDepth];
  return highest === 1 ? fixed(share, 1) : String(Math.round(share * highest));
}

function Levels({ part: { x, y, width, height, lines }, options }: { part: ScopePart; options: ScopeOptions }) {
  // In a low scope every other line, or every fifth, has its label.
  const every = [1, 2, 5].find((count) => height / STEPS * count >= LABEL) ?? STEPS;
  return Array.from({ length: STEPS + 1 }, (_, line) => {
    const at = y + height * line / STEPS;
    return (
      <g key={line}>
        <path d={`M${x} ${at}h${width}`} />
        {lines === 'labelled' && line % every === 0 && <text x={x - 6} y={at} textAnchor="end">{levelLabel(1 - line / STEPS, options)}</text>}
      </g>
    );
  });
}

function Wheel({ part: { x, y, width, targets }, options: { colorspace } }: { part: ScopePart; options: ScopeOptions }) {
  return (
    <>
      <circle cx={x + width / 2} cy={y + width / 2} r={width * 0.45} />
      {targets && vectorscopeTargets(width, colorspace).map((target) => (
        <g key={target.name} className="scope-target">
          <rect x={x + target.x - 4} y={y + target.y - 4} width={8} height={8} />
          <text x={x + target.x + 8} y={y + target.y}>{target.name}</text>
        </g>
      ))}
    </>
  );
}

/** What lies under the traces, to read them by. */
export const ScopeLines = memo(({ parts, options }: { parts: readonly ScopePart[]; options: ScopeOptions }) => (
  <svg className="scope-lines" aria-hidden="true">
    {parts.map((part, index) => part.lines && (part.kind === 'vectorscope'
      ? <Wheel key={index} part={part} options={options} />
      : <Levels key={index} part={part} options={options} />))}
  </svg>
));
