import { afterEach, expect, test } from 'vitest';
import { EdgeScroll } from './edgeScroll';
import { clearPage } from './testing';

afterEach(clearPage);

const frames = async (count: number) => { for (let i = 0; i < count; i++) await new Promise(requestAnimationFrame); };

test('what is carried in over an edge scrolls nothing on its way, and at every edge once it has been farther in', async () => {
  const area = document.createElement('div');
  area.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 300px; height: 300px; overflow: auto';
  area.innerHTML = '<div style="width: 2000px; height: 2000px"></div>';
  document.body.append(area);
  area.scrollTo(500, 500);
  const edge = new EdgeScroll(area, { x: 0, y: 0 }, () => {});
  for (const y of [2, 10, 20]) {
    edge.follow({ x: 150, y }, true);
    await frames(3);
  }
  expect(area.scrollTop).toBe(500);
  edge.follow({ x: 150, y: 150 }, true);
  edge.follow({ x: 150, y: 2 }, true);
  await expect.poll(() => area.scrollTop).toBeLessThan(500);
  edge.stop();
});
