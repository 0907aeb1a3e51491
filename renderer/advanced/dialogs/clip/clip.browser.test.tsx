import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { AnimatedParam } from '../../../../src/core/model/animation';
import type { Clip } from '../../../../src/core/model/clip';
import type { Project } from '../../../../src/core/model/project';
import type { Track } from '../../../../src/core/model/sequence';
import { clipLevel } from '../../../model/attributes/clipLevel';
import { fileSequences } from '../../../model/timeline/items';
import { allTracks } from '../../../model/timeline/lookup';
import { clearPage } from '../../../ui/testing';
import { defaultDucking, duck } from '../../core/commands/ducking';
import { dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { activeOf, adjustProject, undo } from '../../core/store/edits';
import { selectClips, setSelection } from '../../core/store/selection';
import { getState, set } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { showDialog, fillIn } from '../../showDialog';

register(import.meta.glob([
  './*.dialog.tsx', '../{graphics/effects,markers/editMarker,markers/transitionDuration,tracks/tracks}.dialog.tsx', '../../commands/{clip,edit,marker}.commands.ts',
], { eager: true, import: 'default' }));

afterEach(clearPage);

const clipsOf = (film: Project): Record<string, Clip> => Object.fromEntries(allTracks(activeOf(film)!).flatMap(({ clips }) => clips).map((clip) => [clip.id, clip]));
const clips = () => clipsOf(getState().project);
const speeds = (...ids: string[]) => ids.map((id) => [clips()[id]!.duration, clips()[id]!.speed.rate]);

const duckedTimes = (clip: Clip) => (clipLevel(clip) as AnimatedParam).keyframes.map(({ time, value }) => `${time}:${String(value)}`).join(' ');

/** Leaves one long pair on the tracks. */
const onePair = (rate: number, duration: number) => (film: Project) => {
  for (const track of allTracks(activeOf(film)!)) {
    track.clips.splice(1);
    track.transitions = [];
    for (const clip of track.clips) Object.assign(clip, { duration, sourceDuration: 5000, speed: { ...clip.speed, rate } });
  }
};

test.each([['00:00:39:20', 995], ['1000', 250], ['00:00:00:00', 10], ['soon', 1000], ['{Backspace}', 1000]])(
  'a duration typed as "%s" makes a clip of a thousand frames last %i', async (typed, duration) => {
    await showDialog('clip.speedDuration', onePair(1, 1000));
    await fillIn('Duration', typed);
    await userEvent.keyboard('{Enter}');
    expect(speeds('V1 0', 'A1 0').map(([frames]) => frames)).toEqual([duration, duration]);
  });

test('with the chain open, slow motion keeps the clip in its place, and the neighbours', async () => {
  await showDialog('clip.speedDuration');
  const before = clips();
  const duration = page.getByLabelText('Duration', { exact: true });
  await fillIn('Speed', '50');
  await userEvent.keyboard('{Tab}');
  await expect.element(duration).toHaveValue('00:00:08:00');
  await page.getByRole('button', { name: 'Linked' }).click();
  await expect.element(duration).toHaveValue('00:00:04:00');
  await page.getByRole('button', { name: 'OK' }).click();
  expect(Object.keys(clips())).toEqual(Object.keys(before));
  const changed = Object.values(clips()).filter((clip) => clip.speed.rate !== before[clip.id]!.speed.rate);
  expect(changed.map(({ speed }) => speed.rate)).toEqual([0.5, 0.5]);
  expect(changed.map(({ start, duration: frames }) => [start, frames])).toEqual(changed.map(({ id }) => [before[id]!.start, before[id]!.duration]));
  undo();
  expect(clips()).toEqual(before);
});

test('a logo can stand for as long as a talk lasts', async () => {
  await showDialog('clip.speedDuration', (film) => {
    onePair(1, 125)(film);
    delete clipsOf(film)['V1 0']!.sourceDuration;
    clipsOf(film)['V1 0']!.linkId = undefined;
  });
  await fillIn('Duration', '00:31:16:00');
  await userEvent.keyboard('{Enter}');
  expect(speeds('V1 0')[0]![0]).toBe(46_900);
});

test.each([['50', 2000], ['12,5', 8000], ['0', 100_000], ['-', 1000], ['1000000000', 10]])('a speed typed as "%s" makes it last %i', async (typed, duration) => {
  await showDialog('clip.speedDuration', onePair(1, 1000));
  await fillIn('Speed', typed);
  await userEvent.keyboard('{Enter}');
  expect(speeds('V1 0')[0]![0]).toBe(duration);
});

test('a picture that was selected with its sound is slowed down alone where they don\'t change together', async () => {
  await showDialog('clip.speedDuration', (film) => {
    onePair(1, 1000)(film);
    // A razor cut in the sound.
    const [{ clips: sounds }] = activeOf(film)!.audioTracks as [Track];
    sounds.push({ ...sounds[0]!, id: 'cut off', start: 500, duration: 500, inPoint: sounds[0]!.inPoint + 500 });
    sounds[0]!.duration = 500;
  });
  selectClips(['A1 0', 'cut off', 'V1 0']);
  await userEvent.click(page.getByRole('checkbox', { name: 'Change linked audio and video together' }));
  await fillIn('Speed', '50{Enter}');
  expect(speeds('V1 0', 'A1 0', 'cut off')).toEqual([[2000, 0.5], [500, 1], [500, 1]]);
});

test('only what is touched changes, and OK alone changes nothing', async () => {
  await showDialog('clip.speedDuration', onePair(2 / 3, 1500));
  await expect.element(page.getByLabelText('Speed', { exact: true })).toHaveValue('66.67 %');
  await userEvent.keyboard('{Enter}');
  expect([speeds('V1 0'), getState().history.undoLabel, getState().statusText]).toEqual([[[1500, 2 / 3]], undefined, 'Nothing was changed.']);

  await showDialog('clip.speedDuration', (film) => { clipsOf(film)['V1 200']!.speed.rate = 2; });
  setSelection({ clipIds: ['V1 0', 'V1 200'] });
  await userEvent.click(page.getByRole('checkbox', { name: 'Reverse Speed' }));
  await userEvent.keyboard('{Enter}');
  expect(['V1 0', 'A1 0', 'V1 200'].map((id) => clips()[id]!.speed).map(({ rate, reverse }) => [rate, reverse])).toEqual([[1, true], [1, true], [2, true]]);
});

test('a clip that has gone meanwhile is left alone, which is said', async () => {
  await showDialog('clip.rename');
  adjustProject((film) => { activeOf(film)!.videoTracks[0]!.clips = []; });
  await userEvent.keyboard('Sunrise{Enter}');
  expect([getState().history.undoLabel, getState().statusText]).toEqual([undefined, 'Nothing was changed.']);
});

test('clips are nested under the name that is typed, once it is confirmed', async () => {
  await showDialog('clip.nest', (film) => { clipsOf(film)['V1 0']!.linkId = undefined; });
  await userEvent.keyboard('Sacks{Escape}');
  expect([getState().history.undoLabel, getState().dialogs]).toEqual([undefined, []]);
  await dispatch('clip.nest');
  await userEvent.keyboard('Sacks{Enter}');
  const [nested] = getState().selection.clipIds.map((id) => clips()[id]!);
  expect([getState().history.undoLabel, nested?.name, getState().project.sequences[nested?.nestedSequenceId ?? '']?.name]).toEqual(['Nest', 'Sacks', 'Sacks']);
});

test('a label goes to the clips or the items that were pressed last, while its dialog stays and names them', async () => {
  const labels = () => [clips()['V1 0']!.label, getState().project.items.take!.label];
  await showDialog('clip.label');
  await expect.element(page.getByRole('dialog', { name: 'Label — Ridge walk.mov', exact: true })).toBeVisible();
  const present = () => [...document.querySelectorAll('.label-choices [aria-pressed="true"]')].map(({ textContent }) => textContent);
  expect(present()).toEqual(['Violet']);
  await userEvent.click(page.getByRole('button', { name: 'Teal', exact: true }));
  expect(present()).toEqual(['Teal']);
  expect([labels(), undo(), labels()]).toEqual([['teal', 'violet'], 'Label', [undefined, 'violet']]);
  await userEvent.click(page.getByRole('button', { name: 'Close' }));
  expect(getState().dialogs).toEqual([]);
  setSelection({ clipIds: ['V1 0'], itemIds: ['take', 'second take'] });
  set({ focusedPanel: 'project' });
  await dispatch('clip.label');
  await expect.element(page.getByRole('dialog', { name: 'Label — Ridge walk.mov +1', exact: true })).toBeVisible();
  await userEvent.click(page.getByRole('button', { name: 'Teal', exact: true }));
  expect(labels()).toEqual([undefined, 'teal']);
  await userEvent.click(page.getByRole('button', { name: 'Close' }));
  expect(getState().dialogs).toEqual([]);
});

test('a rename meant for the Project panel leaves clips alone, and all items but one', async () => {
  await showDialog('clip.rename', () => {
    set({ focusedPanel: 'project' });
    setSelection({ itemIds: ['take', 'second take'] });
  });
  await userEvent.keyboard('Sunrise{Enter}');
  const { take, 'second take': second } = getState().project.items;
  expect([take!.name, second!.name, clips()['V1 0']!.name]).toEqual(['Sunrise', 'Ridge walk.mov', 'Ridge walk.mov']);
});

test('a sequence is called as its item is', async () => {
  await showDialog('clip.rename', (film) => {
    fileSequences(film);
    set({ focusedPanel: 'project' });
    setSelection({ itemIds: [`item_${film.activeSequenceId}`] });
  });
  await userEvent.keyboard('Fine cut{Enter}');
  expect(activeOf(getState().project)!.name).toBe('Fine cut');
});

test('a hold is changed where it was, also when the sound was selected last', async () => {
  const frameHold = { reference: 'out-point', frame: 149, holdFilters: false, deinterlace: false } as const;
  await showDialog('clip.rename', (film) => { clipsOf(film)['V1 0']!.frameHold = frameHold; });
  await userEvent.keyboard('{Escape}');
  setSelection({ clipIds: ['V1 0', 'A1 0'], focusedClipId: 'A1 0' });
  await dispatch('clip.video.frameHoldOptions');
  await userEvent.click(page.getByRole('checkbox', { name: 'Deinterlace' }));
  await userEvent.keyboard('{Enter}');
  expect(['V1 0', 'A1 0'].map((id) => clips()[id]!.frameHold)).toEqual([{ ...frameHold, deinterlace: true }, undefined]);
});

test('a hold counts for all selected clips, and those that are held already keep the picture that each shows', async () => {
  const holds = [{ reference: 'playhead', frame: 77, holdFilters: false, deinterlace: false }, { reference: 'out-point', frame: 149, holdFilters: false, deinterlace: true }] as const;
  await showDialog('clip.rename', (film) => { for (const [i, id] of ['V1 0', 'V1 100'].entries()) clipsOf(film)[id]!.frameHold = holds[i]; });
  await userEvent.keyboard('{Escape}');
  const ids = ['V1 0', 'V1 100', 'V1 200'];
  const seen = () => ids.map((id) => clips()[id]!.frameHold);
  setSelection({ clipIds: ids.slice(0, 2), focusedClipId: 'V1 0' });
  await dispatch('clip.video.frameHoldOptions');
  await userEvent.keyboard('{Enter}');
  expect(getState().history.undoLabel, 'OK alone').toBeUndefined();
  setSelection({ clipIds: ids, focusedClipId: 'V1 0' });
  await dispatch('clip.video.frameHoldOptions');
  await userEvent.click(page.getByRole('checkbox', { name: 'Hold Filters' }));
  await userEvent.keyboard('{Enter}');
  expect(seen()).toMatchObject([...holds.map((hold) => ({ ...hold, holdFilters: true })), { reference: 'playhead', holdFilters: true }]);
  undo();
  setSelection({ clipIds: ids, focusedClipId: 'V1 200' });
  await dispatch('clip.video.frameHoldOptions');
  await userEvent.keyboard('{Enter}');
  expect(seen(), '"Hold On" is off').toEqual([undefined, undefined, undefined]);
});

test('of the ways to hold a frame, only the one that changes nothing says so', async () => {
  await showDialog('clip.video.frameHoldOptions');
  const idle = [...document.querySelectorAll('.form__control')].filter(({ textContent }) => textContent!.includes('n/a'));
  expect(idle.map((control) => control.querySelector('input')?.labels?.[0]?.textContent)).toEqual(['Deinterlace']);
  await userEvent.keyboard('{Escape}');
  expect(getState().dialogs).toEqual([]);
});

test('field options and interpolation go to every selected clip, with the rest of their speed as it was', async () => {
  await showDialog('clip.video.fieldOptions', (film) => { clipsOf(film)['V1 100']!.speed.rate = 2; });
  setSelection({ clipIds: ['V1 0', 'V1 100'] });
  await userEvent.click(page.getByRole('radio', { name: 'Always Deinterlace' }));
  await userEvent.keyboard('{Enter}');
  await dispatch('clip.video.timeInterpolation');
  await userEvent.click(page.getByRole('radio', { name: 'Frame Blending' }));
  await userEvent.keyboard('{Enter}');
  expect(['V1 0', 'V1 100'].map((id) => clips()[id]!)).toMatchObject([1, 2].map((rate) => (
    { fieldOptions: { mode: 'always-deinterlace', reverseFieldDominance: false }, speed: { rate, interpolation: 'frame-blending' } })));
});

test.each([
  'clip.speedDuration', 'clip.video.frameHoldOptions', 'clip.video.fieldOptions', 'clip.video.timeInterpolation', 'clip.rename', 'markers.editMarker',
])('%s: OK alone is no step', async (command) => {
  await showDialog(command);
  await userEvent.keyboard('{Enter}');
  expect([getState().dialogs, getState().history.undoLabel]).toEqual([[], undefined]);
});

test('OK alone leaves tracks, transitions and effects as they are', async () => {
  let ids: Record<string, string> = {};
  await showDialog((film) => {
    ids = film;
    openDialog('rename-track', ids);
  });
  await userEvent.keyboard('{Enter}');
  for (const id of ['transition-duration', 'rename-effect']) {
    openDialog(id, ids);
    await expect.poll(() => document.querySelector('.mv-dialog')).not.toBeNull();
    await userEvent.keyboard('{Enter}');
    expect([id, getState().dialogs, getState().history.undoLabel]).toEqual([id, [], undefined]);
  }
});

test('sounds that get the volume of one that makes room for speech do so under what is said over them', async () => {
  await showDialog(() => {
    adjustProject((film) => {
      const sequence = activeOf(film)!;
      const sound = clipsOf(film)['A1 0']!;
      sequence.audioTracks[1]!.clips = [{ ...sound, id: 'speech', linkId: undefined, start: 0, duration: 250, movriSound: 'dialogue', effects: [] }];
      duck(sequence, sound, { ...defaultDucking(), duckAmount: -9, fadeDurationMs: 0 });
    });
    setSelection({ clipIds: ['A1 0'] });
    void dispatch('edit.copy');
    setSelection({ clipIds: ['A1 200'] });
    openDialog('paste-attributes');
  });
  await userEvent.keyboard('{Enter}');
  expect(duckedTimes(clips()['A1 200']!)).toBe('0:0 0:-9 50:-9 51:0');
});
