import { t } from '../../../packages/app-core/i18n/translator';
import type { CurvePoints } from '../../../src/core/color/curves';
import type { ParamValue } from '../../../src/core/model/animation';
import type { ParamDef } from '../../../src/core/model/params';
import type { LiveValueProps } from '../../ui';
import { useSequence } from '../core/store/useApp';
import { CurveEditor } from './CurveEditor';

/** dB at the foot of the curve, and over its height: three of four parts cut, the last one lifts. */
const [FOOT, RANGE] = [-60, 80];
const LEVELS = [-40, -20, 0];

const heightOf = (level: number) => Math.min(1, Math.max(0, (level - FOOT) / RANGE));
const levelAt = (height: number) => Math.round((FOOT + RANGE * height) * 10) / 10;
/** Changes each second number of x0, y0, x1, y1 and so on. */
const changed = (curve: CurvePoints, change: (y: number) => number) => curve.map((value, at) => (at % 2 ? change(value) : value));

/** The levels of a sound's filter in dB, over the frequencies up to half the sample rate. */
export function FilterCurve({ param: { name, default: usual }, value, onPreview, onCommit }: LiveValueProps<ParamValue> & { param: ParamDef }) {
  const highest = (useSequence()?.settings.audioSampleRate ?? 48_000) / 2;
  const shown = (curve: ParamValue) => changed(Array.isArray(curve) ? curve : [], heightOf);
  return (
    <CurveEditor
      label={name} width={300} height={130} isStraight value={shown(value)} usual={shown(usual)}
      scale={{
        across: [0.25, 0.5, 0.75].map((share) => t('{f} Hz', { f: highest * share })),
        up: LEVELS.map((level) => t('{value} dB', { value: String(level).replace('-', '−') })),
      }}
      onPreview={(next) => onPreview?.(next && changed(next, levelAt))} onCommit={(next) => onCommit(changed(next, levelAt))}
    />
  );
}
