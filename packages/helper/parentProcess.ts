const CHECK_MS = 1000;

/** Whether a process runs, also one of another user. */
export function isAlive(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** Calls `end`, perhaps more than once, when this program is told to end or the process it works for has gone. */
export function onTimeToEnd(parent: number, end: () => void): void {
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, end);
  if (parent) setInterval(() => { if (!isAlive(parent)) end(); }, CHECK_MS).unref();
}
