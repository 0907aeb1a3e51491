import type { Bridge } from './bridge';

/** A main process for tests of screens: the requests it knows, and what it was asked. */
export type Answers = Record<string, (payload: never) => unknown>;

export interface PretendedMain {
  asked: { name: string; payload: unknown }[];
  /** The payloads of one request, in order. */
  payloads(name: string): unknown[];
  /** Sends an event to whoever listens. */
  tell(event: string, payload: unknown): void;
}

/** What screens ask by themselves. */
const USUAL: Answers = {
  'app:pending': () => [], 'app:ready': () => null, 'project:recoverable': () => [], 'project:opened': () => true, 'media:missing': () => [], 'media:replaced': () => [], 'project:defaultDir': () => '/films', 'export:defaultDir': () => '/films',
  'fonts:added': () => [], 'voice:kept': () => true, 'voice:brokenOff': () => null, 'exports:brokenOff': () => false, 'sx:exports.list': () => [],
};

/** Answers the window's requests in place of the main process; an unknown one fails. */
export function pretendMain(answers: Answers): PretendedMain {
  const asked: PretendedMain['asked'] = [];
  const listeners = new Set<readonly [event: string, listener: (payload: unknown) => void]>();
  const bridge: Bridge = {
    invoke: async (name, payload) => {
      asked.push({ name, payload });
      const answer = answers[name] ?? USUAL[name];
      if (!answer) throw new Error(`nobody answers ${name}`);
      return answer(payload as never);
    },
    on(name, listener) {
      const entry = [name, listener] as const;
      listeners.add(entry);
      return () => listeners.delete(entry);
    },
    platform: 'linux',
    pathForFile: () => '',
  };
  Object.assign(globalThis, { movri: bridge });
  return {
    asked,
    payloads: (name) => asked.filter((one) => one.name === name).map(({ payload }) => payload),
    tell: (event, payload) => { for (const [name, listener] of listeners) if (name === event) listener(payload); },
  };
}
