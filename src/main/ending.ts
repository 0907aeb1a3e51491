/** Milliseconds that the last writes have. A second start waits a little longer for this one to end. */
const LAST_WRITES_MS = 50_000;
const LAST_READS_MS = 1000;

const after = (milliseconds: number) => new Promise<void>((resolve) => { setTimeout(resolve, milliseconds); });

/** Ends with the last writes, or without them once their disk has kept silent for long. */
export const lastWrites = (writes: Promise<unknown>): Promise<unknown> => Promise.race([writes, after(LAST_WRITES_MS)]);

const isAtDisk = () => process.getActiveResourcesInfo().some((what) => what.startsWith('FSReq'));

/** Ends the process. While a disk doesn't answer, `exit` would wait for it, and the program couldn't be started again until it does. */
export async function endProcess(): Promise<void> {
  for (let waited = 0; isAtDisk() && waited < LAST_READS_MS; waited += 50) await after(50);
  if (isAtDisk()) process.kill(process.pid, 'SIGKILL');
  process.exit(0);
}
