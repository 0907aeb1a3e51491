/*
 * Runs EdgeScroll on a laid-out element in a browser, as its speed depends on the element's box
 * and its steps on animation frames.
 */
import { afterEach, expect, test } from 'vitest';
import { EdgeScroll } from './edgeScroll';
import { clearPage } from './testing';

afterEach(clearPage);

const frames = async (count: number) => { for (let i = 0; i < count; i++) await new Promise(requestAnimationFrame); };

/** An area of 300 by 300 pixels that is scrolled to its middle. */
function openArea(): HTMLElement {
  const area = document.createElement('div');
  area.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 300px; height: 300px; overflow: auto';
  area.innerHTML = '<div style="width: 2000px; height: 2000px"></div>';
  document.body.append(area);
  area.scrollTo(500, 500);
  return area;
}

test('what is carried in over an edge scrolls nothing on its way, and at every edge once it has been farther in', async () => {
  const area = openArea();
  const edge = new EdgeScroll(area, { x: 0, y: 0 }, () => {});
  // All three lie within the 28 pixels of the zone, and without dy none of them counts as having
  // been farther in.
  for (const y of [2, 10, 20]) {
    edge.follow({ x: 150, y }, true);
    await frames(3);
  }
  expect(area.scrollTop).toBe(500);
  // Outside the zone the speed is 0, which arms this direction for the next call.
  edge.follow({ x: 150, y: 150 }, true);
  edge.follow({ x: 150, y: 2 }, true);
  await expect.poll(() => area.scrollTop).toBeLessThan(500);
  edge.stop();
});

test('a clip that is pressed close to an edge and dragged along it stays on its track, though the hand strays a little', async () => {
  const area = openArea();
  const edge = new EdgeScroll(area, { x: 0, y: 0 }, () => {});
  // The depth of 16 is capped by the way moved: 8 less the 10 allowed for straying leaves nothing.
  edge.follow({ x: 150, y: 288, dx: 90, dy: 8 }, true);
  await frames(20);
  expect([area.scrollLeft, area.scrollTop]).toEqual([500, 500]);
  // Now 19 less 10 gives a depth of 9, about 97 pixels a second.
  edge.follow({ x: 150, y: 299, dx: 90, dy: 19 }, true);
  await expect.poll(() => area.scrollTop).toBeGreaterThan(500);
  edge.stop();
});
