import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, expect, test } from 'vitest';
import { newEffect } from '../renderer/model/effects/effects';
import { toText } from '../renderer/model/saving/projectText';
import { addTestItem, testClip, testTimeline } from '../renderer/model/timeline/testTimeline';
import { rational } from '../src/core/time/rational';
import { closePrograms, startProgram, until } from './program';

const folder = mkdtempSync(path.join(tmpdir(), 'movri-color-'));
const at = (name: string) => path.join(folder, name);
afterEach(closePrograms);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const [WIDTH, HEIGHT] = [320, 180];

/** Soft and pale: browsers and FFmpeg differ about the colours of edges and, without a graphics card, about a full blue. */
const PICTURE = `testsrc2=s=${WIDTH}x${HEIGHT}:r=25:d=2,gblur=8,eq=saturation=0.3,scale=out_color_matrix=bt709,format=yuv420p`;

function makeFilm(): void {
  const colors = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'];
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', PICTURE, ...colors, '-crf', '5', at('take.mp4')]);
  // The vignette, the look and the secondary correction are no part of the table.
  const grade = newEffect('ruzudod', undefined, {
    temperature: 25, tint: -20, exposure: 0.4, contrast: 20, highlights: -30, shadows: 25, whites: 10, blacks: -8, saturation: 130,
    rgbCurve: [0, 0.05, 0.5, 0.4, 1, 0.95], shadowsWheel: [0.1, -0.05, -0.05], highlightsLuma: -10,
  });
  const context = testTimeline({ V1: [testClip(0, 50, { id: 'clip', itemId: 'take', name: 'Ridge walk.mp4', sourceDuration: 50, effects: [grade] })], A1: [] });
  const video = {
    index: 0, codec: 'h264', width: WIDTH, height: HEIGHT, frameRate: rational(25), pixelAspect: rational(1), fieldOrder: 'progressive' as const, bitDepth: 8,
    hasAlpha: false, durationSeconds: 2,
  };
  addTestItem(context, { id: 'take', parentId: null, media: { path: at('take.mp4'), fileName: 'take.mp4', container: 'mp4', sizeBytes: 1, durationSeconds: 2, audio: [], video } });
  Object.assign(context.sequence.settings, { frameWidth: WIDTH, frameHeight: HEIGHT });
  writeFileSync(at('Film.corvel'), toText({ ...context.project, movri: { mode: 'advanced' } }, '1.0.0'));
  writeFileSync(at('zenity'), `#!/bin/sh\necho '${at('grade.cube')}'\n`);
  chmodSync(at('zenity'), 0o755);
}

/** How like a picture is to the film's first one under a filter, in decibels. */
function likeness(picture: string, filter: string): number {
  const compare = `[0]format=gbrp[shown];[1]trim=end_frame=1,scale=in_color_matrix=bt709,format=gbrp${filter}[film];[shown][film]psnr`;
  const said = execFileSync('bash', ['-c', 'ffmpeg -hide_banner -i "$0" -i "$1" -lavfi "$2" -frames:v 1 -f null - 2>&1', picture, at('take.mp4'), compare], { cwd: folder });
  return Number(/average:([\d.]+)/.exec(said.toString())?.[1]);
}

test('FFmpeg grades a film by an exported table as the monitor does', async () => {
  makeFilm();
  const { page } = await startProgram({ settings: { onboardingDone: true }, args: [at('Film.corvel')], env: { PATH: `${folder}:${process.env.PATH}` } });
  await page.getByRole('tab', { name: 'Color', exact: true }).click();
  const lanes = (await page.locator('.tracks-lanes').boundingBox())!;
  await page.mouse.click(lanes.x + 10, lanes.y + 20);
  await page.getByRole('toolbar', { name: 'Ruzudod Color' }).getByRole('button', { name: 'More' }).click();
  await page.getByRole('menuitem', { name: 'Export .cube' }).click();
  await until(() => existsSync(at('grade.cube')), 'the table');
  await page.getByText('Exported grade.cube').waitFor();
  const canvas = page.locator('canvas.monitor-picture');
  const drawn = at('drawn.png');
  await expect.poll(async () => {
    const url = await canvas.evaluate((element: HTMLCanvasElement) => element.toDataURL());
    writeFileSync(drawn, Buffer.from(url.split(',')[1]!, 'base64'));
    return likeness(drawn, ',lut3d=grade.cube:interp=trilinear');
  }, { timeout: 15_000 }).toBeGreaterThan(35);
  expect(likeness(drawn, '')).toBeLessThan(25);
});
