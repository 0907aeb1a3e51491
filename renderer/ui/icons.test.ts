/*
 * Holds the name lists, the sprite and the tables made from them to one another.
 */
import { expect, test } from 'vitest';
import { EDITOR_ICON_NAMES, ICON_NAMES } from './iconNames';
import { EDITOR_ICONS, ICONS } from './icons';
import sprite from './icons.svg?raw';

test('every name has a drawing of its own, and every drawing a name', () => {
  expect([ICON_NAMES.length, EDITOR_ICON_NAMES.length]).toEqual([116, 98]);
  const ids = [...sprite.matchAll(/<symbol id="([^"]+)"/g)].map(([, id]) => id);
  // Compares sorted lists and not sets, so that an id drawn twice fails as well.
  expect(ids.toSorted()).toEqual([...ICON_NAMES, ...EDITOR_ICON_NAMES.map((name) => `editor-${name}`)].toSorted());
  expect(ICONS.stop).toContain('M5.5 5.5h13v13h-13z');
  expect(EDITOR_ICONS.stop).not.toBe(ICONS.stop);
});
