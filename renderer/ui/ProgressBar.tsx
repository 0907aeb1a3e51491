import { classes } from './classes';

export interface ProgressBarProps {
  /** 0 to 1, or null while nobody knows how long it takes. */
  value: number | null;
  label: string;
  size?: 'md' | 'lg';
}

export function ProgressBar({ value, label, size = 'md' }: ProgressBarProps) {
  const percent = value === null ? undefined : wholePercent(value);
  return (
    <div
      className={classes('mv-progress', size === 'lg' && 'mv-progress--lg', value === null && 'is-indeterminate')}
      role="progressbar" aria-label={label} aria-valuemin={0} aria-valuemax={100} aria-valuenow={percent}
    >
      <i style={percent === undefined ? undefined : { width: `${percent}%` }} />
    </div>
  );
}

export interface MeterProps {
  /** 0 to 1. */
  value: number;
  label: string;
  /** The level is too high: the bar takes the danger colour. */
  danger?: boolean;
  /** How much of the bar is filled, 0 to 1, when that is not the value itself. */
  fill?: number;
}

/** A level that goes up and down, such as a microphone's. */
export function Meter({ value, label, danger, fill = value }: MeterProps) {
  return (
    <div
      className={classes('mv-progress mv-meter', danger && 'is-danger')}
      role="meter" aria-label={label} aria-valuemin={0} aria-valuemax={100} aria-valuenow={wholePercent(value)}
    >
      <i style={{ width: `${wholePercent(fill)}%` }} />
    </div>
  );
}

function wholePercent(fraction: number): number {
  return Math.round(Math.min(1, Math.max(0, fraction || 0)) * 100);
}
