/*
 * Checks that name, ending and recognition of project files agree, with both kinds of slashes,
 * capitals and a foreign last ending.
 */
import { expect, test } from 'vitest';
import { isProjectFile, projectEnding, projectNameOf } from './endings';

test.each([
  ['/films/Trip.movrivid', 'Trip', '.movrivid'],
  ['C:\\films\\Cut.corvel.CORVEL', 'Cut.corvel', '.CORVEL'],
  ['/films/Cut.corvel.mp4', 'Cut.corvel.mp4', ''],
])('%s is called %s', (path, name, ending) => {
  expect([projectNameOf(path), projectEnding(path), isProjectFile(path)]).toEqual([name, ending, ending !== '']);
});
