const CHECK_MS = 1000;

/** Calls `end`, perhaps more than once, when this program is told to end or the process that started it has gone. */
export function onTimeToEnd(end: () => void): void {
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, end);
  // An orphan gets another parent. The old one's number may soon be somebody else's.
  const parent = process.ppid;
  setInterval(() => { if (process.ppid !== parent) end(); }, CHECK_MS).unref();
}
