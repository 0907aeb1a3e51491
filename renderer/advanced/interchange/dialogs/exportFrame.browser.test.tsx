/*
 * Checks that exporting a frame takes the picture of the monitor that has the focus. The source
 * monitor gets a red matte and the sequence a blue one, so the colour of the written file tells
 * which of them was drawn. The host is faked: it names the path and collects the bytes instead of
 * writing them.
 */
import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { addTestItem } from '../../../model/timeline/testTimeline';
import { clearPage } from '../../../ui/testing';
import { dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { activeOf } from '../../core/store/edits';
import { getState, set } from '../../core/store/store';
import { showDialog } from '../../showDialog';

register(import.meta.glob(['./exportFrame.dialog.tsx', '../../commands/export.commands.ts'], { eager: true, import: 'default' }));

afterEach(clearPage);

type Bytes = Uint8Array<ArrayBuffer>;

/** Which of the two colours a picture file has. */
async function colorOf(file: Bytes): Promise<string> {
  // The whole picture is shrunk to one pixel, of which red and blue are compared: 255 against 0 is
  // red.
  const context = new OffscreenCanvas(1, 1).getContext('2d')!;
  context.drawImage(await createImageBitmap(new Blob([file])), 0, 0, 1, 1);
  const [red = 0, , blue = 0] = context.getImageData(0, 0, 1, 1).data;
  return red > blue ? 'red' : 'blue';
}

test.each([['source-monitor', 'red'], ['program-monitor', 'blue']] as const)('with the focus in the %s, its frame is exported', async (focusedPanel, color) => {
  const written: Bytes[] = [];
  const exportFrame = () => {
    // Focus and source are set right before the command, which has to find them in place when it
    // runs.
    set(({ source }) => ({ focusedPanel, source: { ...source, itemId: 'red', playhead: 3 } }));
    void dispatch('file.export.frame');
  };
  await showDialog(exportFrame, (project) => {
    const sequence = activeOf(project)!;
    addTestItem({ project, sequence }, { id: 'red', kind: 'color-matte', color: '#ff0000', durationFrames: 500 });
    addTestItem({ project, sequence }, { id: 'blue', kind: 'color-matte', color: '#0000ff', durationFrames: 500 });
    // The program monitor shows the sequence, so its first clip has to be the blue matte.
    sequence.videoTracks[0]!.clips[0]!.itemId = 'blue';
  }, {
    'sx:dialog.save': () => '/frame.png', 'sx:media.writeFile': ([, bytes]: [string, Bytes]) => { written.push(bytes); },
  });
  // The box starts ticked. Unticking it keeps the export from importing a file that was never
  // really written.
  await userEvent.click(page.getByRole('checkbox', { name: 'Import into project' }));
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => getState().toasts.at(-1)?.text).toBe('Exported frame.png');
  expect(await colorOf(written[0]!)).toBe(color);
});
