import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import { toText } from '../renderer/model/saving/projectText';
import { addTestItem, layout, testClip, testTimeline } from '../renderer/model/timeline/testTimeline';
import { parseProjectFile } from '../src/core/project/file';
import { closePrograms, startProgram, until } from './program';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-commands-'));
afterEach(closePrograms);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('a film is edited by keys and menus alone, and saved as it was left', async () => {
  const file = path.join(folder, 'Film.corvel');
  const pair = (start: number, end: number, linkId: string) => [testClip(start, end, { id: `v${linkId}`, linkId, itemId: 'take' }), testClip(start, end, { id: `a${linkId}`, linkId, itemId: 'take', kind: 'audio' })] as const;
  const pairs = [pair(0, 50, '1'), pair(50, 100, '2'), pair(100, 150, '3')];
  const context = testTimeline({ V1: pairs.map(([video]) => video), V2: [], A1: pairs.map(([, audio]) => audio) });
  addTestItem(context, { id: 'take' });
  writeFileSync(file, toText({ ...context.project, movri: { mode: 'advanced' } }, '1.0.0'));
  const program = await startProgram({ settings: { onboardingDone: true, mode: 'advanced' }, args: [file] });
  const { page } = program;
  await page.locator('.advanced-project', { hasText: 'Test' }).waitFor();
  const choose = async (menu: string, item: string) => {
    await page.getByRole('menubar').getByText(menu, { exact: true }).click();
    await page.getByRole('menu').getByText(item, { exact: true }).click();
  };
  // The first pair is taken out and put back before the others, disabled, and nudged by mistake.
  await page.keyboard.press('d');
  await page.keyboard.press('Control+x');
  await choose('Edit', 'Paste Insert');
  await choose('Clip', 'Enable');
  await choose('Markers', 'Add Marker');
  await page.keyboard.press('Alt+Shift+ArrowRight');
  await choose('Edit', 'Undo');
  await page.keyboard.press('Control+s');
  await until(() => readFileSync(file, 'utf8').includes('Marker 1'), 'the saved film');
  const saved = parseProjectFile(readFileSync(file, 'utf8'));
  const sequence = Object.values(saved.sequences)[0]!;
  const whole = ['0-50@0', '50-100@0', '100-150@0'];
  expect(['V1', 'A1'].map((name) => layout({ project: saved, sequence }, name))).toEqual([whole, whole]);
  expect(sequence.videoTracks[0]!.clips.map(({ id, enabled }) => [id === 'v1', enabled])).toEqual([[false, false], [false, true], [false, true]]);
});
