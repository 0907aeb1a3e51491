/*
 * Plays an installation of a font through followFonts: the pretended main process first lists no
 * added fonts, then one, and a focus event makes the window look again. Text measured on a canvas
 * shows whether the font really took effect.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { FontFile } from '../../../src/core/model/fonts';
import { pretendMain } from '../../bridge/testing';
import { letters } from '../../render/overlay/fonts';
import { followFonts } from './installedFonts';

const FILE = new URL('../../../node_modules/@fontsource/anton/files/anton-latin-400-normal.woff2', import.meta.url).href;

test('a font that somebody installs meanwhile is there when they come back', async () => {
  const added: FontFile[] = [];
  const main = pretendMain({ 'fonts:added': () => added, 'sx:media.fonts': () => ['Kestrel'], 'media:url': () => FILE });
  onTestFinished(followFonts());
  const context = new OffscreenCanvas(1, 1).getContext('2d')!;
  const width = () => {
    // Until Kestrel is loaded, the text falls back to sans-serif. The file behind it is Anton,
    // which is much narrower, hence the 0.9 below.
    context.font = '80px "Kestrel", sans-serif';
    return context.measureText('Altitude').width;
  };
  const [before, redrawn] = [width(), vi.fn()];
  letters.subscribe(redrawn);
  added.push({ path: '/fonts/Kestrel.ttf', family: 'Kestrel', weight: '400', stretch: '100%', style: 'normal' });
  window.dispatchEvent(new Event('focus'));
  await expect.poll(() => redrawn.mock.calls.length).toBe(1);
  expect(width()).toBeLessThan(before * 0.9);
  window.dispatchEvent(new Event('focus'));
  // One look when following began and one for each focus event make three. The address was still
  // asked for once, since takeAdded remembers paths it has handled.
  await expect.poll(() => main.payloads('fonts:added').length).toBe(3);
  expect(main.payloads('media:url')).toEqual(['/fonts/Kestrel.ttf']);
});
