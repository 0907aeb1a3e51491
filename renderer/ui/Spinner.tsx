export interface SpinnerProps {
  size?: number;
  /** Makes the ring a status of that name. */
  label?: string;
}

export function Spinner({ size = 18, label }: SpinnerProps) {
  const spoken = label ? { role: 'status', 'aria-label': label } : { 'aria-hidden': true };
  return <span className="mv-spinner" style={{ width: size, height: size }} {...spoken} />;
}
