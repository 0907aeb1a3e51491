import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { createProject } from '../../../../src/core/model/project';
import { clearPage, show } from '../../../ui/testing';
import { register } from '../../core/registry/register';
import { set } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { INFO, openForTest } from '../../core/testing';
import { DialogHost } from '../../shell/DialogHost';

register(import.meta.glob('./*.dialog.tsx', { eager: true, import: 'default' }));

afterEach(clearPage);

test('the report tells what the computer has, and leaves the monitors their drawing contexts', async () => {
  openForTest(createProject('Film'));
  const monitor = new OffscreenCanvas(1, 1).getContext('webgl2')!;
  set({ info: null, dialogs: [] });
  show(<main data-density="compact"><DialogHost /></main>);
  openDialog('system-report');
  for (let count = 0; count < 20; count++) {
    set({ info: { ...INFO } });
    await new Promise(requestAnimationFrame);
  }
  const report = page.getByText('Platform: linux x64');
  await expect.element(report).toBeVisible();
  expect(report.element().textContent?.split('\n')).toEqual([
    'Movri Video Editor 1.2.0', 'Platform: linux x64', 'Shell 1.2.0, Chrome 142.0, Node.js 22.1.0', 'ffmpeg: ffmpeg version 7', 'Encoders available: 2',
    'Hardware decoders: cuda, vaapi', 'Hardware encoders: none reported', 'WebGL2: available', 'Scratch: /u/Scratch',
  ]);
  expect(monitor.isContextLost()).toBe(false);
});
