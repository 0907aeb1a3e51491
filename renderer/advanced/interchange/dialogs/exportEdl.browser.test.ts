/*
 * Exports an EDL through the real dialog, with the host's save box and file writer faked. The film
 * is cut down first so that the default choices, the first video and the first audio track, meet
 * one disabled clip and clips of an item without media. The notice and the proposed file name are
 * then compared with what is expected.
 */
import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { clearPage } from '../../../ui/testing';
import { register } from '../../core/registry/register';
import { activeOf } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { showDialog } from '../../showDialog';

register(import.meta.glob(['./exportEdl.dialog.tsx', '../../commands/export.commands.ts'], { eager: true, import: 'default' }));

afterEach(clearPage);

test('a list tells of disabled clips, which it leaves out, and of scenes, of which no tape exists', async () => {
  const proposals: string[] = [];
  await showDialog('file.export.edl', (film) => {
    const sequence = activeOf(film)!;
    sequence.name = 'Interview.mov';
    const { videoTracks, audioTracks } = sequence;
    // A copy of the take with its media removed: a clip of it has no file that an event of the
    // list could point to.
    film.items.scene = { ...film.items.take!, id: 'scene', kind: 'sequence', media: undefined };
    for (const track of [...videoTracks, ...audioTracks]) {
      // With the transitions gone, the notice has only clips to count.
      Object.assign(track, { clips: track.clips.slice(0, 2), transitions: [] });
      for (const clip of track.clips.slice(1)) clip.itemId = 'scene';
    }
    videoTracks[0]!.clips[0]!.enabled = false;
  }, {
    'sx:dialog.save': ([{ defaultPath }]: [{ defaultPath: string }]) => { proposals.push(defaultPath); return '/out/Film.edl'; },
    'sx:media.writeFile': () => null,
  });
  await userEvent.click(page.getByRole('button', { name: /^(OK|Export)/ }));
  await expect.poll(() => getState().toasts.map(({ text, detail }) => [text, detail])).toEqual([['EDL exported.', 'Left out: 1 clip without a file, 1 disabled clip']]);
  // A sequence is often called like the shot that it was made from.
  expect(proposals).toEqual(['Interview.edl']);
});
