import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test } from 'vitest';
import { toText } from '../renderer/model/saving/projectText';
import { addTestItem, layout, testClip, testTimeline } from '../renderer/model/timeline/testTimeline';
import { parseProjectFile } from '../src/core/project/file';
import type { Program } from './program';
import { closePrograms, startProgram, until } from './program';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-commands-'));
const at = (name: string) => path.join(folder, name);
afterEach(closePrograms);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Three pairs of picture and sound, of two seconds each. */
beforeEach(() => {
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', 'sine=d=6:r=48000', at('tone.wav')]);
  const clips = (kind: 'video' | 'audio') => [0, 1, 2].map((i) => (
    testClip(i * 50, i * 50 + 50, { id: `${kind} ${i}`, kind, linkId: `${i}`, itemId: 'take', inPoint: i * 50, sourceDuration: 150 })
  ));
  const context = testTimeline({ V1: clips('video'), A1: clips('audio') });
  addTestItem(context, { id: 'take', media: {
    path: at('tone.wav'), fileName: 'tone.wav', container: 'wav', sizeBytes: 1, durationSeconds: 6,
    audio: [{ index: 0, codec: 'pcm_s16le', channels: 1, sampleRate: 48_000, layout: 'mono', durationSeconds: 6 }],
  } });
  writeFileSync(at('Film.corvel'), toText({ ...context.project, movri: { mode: 'advanced' } }, '1.0.0'));
});

async function open(env: Record<string, string> = {}): Promise<Program> {
  const program = await startProgram({ settings: { onboardingDone: true }, args: [at('Film.corvel')], env });
  await program.page.locator('.advanced-project', { hasText: 'Film' }).waitFor();
  return program;
}

/** Lets the next dialogs answer what stands in the file "answer": a path, or the button that is pressed. */
function answering(): Record<string, string> {
  writeFileSync(at('zenity'), `#!/bin/sh\ncat '${at('answer')}'\n`);
  chmodSync(at('zenity'), 0o755);
  return { PATH: `${folder}:${process.env.PATH}` };
}

async function choose({ page }: Program, menu: string, ...items: string[]): Promise<void> {
  await page.getByRole('menubar').getByText(menu, { exact: true }).click();
  for (const item of items) await page.getByRole('menu').getByText(item, { exact: true }).last().click();
}

async function saved({ page }: Program, text: RegExp) {
  await page.keyboard.press('Control+s');
  const project = parseProjectFile(await until(() => {
    const found = readFileSync(at('Film.corvel'), 'utf8');
    return text.test(found) ? found : null;
  }, 'the saved film'));
  return { project, sequence: project.sequences[project.activeSequenceId!]! };
}

test('a film is edited by keys and menus alone, and saved as it was left', async () => {
  const program = await open();
  // The first pair is taken out and put back before the others, disabled, and nudged by mistake.
  await program.page.keyboard.press('d');
  await program.page.keyboard.press('Control+x');
  await choose(program, 'Edit', 'Paste Insert');
  await choose(program, 'Clip', 'Enable');
  await choose(program, 'Markers', 'Add Marker');
  await program.page.keyboard.press('Alt+Shift+ArrowRight');
  await choose(program, 'Edit', 'Undo Nudge Clips');
  const film = await saved(program, /Marker 1/);
  const whole = ['0-50@0', '50-100@50', '100-150@100'];
  expect(['V1', 'A1'].map((name) => layout(film, name))).toEqual([whole, whole]);
  expect(film.sequence.videoTracks[0]!.clips.map(({ id, enabled }) => [id === 'video 0', enabled])).toEqual([[false, false], [false, true], [false, true]]);
});

test('a film goes back to its file, and a copy of it leaves it alone', async () => {
  const program = await open(answering());
  const before = readFileSync(at('Film.corvel'), 'utf8');
  await choose(program, 'Markers', 'Add Marker');
  writeFileSync(at('answer'), at('Other.corvel'));
  await choose(program, 'File', 'Save a Copy…');
  await program.page.getByText('Copy saved.').waitFor();
  expect(readFileSync(at('Other.corvel'), 'utf8')).toContain('Marker 1');
  const name = program.page.locator('.advanced-project');
  expect(await name.innerText()).toBe('Film •');
  writeFileSync(at('answer'), 'Revert');
  await choose(program, 'File', 'Revert');
  await until(async () => await name.innerText() === 'Film', 'the film as it was saved');
  expect(readFileSync(at('Film.corvel'), 'utf8')).toBe(before);
});

test('a cut goes out as AAF, OMF and OpenTimelineIO, and comes back in', async () => {
  const program = await open(answering());
  const told = (text: string | RegExp) => program.page.getByText(text).first().waitFor();
  for (const [item, ending, message] of [
    ['AAF…', 'aaf', 'AAF exported.'], ['OMF…', 'omf', 'OMF exported: 1 tracks, 3 clips.'], ['OpenTimelineIO…', 'otio', 'OpenTimelineIO exported.'],
  ] as const) {
    writeFileSync(at('answer'), at(`Cut.${ending}`));
    await choose(program, 'File', 'Export', item);
    await told(message);
    expect(existsSync(at(`Cut.${ending}`))).toBe(true);
  }
  for (const [i, [item, ending]] of ([['Import AAF…', 'aaf'], ['Import OpenTimelineIO…', 'otio']] as const).entries()) {
    writeFileSync(at('answer'), at(`Cut.${ending}`));
    await choose(program, 'File', item);
    await program.page.getByText('Timeline imported.').nth(i).waitFor();
  }
  const { project } = await saved(program, /(?:"videoTracks"[^]*){3}/);
  const cuts = Object.values(project.sequences).map((sequence) => layout({ project, sequence }, 'A1'));
  expect(cuts).toEqual(Array.from({ length: 3 }, () => ['0-50@0', '50-100@50', '100-150@100']));
  // The Project panel shows nothing else that tells them apart.
  expect(new Set(Object.values(project.items).flatMap(({ sequenceId, name }) => (sequenceId ? name : []))).size).toBe(3);
});
