import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Transition } from '../../../../src/core/model/transitions';
import { clearPage } from '../../../ui/testing';
import { dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { activeSequence, undo } from '../../core/store/edits';
import { setSelection } from '../../core/store/selection';
import { getState } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { showDialog, fillIn } from '../../showDialog';

register(import.meta.glob(['./*.dialog.tsx', '../../commands/{marker,sequence}.commands.ts'], { eager: true, import: 'default' }));

afterEach(clearPage);

const track = (kind: 'video' | 'audio') => activeSequence()![`${kind}Tracks`][0]!;
const layout = (kind: 'video' | 'audio') => track(kind).clips.map(({ start, duration }) => `${start}+${duration}`);
const choose = (label: string, option: string) => userEvent.selectOptions(page.getByLabelText(label, { exact: true }), option);

test.each([['J-Cut — audio leads the picture', ['0+88', '88+112', '200+100']], ['L-Cut — audio follows the picture', ['0+100', '100+112', '212+88']]])(
  '%s, also when picture and sound are selected', async (cut, sounds) => {
    await showDialog('sequence.makeSplitEdit');
    setSelection({ clipIds: ['V1 100', 'A1 100'] });
    await choose('Cut', cut);
    await userEvent.keyboard('{Enter}');
    expect([layout('video'), layout('audio')]).toEqual([['0+100', '100+100', '200+100'], sounds]);
  });

test('edges of several clips are trimmed each at its end, their sounds along with them', async () => {
  await showDialog(() => openDialog('trim-edit'));
  await userEvent.keyboard('{Escape}');
  setSelection({ clipIds: ['V1 0', 'V1 200'] });
  openDialog('trim-edit');
  await userEvent.selectOptions(page.getByLabelText('Ridge walk.mov').first(), 'In point');
  await expect.element(page.getByText('Different edges are selected, so this is an asymmetrical trim.')).toBeVisible();
  await choose('Kind', 'Regular');
  await fillIn('Trim by', '20{Enter}');
  expect([layout('video'), layout('audio')]).toEqual([['20+80', '100+100', '200+120'], ['20+80', '100+100', '200+120']]);
  expect(undo()).toBe('Asymmetrical Trim');
});

const dissolve = (): Transition => track('video').transitions[0]!;
const openTransition = (change: Partial<Transition>) => showDialog(
  ({ transitionId }) => openDialog('transition-duration', { transitionId }),
  (film) => { Object.assign(film.sequences[film.activeSequenceId!]!.videoTracks[0]!.transitions[0]!, change); },
);

test('a custom start keeps its share before the cut at any length', async () => {
  await openTransition({ alignment: 'custom', start: 95, duration: 20 });
  await fillIn('Duration', '40{Enter}');
  expect(dissolve()).toMatchObject({ start: 90, duration: 40, alignment: 'custom' });
});

test('a transition on a locked track is left as it is, and says why', async () => {
  await showDialog(({ transitionId }) => openDialog('transition-duration', { transitionId }), (film) => {
    film.sequences[film.activeSequenceId!]!.videoTracks[0]!.locked = true;
  });
  await expect.element(page.getByText('This track is locked. Unlock it first.')).toBeVisible();
});

test('a transition is as long as its alignment has room, and no longer', async () => {
  await openTransition({ alignment: 'end-at-cut', start: 80, duration: 20 });
  await fillIn('Duration', '1000000000{Tab}');
  await expect.element(page.getByText('Longest possible here: 100 frames', { exact: false })).toBeVisible();
  await choose('Alignment', 'Center at Cut');
  await fillIn('Duration', '150');
  await userEvent.click(page.getByRole('checkbox', { name: 'Reverse' }));
  await userEvent.keyboard('{Enter}');
  expect(dissolve()).toMatchObject({ start: 25, duration: 150, alignment: 'center-at-cut', reverse: true });
});

test('split marks widen the marked range, and lead back to their place', async () => {
  await showDialog('markers.markSplit.audioOut');
  await fillIn('Audio Out', '00:00:06:00{Enter}');
  expect(activeSequence()).toMatchObject({ inPoint: 20, outPoint: 151, splitMarks: { audioOut: 150 } });
  await dispatch('markers.markSplit.audioIn');
  await fillIn('Audio In', 'never{Enter}');
  // At the playhead, which lies behind the in point.
  expect(activeSequence()).toMatchObject({ inPoint: 20, splitMarks: { audioIn: 40 } });
  await dispatch('markers.goToSplit.audioOut');
  await expect.element(page.getByText('Audio Out is marked at 00:00:06:00.')).toBeVisible();
  await userEvent.click(page.getByRole('button', { name: 'Go To' }));
  expect(getState().playhead).toBe(150);
  await dispatch('markers.goToSplit.videoIn');
  await expect.element(page.getByText('Video In is not marked yet.')).toBeVisible();
  await userEvent.click(page.getByRole('button', { name: 'Go To' }));
  expect([undo(), getState().playhead]).toEqual(['Go to Split Mark', 40]);
});

test('a marker whose id is unknown is the first one', async () => {
  await showDialog(() => openDialog('edit-marker', { markerId: 'gone' }));
  await userEvent.keyboard('Summit');
  await choose('Type', 'Chapter Marker');
  await fillIn('Duration', '-25{Enter}');
  expect(activeSequence()!.markers).toMatchObject([{ name: 'Summit', kind: 'chapter', duration: 0, start: 50 }]);
});

test('the name of a new chapter is typed at once, and its letters are no keys', async () => {
  await showDialog('markers.addChapterMarker');
  const before = layout('video');
  await userEvent.keyboard('What we won{Enter}');
  expect(activeSequence()!.markers.at(-1)).toMatchObject({ name: 'What we won', kind: 'chapter', start: 40 });
  expect(layout('video')).toEqual(before);
});
