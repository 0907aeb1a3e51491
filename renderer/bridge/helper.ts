import { invokeMain } from './invoke';

/** Calls one method of the helper program. The main process forwards only the methods that the window may use. */
export function callHelper<Result = unknown>(method: string, params: Readonly<Record<string, unknown>> = {}): Promise<Result> {
  return invokeMain<Result>('helper', { method, params });
}
