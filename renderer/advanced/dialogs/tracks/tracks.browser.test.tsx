import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { EffectInstance } from '../../../../src/core/model/effects';
import { evalParam } from '../../../../src/core/model/keyframes';
import type { Sequence } from '../../../../src/core/model/sequence';
import { newEffect } from '../../../model/effects/effects';
import { addTracks } from '../../../model/timeline/tracks';
import { addressOf } from '../../../media/testing/files';
import { clearPage } from '../../../ui/testing';
import { dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { activeOf, activeSequence, mutate, undo } from '../../core/store/edits';
import { getState } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { showDialog, fillIn } from '../../showDialog';

register(import.meta.glob(['./*.dialog.tsx', '../../commands/sequence.commands.ts'], { eager: true, import: 'default' }));

afterEach(clearPage);

const names = () => [...activeSequence()!.videoTracks, ...activeSequence()!.audioTracks, ...activeSequence()!.submixes].map(({ name }) => name).join(' ');
const button = (name: string) => page.getByRole('button', { name, exact: true });

test('tracks are added before or after the others, within reason, and deleted with their clips', async () => {
  await showDialog('sequence.addTracks', (film) => { film.sequences[film.activeSequenceId!]!.videoTracks[0]!.name = 'Titles'; });
  for (const label of ['Video tracks', 'Audio tracks']) await fillIn(label, '-3');
  await userEvent.keyboard('{Enter}');
  expect([names(), getState().history.undoLabel]).toEqual(['Titles V2 A1 A2', undefined]);
  await dispatch('sequence.addTracks');
  await fillIn('Video tracks', '1.6{Tab}');
  await userEvent.selectOptions(page.getByLabelText('Place of the video tracks'), 'Before First Track');
  await userEvent.selectOptions(page.getByLabelText('Track type'), 'Mono');
  await fillIn('Submix tracks', '40{Enter}');
  expect(names()).toMatch(/^V1 V2 Titles V4 A1 A2 A3 Submix 1 .* Submix 16$/);
  expect(activeSequence()!.audioTracks[2]!.channelLayout).toBe('mono');

  await dispatch('sequence.deleteTracks');
  await expect.element(button('OK')).toBeDisabled();
  await userEvent.click(button('Select empty tracks'));
  await userEvent.click(page.getByRole('checkbox', { name: 'A1 (3 clips)' }));
  await userEvent.click(button('OK'));
  expect(names()).toMatch(/^Titles Submix/);
  expect([undo(), undo(), names()]).toEqual(['Delete Tracks', 'Add Tracks', 'Titles V2 A1 A2']);
});

test('a camera\'s picture is told from its sound of the same name', async () => {
  await showDialog('sequence.deleteTracks', (film) => {
    const { videoTracks, audioTracks } = film.sequences[film.activeSequenceId!]!;
    for (const track of [videoTracks[1]!, audioTracks[1]!]) Object.assign(track, { name: 'Camera 2', clips: [] });
  });
  await userEvent.click(page.getByRole('group', { name: 'Audio tracks' }).getByRole('checkbox', { name: 'Camera 2 (empty)' }));
  await userEvent.keyboard('{Enter}');
  expect(names()).toBe('V1 Camera 2 A1');
});

test('a track is never without a name', async () => {
  await showDialog(({ trackId }) => openDialog('rename-track', { trackId }));
  await userEvent.keyboard('  ');
  await expect.element(button('OK')).toBeDisabled();
  await userEvent.keyboard('Titles {Enter}');
  expect(names()).toBe('Titles V2 A1 A2');
});

test('a submix has a name of its own, too', async () => {
  await showDialog(
    () => openDialog('rename-track', { trackId: activeSequence()!.submixes[0]!.id }),
    (film) => { addTracks(activeOf(film)!, { submix: 1 }); },
  );
  await userEvent.keyboard('Dialogue{Enter}');
  expect(activeSequence()!.submixes.map(({ name }) => name)).toEqual(['Dialogue']);
});

test('a new caption track is the one that captions go to', async () => {
  await showDialog('sequence.captions.addTrack');
  await userEvent.selectOptions(page.getByLabelText('Format'), 'CEA-608');
  await userEvent.keyboard('{Enter}');
  const track = activeSequence()!.captionTracks.at(-1)!;
  expect([track.name, track.format, getState().captionTrackId]).toEqual(['Captions', 'cea-608', track.id]);
  await dispatch('sequence.deleteTracks');
  await userEvent.click(page.getByRole('checkbox', { name: 'Captions (empty)' }));
  await userEvent.click(button('OK'));
  expect(activeSequence()!.captionTracks).not.toContain(track);
  expect(undo()).toBe('Delete Tracks');
  expect(activeSequence()!.captionTracks).toContain(track);
});

test('a film without a caption track is asked for one, which begins empty', async () => {
  await showDialog('sequence.captions.addCaption', (film) => { activeOf(film)!.captionTracks = []; });
  await userEvent.keyboard('{Enter}');
  await dispatch('sequence.captions.addCaption');
  expect(activeSequence()!.captionTracks.map(({ cues }) => cues.length)).toEqual([1]);
});

test('silence isn\'t made louder', async () => {
  await showDialog('sequence.normalizeMasterTrack', (film) => { for (const track of film.sequences[film.activeSequenceId!]!.audioTracks) track.clips = []; });
  await userEvent.click(button('OK'));
  await expect.poll(() => getState().toasts.at(-1)).toMatchObject({ kind: 'warning', text: 'Nothing on the audio tracks to normalise.' });
  expect([activeSequence()!.master.volumeDb, getState().history.undoLabel]).toEqual([0, undefined]);
});

test('a film that is too quiet for the master fader is told what it lacks, and meets its target with that', async () => {
  const last = () => getState().toasts.at(-1);
  const raise = (film: Sequence, decibels: number) => { for (const clip of film.audioTracks.flatMap(({ clips }) => clips)) clip.gainDb += decibels; };
  await showDialog('sequence.normalizeMasterTrack', (film) => raise(film.sequences[film.activeSequenceId!]!, 1), { 'media:url': () => addressOf('numbered.mp4') });
  await userEvent.click(button('OK'));
  await expect.poll(last).toMatchObject({ kind: 'warning', text: 'Master trimmed by +6.0 dB.' });
  const missing = Number(/missing (.*) dB/.exec(last()!.detail!)![1]);
  mutate('Audio Gain', (_, sequence) => raise(sequence!, missing));
  await dispatch('sequence.normalizeMasterTrack');
  await userEvent.click(button('OK'));
  await expect.poll(last).toMatchObject({ kind: 'success', text: 'Master trimmed by +0.0 dB.' });
});

test('an effect in a track’s mixer is set, each value in a step of its own', async () => {
  await showDialog(() => openDialog('track-insert', { trackId: activeSequence()!.audioTracks[0]!.id, slot: 1 }), (film) => {
    film.sequences[film.activeSequenceId!]!.audioTracks[0]!.inserts = [null, newEffect('single-band-compressor')] as EffectInstance[];
  });
  for (const [name, value] of [['Threshold', '-30'], ['Ratio', '4']] as const) {
    await userEvent.fill(page.getByRole('spinbutton', { name, exact: true }), value);
    await userEvent.keyboard('{Enter}');
  }
  const set = () => ['threshold', 'ratio'].map((id) => evalParam(activeSequence()!.audioTracks[0]!.inserts![1]!.params[id]));
  expect(set()).toEqual([-30, 4]);
  expect([undo(), set()]).toEqual(['Ratio', [-30, 2]]);
});
