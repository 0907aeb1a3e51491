/*
 * Sends a long film through the real worker and compares the outcome with what `serializeProject`
 * makes in one go. The slices must join into the same text, both as a plain project file and
 * inside a journal entry.
 */
import { expect, test } from 'vitest';
import { createClip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { createProject } from '../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../src/core/model/sequence';
import { parseProjectFile, serializeProject } from '../../../src/core/project/file';
import { journalEntryText, projectFileText } from './projectFileText';

/** Long enough to be written in several slices, with the odd things that lists and records hold. */
function longFilm(): Project {
  const project = createProject('Länge "1"');
  const sequence = createSequence('Cut', defaultSequenceSettings());
  // So many clips outlast one slice of time, and `JSON.stringify` leaves out a property that is
  // undefined, which the pieces have to match.
  sequence.videoTracks[0]!.clips = Array.from({ length: 20_000 }, (_, i) => createClip({ start: i, label: undefined }));
  // Its first mixer slot stays empty.
  sequence.audioTracks[0]!.sends![1] = null;
  project.sequences[sequence.id] = sequence;
  return project;
}

/**
 * The two texts are made at different moments. The pattern stops at the end of its line, so it
 * relies on the indented form.
 */
const withoutTime = (text: string) => text.replace(/"savedAt": ".*"/, '');

test('the worker writes the very file, and the journal holds it', async () => {
  const project = longFilm();
  const expected = withoutTime(serializeProject(project, '2.0.0'));
  // Compared as a boolean, a difference fails without printing both long texts.
  expect(withoutTime(await projectFileText(project, '2.0.0')) === expected).toBe(true);
  const entry = JSON.parse(await journalEntryText(project, '/a.movrivid', '2.0.0')) as Record<string, string>;
  expect([Object.keys(entry), entry.name, entry.path]).toEqual([['name', 'path', 'project'], 'Länge "1"', '/a.movrivid']);
  expect(withoutTime(entry.project!) === expected).toBe(true);
  expect(Object.keys(parseProjectFile(entry.project!).sequences)).toEqual(Object.keys(project.sequences));
});
