import type { Bridge } from './bridge';

const bridge = () => (globalThis as unknown as { movri: Bridge }).movri;

/** One request to the main process. Fails with the message of its handler. */
export function invokeMain<Result = unknown>(name: string, payload?: unknown): Promise<Result> {
  return bridge().invoke(name, payload) as Promise<Result>;
}

/** Subscribes to an event of the main process; the answer ends the subscription. */
export function listenMain<Payload = unknown>(event: string, listener: (payload: Payload) => void): () => void {
  return bridge().on(event, listener as (payload: unknown) => void);
}

/** Requests and events of the main process, for controls that know no program around them. */
export const mainBridge: Pick<Bridge, 'invoke' | 'on'> = { invoke: invokeMain, on: listenMain };
