const twoDigits = (value: number) => String(value).padStart(2, '0');

/** Seconds as "m:ss", or "m:ss.cc" with hundredths. Nothing is rounded up, and negative times show as zero. */
export function formatTime(seconds: number, hundredths = false): string {
  const time = Math.max(0, seconds);
  const minutes = Math.floor(time / 60);
  const rest = time - minutes * 60;
  const whole = Math.floor(rest);
  const text = `${minutes}:${twoDigits(whole)}`;
  return hundredths ? `${text}.${twoDigits(Math.floor((rest - whole) * 100))}` : text;
}
