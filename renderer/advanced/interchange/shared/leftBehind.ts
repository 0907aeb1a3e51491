import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { Sequence } from '../../../../src/core/model/sequence';
import { hasSpeedRamp } from '../../../model/time/speedRamp';
import { allClips } from '../../../model/timeline/lookup';
import { shotsOf } from '../../../model/timeline/shots';

/** What some formats carry and others don't, as counts of what stays behind. */
interface FurtherLosses {
  transitions?: number;
  /** Whether a clip loses its speed, or its direction. */
  isRetimed?(clip: Clip): boolean;
  /** Whether a clip is left out altogether. */
  isLost?(clip: Clip): boolean;
  /** Whether disabled clips are. */
  losesDisabled?: boolean;
}

/** What a timeline file can't carry of a sequence, for the person; nothing when all of it travels. */
export function leftBehind(sequence: Sequence, { transitions = 0, isRetimed = () => false, isLost = () => false, losesDisabled = false }: FurtherLosses): string | undefined {
  const isOff = ({ enabled }: Clip) => losesDisabled && !enabled;
  // A picture and its sound count as one.
  const count = (has: (clip: Clip) => unknown, off = false) => new Set(allClips(sequence).filter((clip) => isOff(clip) === off && has(clip)).map(shotsOf(sequence))).size;
  const losses: [n: number, text: (n: number) => string][] = [
    [count(({ frameHold, kind }) => frameHold && kind !== 'audio'), (n) => t('{n, plural, one {# frame hold} other {# frame holds}}', { n })],
    [count(hasSpeedRamp), (n) => t('{n, plural, one {# speed ramp} other {# speed ramps}}', { n })],
    [count(({ multicam }) => multicam), (n) => t('{n, plural, one {# multi-camera clip} other {# multi-camera clips}}', { n })],
    [count((clip) => !hasSpeedRamp(clip) && isRetimed(clip)), (n) => t('{n, plural, one {# changed speed} other {# changed speeds}}', { n })],
    [transitions, (n) => t('{n, plural, one {# transition} other {# transitions}}', { n })],
    [count(isLost), (n) => t('{n, plural, one {# clip without a file} other {# clips without a file}}', { n })],
    [count(isOff, true), (n) => t('{n, plural, one {# disabled clip} other {# disabled clips}}', { n })],
  ];
  const list = losses.filter(([n]) => n > 0).map(([n, text]) => text(n)).join(', ');
  return list ? t('Left out: {list}', { list }) : undefined;
}
