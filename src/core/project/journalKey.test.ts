/*
 * Pins the keys of unsaved work to exact values, since a key that came out differently would no
 * longer find a copy stored under the old one.
 */
import { expect, test } from 'vitest';
import { hashOfText, journalKey, shortJournalKey, unsavedJournalKey } from './journalKey';

test('a short path is its own key', () => {
  expect(journalKey('/Fotos/Äpfel')).toBe('L2ZvdG9zL8OkcGZlbA');
  expect(shortJournalKey('/Fotos/Äpfel')).toBe('L2ZvdG9zL8OkcGZlbA');
});

test('long paths that end alike have keys of their own', () => {
  // Each path is 48 bytes, so 64 letters of Base64. The last 40 stem from the last 30 bytes, which
  // begin behind the year.
  const [one, other] = ['2023', '2024'].map((year) => `/home/anna/${year}/Our summer holiday film.movrivid`) as [string, string];
  expect(shortJournalKey(one)).toBe(shortJournalKey(other));
  expect(journalKey(one)).not.toBe(journalKey(other));
  expect(journalKey(one).startsWith(shortJournalKey(one))).toBe(true);
  // The file name of a recovery copy keeps only these characters.
  expect(journalKey(one)).toMatch(/^[\w-]+$/);
});

test('the hash is FNV-1a', () => {
  expect([hashOfText(''), hashOfText('a'), hashOfText('foobar')])
    .toEqual(['cbf29ce484222325', 'af63dc4c8601ec8c', '85944171f73967e8']);
  expect(unsavedJournalKey('proj-1')).toBe('unsaved-proj-1');
});
