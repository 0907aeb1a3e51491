/*
 * Calls arrowMovement with bare objects that hold little more than the key, and counts
 * preventDefault calls to tell a taken key from one left alone.
 */
import type { KeyboardEvent } from 'react';
import { expect, test, vi } from 'vitest';
import { arrowMovement } from './arrowMovement';

test('arrow keys move what lies on the picture their way, with Shift ten times as far, and leave other keys alone', () => {
  const pressed = (key: string, held: Partial<KeyboardEvent> = {}) => {
    const preventDefault = vi.fn();
    const moved = arrowMovement({ key, preventDefault, ...held } as unknown as KeyboardEvent);
    return [moved?.dx, moved?.dy, preventDefault.mock.calls.length];
  };
  expect(['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home'].map((key) => pressed(key)))
    .toEqual([[-2, 0, 1], [2, 0, 1], [0, -2, 1], [0, 2, 1], [undefined, undefined, 0]]);
  // Shift turns the step of 2 into 20; Ctrl leaves the key untouched, even an arrow.
  expect([pressed('ArrowUp', { shiftKey: true }), pressed('ArrowUp', { ctrlKey: true })]).toEqual([[0, -20, 1], [undefined, undefined, 0]]);
});
