/*
 * Checks the cache sizes worked out from installed memory, in whole megabytes.
 */
import { expect, test } from 'vitest';
import { defaultPreferences } from '../../../src/core/project/preferences';
import { cacheLimits } from './followPreferences';

const MB = 2 ** 20;
const limits = (installedGb: number, change = {}) => {
  const { pictures, sounds } = cacheLimits(installedGb * 1024 * MB, { ...defaultPreferences().memory, ...change });
  return [Math.round(pictures / MB), Math.round(sounds / MB)];
};

test('caches grow with the memory that others leave, within limits', () => {
  // With 10 GB left of 16, a fiftieth is 204.8 MB; a quarter of that, 51.2, is raised to the
  // least, 64.
  expect([limits(16), limits(16, { optimizeRenderingFor: 'memory' }), limits(4), limits(512)]).toEqual([[205, 102], [64, 26], [64, 24], [1024, 256]]);
});
