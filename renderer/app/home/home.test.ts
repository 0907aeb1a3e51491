/*
 * Checks the edges of today and yesterday in editedLabel.
 */
import { expect, test } from 'vitest';
import { editedLabel } from '../../bridge/dates';

/**
 * Months count from 0: ten past midnight on 1 March, so yesterday is 28 February.
 */
const now = new Date(2026, 2, 1, 0, 10);

test.each([
  [new Date(2026, 2, 1, 0, 5), /^Today, \d/],
  [new Date(2026, 1, 28, 23, 59), /^Yesterday, .*59/],
  [new Date(2026, 1, 27, 23, 59), /^(?!Yesterday).*2026/],
])('%s was last edited', (edited, label) => {
  expect(editedLabel(edited.getTime(), now)).toMatch(label);
});
