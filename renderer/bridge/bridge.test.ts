import { afterEach, expect, test } from 'vitest';
import { baseName } from './files';
import { formatTime } from './formatTime';
import { hasHost, host, hostErrorMessage, setHost } from './host';

test.each([
  [-3, false, '0:00'], [59.999, false, '0:59'], [3725, false, '62:05'], [61.5, true, '1:01.50'], [2.3, true, '0:02.29'],
])('%f seconds, hundredths %s: %s', (seconds, hundredths, text) => expect(formatTime(seconds, hundredths)).toBe(text));

test.each([['C:\\Videos\\clip.mp4', 'clip.mp4'], ['/films/', ''], ['', ''], ['clip.mov', 'clip.mov']])(
  'the last component of "%s" is "%s"', (path, name) => expect(baseName(path)).toBe(name),
);

test.each([
  ["Error invoking remote method 'sx:media.probe': Error: not an absolute path", 'not an absolute path'],
  ["Error invoking remote method 'sx:info': gone", 'gone'],
  ["Then: Error invoking remote method 'a': b", "Then: Error invoking remote method 'a': b"],
  ['Failed to fetch', 'The file or its folder is not there any more. Is its disk still connected?'],
])('%s reads %s', (message, shown) => expect(hostErrorMessage(new Error(message))).toBe(shown));

afterEach(() => {
  setHost(undefined);
  Reflect.deleteProperty(globalThis, 'corvel');
});

test('host members come from the installed services first, then from the page, else they say what is missing', () => {
  expect(hasHost()).toBe(false);
  expect(() => host.media).toThrow('so media is unavailable');
  Object.assign(globalThis, { corvel: { media: 'page' } });
  expect(host.media).toBe('page');
  setHost({ media: 'installed' });
  expect(host.media).toBe('installed');
});
