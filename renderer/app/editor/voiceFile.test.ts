/*
 * Checks against a pretended disk that a voice file grows by appending, and starts over in a new
 * file when writing fails.
 */
import { expect, test } from 'vitest';
import { pretendMain } from '../../bridge/testing';
import { VoiceFile } from './voiceFile';

test('a recording is on the disk while somebody speaks, and whole in another file when its own has gone', async () => {
  const files: Record<string, string> = {};
  pretendMain({
    'voice:save': ({ data, path = `${Object.keys(files).length + 1}.webm` }: { data: Uint8Array; path?: string }) => {
      if (path === 'gone') throw new Error('gone');
      files[path] = (files[path] ?? '') + new TextDecoder().decode(data);
      return path;
    },
  });
  const voice = new VoiceFile('Film');
  const say = (words: string) => { for (const letter of words) voice.add(new Blob([letter])); };
  say('From now on we');
  // The tenth letter starts the write, but that reads the parts only after the loop has ended, so
  // all 14 arrive together.
  await expect.poll(() => files).toEqual({ '1.webm': 'From now on we' });
  say(' walk.');
  expect([await voice.finish(), await voice.finish(), files]).toEqual(['1.webm', '1.webm', { '1.webm': 'From now on we walk.' }]);
  // Makes the next write fail, so that all 21 letters have to go into a second file.
  Object.assign(voice, { path: 'gone' });
  say('!');
  expect([await voice.finish(), files['2.webm']]).toEqual(['2.webm', 'From now on we walk.!']);
});
