import { afterEach, beforeEach, expect, test } from 'vitest';
import type { HostApi } from './hostApi';
import { createHostAdapter } from './hostAdapter';

let asked: [name: string, payload: unknown][];
let events: Record<string, (payload: unknown) => void>;
let host: HostApi;

beforeEach(() => {
  [asked, events] = [[], {}];
  Object.assign(globalThis, {
    movri: {
      invoke: async (name: string, payload: unknown) => { asked.push([name, payload]); return `answer of ${name}`; },
      on: (name: string, listener: (payload: unknown) => void) => { events[name] = listener; },
    },
  });
  host = createHostAdapter();
});
afterEach(() => { Reflect.deleteProperty(globalThis, 'movri'); });

test('each member asks the service of its own name, with its arguments as one list', async () => {
  expect(await host.project.write('/a.corvel', 'text')).toBe('answer of sx:project.write');
  await host.info();
  expect(host.window.setTitle('Film')).toBeUndefined();
  expect(asked).toEqual([['sx:project.write', ['/a.corvel', 'text']], ['sx:info', []], ['sx:window.setTitle', ['Film']]]);
});

test('requests of an export reach those who answer their kind, until they stop listening', () => {
  const heard: unknown[] = [];
  const ends = [host.exports.onFrameRequest(({ frame }) => heard.push(frame)), host.exports.onFrameRequest(({ frame }) => heard.push(-frame))];
  const ask = (kind: string, frame: number) => events['progress:sx-request']!({ kind, frame, requestId: 'r1', jobId: 'j' });
  ask('frame', 5);
  ask('thumbnail', 6);
  ask('lut', 7);
  ends[0]!();
  ask('frame', 8);
  expect(heard).toEqual([5, -5, -8]);
  host.exports.provideFrame('r1', null, 'no picture');
  expect(asked).toEqual([['sx:respond', { requestId: 'r1', value: null, error: 'no picture' }]]);
});

test('closing asks every handler at once', () => {
  const heard: string[] = [];
  host.window.onBeforeClose(async () => { heard.push('first'); await Promise.resolve(); heard.push('late'); });
  host.window.onBeforeClose(() => { heard.push('second'); });
  host.window.close();
  expect(heard).toEqual(['first', 'second']);
});
