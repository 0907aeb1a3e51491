const reported = new Set<string>();

/** Whether work failed because somebody ended it on purpose: nobody needs to hear of that. */
export const wasEnded = (error: unknown): boolean => error instanceof DOMException && error.name === 'AbortError';

/**
 * Reports a mistake of the program's own: the window goes on, and the console and the tests hear of it, once. `what` names
 * what failed, such as an effect. What a person's files or computer cause is no fault: tell the person.
 */
export function reportFault(what: string, error: unknown): void {
  if (wasEnded(error)) return;
  const text = `${what}: ${error instanceof Error ? error.message : String(error)}`;
  if (reported.has(text)) return;
  reported.add(text);
  const fault = new Error(text, { cause: error });
  const report = (globalThis as { reportError?: (error: Error) => void }).reportError;
  if (report) report(fault);
  // Node has nothing of the kind.
  else queueMicrotask(() => { throw fault; });
}

/** For `catch`: reports what failed and goes on with something else. */
export const faultIn = <Instead = undefined>(what: string, instead?: Instead) => (error: unknown): Instead => {
  reportFault(what, error);
  return instead as Instead;
};

/** What a request for a file that is gone ends with. */
export const NO_ANSWER = 'Failed to fetch';

/** Reports what failed, unless a damaged or missing file may be the cause, which is no fault of the program. */
export function reportMistake(what: string, error: unknown): void {
  const isOurs = error instanceof ReferenceError || (error instanceof TypeError && error.message !== NO_ANSWER);
  if (isOurs) reportFault(what, error);
}
