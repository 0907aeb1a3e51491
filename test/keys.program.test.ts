/*
 * Checks in the running program that single keys still act on the film after the mouse has used
 * some control, and that shortcuts work under a Russian keyboard layout. The first test crosses a
 * table of uses with a table of keys, compares what the page shows before and after the key, and
 * gathers the failures. The second sends its shortcuts through the X display, so that they pass
 * the system's layout. Both import films made once with FFmpeg, whose picture and sound become
 * separate clips.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { closePrograms, startProgram, until } from './program';

const media = mkdtempSync(path.join(tmpdir(), 'movri-keys-'));
const file = (name: string) => path.join(media, name);

/** By their places on the system's keyboard. */
const KEY_NUMBERS = { a: 38, s: 39, z: 52, x: 53, v: 55 };

beforeAll(() => {
  for (const colour of ['red', 'green']) {
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', `color=${colour}:s=320x180:r=30:d=4`, '-f', 'lavfi', '-i', 'sine=d=4', '-pix_fmt', 'yuv420p', file(`${colour}.mp4`)]);
  }
});
afterEach(closePrograms);
afterAll(() => rmSync(media, { recursive: true, force: true }));

test('whatever the mouse was used on, the next key is the film\'s', async () => {
  const program = await startProgram({ settings: { onboardingDone: true } });
  const { page } = program;
  await program.dropFiles(700, 400, ['red.mp4', 'green.mp4'].map(file));
  const clips = page.locator('[data-clip]');
  await until(async () => await clips.count() === 4, 'the clips');

  // Returns a function instead of clicking, so the table of uses can hold it and run it again for
  // each key.
  const click = (role: Parameters<Page['getByRole']>[0], name: string | RegExp) => () => page.getByRole(role, { name }).first().click();
  const firstClip = () => clips.first().click({ position: { x: 40, y: 8 } });
  const choose = (list: string, name: string) => async () => {
    await click('combobox', list)();
    await click('option', name)();
  };
  const drag = (slider: string) => async () => {
    const { x, y, width, height } = (await page.getByRole('slider', { name: slider }).first().boundingBox())!;
    await page.mouse.move(x + width / 2, y + height / 2);
    await page.mouse.down();
    await page.mouse.move(x + width / 2 + 9, y + height / 2, { steps: 2 });
    await page.mouse.up();
  };
  /** Opens what floats, goes on inside by keyboard, and leaves it. */
  const visit = (opener: string) => async () => {
    await click('button', opener)();
    await page.keyboard.press('Tab');
    await page.keyboard.press('Escape');
  };
  // The uses run in this order on the same film, and some rely on the one before: a look needs the
  // Color tab, and its kind needs a transition. The pattern /ute Music/ fits both Mute and Unmute,
  // as the lane is switched once for each key.
  const uses: Record<string, () => Promise<unknown>> = {
    'a tool': click('button', 'Zoom out'),
    'the scale': drag('Zoom'),
    'a lane': click('button', /ute Music/),
    'the ruler': () => page.getByRole('slider', { name: 'Playhead' }).click({ position: { x: 40, y: 8 } }),
    'a cut': click('button', 'Cut at 0:04'),
    'the player': click('button', 'Next frame'),
    'the volume': drag('Preview volume'),
    'the quality': choose('Preview quality', 'Half'),
    'the shape': choose('Video shape', '16:9'),
    'a dialog': visit('Export video'),
    'a menu': visit('More'),
    'what the library shows': click('radio', 'Videos'),
    'a file': click('option', 'green'),
    'a clip': firstClip,
    'a tab': click('radio', 'Color'),
    'a look': click('radio', 'Warm'),
    'a colour': drag('Contrast'),
    'a switch': async () => {
      await click('radio', 'Speed')();
      await click('switch', 'Keep the voice pitch')();
    },
    'the rail': click('button', 'Transitions'),
    'a transition': click('option', 'Cross dissolve'),
    'its kind': choose('Type', 'Push'),
    'a sticker': async () => {
      await click('button', 'Text')();
      await click('radio', 'Stickers')();
      await click('option', 'Arrow')();
    },
  };
  const time = () => page.locator('.player-time b').textContent();
  /** What each key does, as somebody sees it. */
  const keys: Record<string, () => Promise<unknown>> = { ArrowRight: time, s: () => clips.count(), ' ': () => page.getByRole('button', { name: 'Pause' }).count() };
  const deaf: string[] = [];
  for (const [what, use] of Object.entries(uses)) {
    for (const [key, see] of Object.entries(keys)) {
      // Repeated before each key, since the last key and its undoing may have moved the focus. The
      // state is read after the use, so a change the use made isn't taken for the key's.
      await use();
      const before = await see();
      await page.keyboard.press(key);
      // until throws when a second passes without a change. That is noted and the loop goes on, so
      // one run names the deaf combinations together.
      if (!await until(async () => await see() !== before, what, 1000).catch(() => false)) deaf.push(`${key} after ${what}`);
      // Takes the split back, so the next use finds the same clips.
      if (key === 's') await page.keyboard.press('Control+z');
      // Stops the playing; otherwise the time would change by itself and make ArrowRight seem
      // heard.
      if (key === ' ') await page.keyboard.press('k');
    }
  }
  expect(deaf).toEqual([]);
});

test('a keyboard without Latin letters edits texts and cuts the film by the same keys', async () => {
  const program = await startProgram({ settings: { onboardingDone: true } });
  const { page } = program;
  await program.dropFiles(700, 400, [file('red.mp4')]);
  const clips = page.locator('[data-clip]');
  await until(async () => await clips.count() === 2, 'the clip');
  // Away from the film's start, so that the later s has a place to cut.
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('t');
  await page.keyboard.type('Hej');
  execFileSync('setxkbmap', ['ru'], { env: { ...process.env, DISPLAY: program.display } });
  const words = page.getByRole('textbox', { name: 'Text' });
  // All, cut, and twice pasted.
  for (const [letter, text] of [['a', 'Hej'], ['x', ''], ['v', 'Hej'], ['v', 'HejHej']] as const) {
    // Sends the key by its number, as a keyboard would, so the layout decides which letter
    // arrives. For a that is ctrl+38.
    program.xdotool('key', `ctrl+${KEY_NUMBERS[letter]}`);
    await until(async () => await words.inputValue() === text, `${text || 'no text'} after ${letter}`);
  }
  // Leaves the text, so that the next s goes to the film and isn't typed.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  program.xdotool('key', String(KEY_NUMBERS.s));
  // There were three clips: picture, sound and text. Cutting picture and sound makes five, and
  // undoing gives three again.
  await until(async () => await clips.count() === 5, 'the split');
  program.xdotool('key', `ctrl+${KEY_NUMBERS.z}`);
  await until(async () => await clips.count() === 3, 'the film as it was');
});
