/*
 * Draws a title and a caption before and after the fonts are loaded, and compares their pixels.
 * One `FramePictures` lives through the loading; another, made afterwards, shows how the text
 * looks in its own font.
 */
import { expect, test } from 'vitest';
import { createCaptionStyle } from '../../../src/core/model/captions';
import type { DecodedFrame } from '../../../src/core/model/frameGraph';
import { createProject } from '../../../src/core/model/project';
import { createGraphic, createLayer } from '../../model/titles/graphic';
import { loadFonts } from '../../render/overlay/fonts';
import { graph, layer } from '../../render/testing/graphs';
import { FramePictures } from './framePictures';

test('titles and captions that were drawn before their fonts came are drawn anew with them', async () => {
  const project = createProject('Film');
  const title = createGraphic('Title');
  const text = createLayer('text', { text: 'Lake' });
  title.layers.push({ ...text, textStyle: { ...text.textStyle!, fontFamily: 'Pacifico', fontSize: 300 } });
  project.graphics[title.id] = title;
  project.captionStyles.plain = { ...createCaptionStyle(), fontFamily: 'Pacifico', fontSize: 300 };
  const source = { itemId: 'title', sourceFrame: 0, generator: 'graphic' as const, graphicId: title.id };
  const frame = graph(320, 180, [layer('title', { source })], { captions: [{ trackId: 't', cueId: 'c', text: 'Lake', styleId: 'plain' }] });

  // All channel values in one string: a single differing one makes two drawings unequal.
  const inkOf = ({ image }: DecodedFrame) => (image as OffscreenCanvas).getContext('2d')!.getImageData(0, 0, 320, 180).data.join();
  const drawnBy = (pictures: FramePictures) => {
    const { frameFor, overlay } = pictures.of(project, frame, () => undefined);
    return [inkOf(frameFor(source)!), inkOf(overlay!)];
  };
  // Has to draw before `loadFonts`, or there would be no outdated pictures to replace.
  const kept = new FramePictures();
  const substitutes = drawnBy(kept);
  await loadFonts();
  const own = drawnBy(new FramePictures());
  // Proves that the font changes both drawings. Otherwise the check below would pass with outdated
  // pictures too.
  expect(own.map((ink, at) => ink === substitutes[at])).toEqual([false, false]);
  // Project and frame are the same objects as before, so only the fonts can bring about new
  // pictures.
  expect(drawnBy(kept).map((ink, at) => ink === own[at])).toEqual([true, true]);
});
