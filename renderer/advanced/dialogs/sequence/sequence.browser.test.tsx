import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createMarker } from '../../../../src/core/model/clip';
import { createProject } from '../../../../src/core/model/project';
import { rational } from '../../../../src/core/time/rational';
import { createMask } from '../../../render/masks/mask';
import { clearPage, show } from '../../../ui/testing';
import { findSequencePreset } from '../../core/project/sequencePresets';
import { register } from '../../core/registry/register';
import { activeSequence, addSequence, mutate, redo, undo } from '../../core/store/edits';
import { getState, set } from '../../core/store/store';
import { openDialog } from '../../core/store/windows';
import { openForTest } from '../../core/testing';
import { createCaptionTrack } from '../../interchange/captions/captionTrack';
import { openSampleFilm } from '../../sampleFilm';
import { DialogHost } from '../../shell/DialogHost';

register(import.meta.glob('./*.dialog.tsx', { eager: true, import: 'default' }));

const open = async (id: string) => {
  show(<main data-density="compact"><DialogHost /></main>);
  openDialog(id);
  await expect.poll(() => document.querySelector('.mv-dialog')).not.toBeNull();
};
const field = (name: string) => page.getByLabelText(name, { exact: true });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const { keyboard } = userEvent;
const chosen = (name: string) => (field(name).element() as HTMLSelectElement).selectedOptions[0]?.text;
const type = async (name: string, text: string) => {
  await userEvent.click(field(name));
  await keyboard(`{Control>}a{/Control}${text}{Tab}`);
};

beforeEach(async () => {
  await page.viewport(1024, 680);
  openForTest(createProject('Film'));
  set({ dialogs: [], toasts: [] });
});
afterEach(clearPage);

test('a sequence is made from a preset, without the mouse: one step for it, one for its audio tracks', async () => {
  await open('new-sequence');
  await keyboard('{Shift>}{Tab}{/Shift}{ArrowDown}{ArrowDown}{Tab}');
  await keyboard('{Control>}a{/Control}1{Enter}{Tab}{Control>}a{/Control}2{Enter}');
  await userEvent.selectOptions(field('Audio track type'), '5.1');
  await userEvent.click(button('Settings'));
  await type('Frame width', '640');
  await userEvent.click(button('Sequence Presets'));
  expect(document.querySelector('dl')?.textContent).toContain('640 × 1080');
  await userEvent.click(page.getByRole('radio', { name: 'DSLR 1080p25' }));
  await keyboard('{ArrowDown}');
  expect(document.querySelector('dl')?.textContent).toBe('DSLR 1080p301920 x 1080, 29.97 fps, square pixels, 48 kHz audio1920 × 108029.970 fpsPAR 1.048000 Hz');
  await userEvent.click(button('Create'));
  const layouts = () => activeSequence()!.audioTracks.map(({ channelLayout }) => channelLayout);
  const preset = findSequencePreset('dslr-1080p30')!.settings;
  expect([activeSequence()!.name, activeSequence()!.videoTracks.length, layouts(), activeSequence()!.settings]).toEqual(['DSLR 1080p30', 1, ['5.1', '5.1'], preset]);
  expect([undo(), layouts(), undo(), activeSequence()]).toEqual(['Sequence Audio Layout', ['stereo', 'stereo'], 'New Sequence', null]);
});

test('a name can be typed at once, and stays, whatever preset is chosen then', async () => {
  await open('new-sequence');
  await keyboard('Fine cut');
  await userEvent.click(page.getByRole('radio', { name: 'DSLR 1080p30' }));
  await userEvent.click(button('Create'));
  expect(activeSequence()!.name).toBe('Fine cut');
});

test('a sequence has the stereo and mono tracks that the person prefers', async () => {
  const { prefs } = getState();
  set({ prefs: { ...prefs, timeline: { ...prefs.timeline, defaultAudioTracks: { stereo: 1, mono: 2 } } } });
  await open('new-sequence');
  await userEvent.click(button('Tracks'));
  expect(chosen('Audio track type')).toBe('As in the preferences');
  await userEvent.click(button('Create'));
  expect(activeSequence()!.audioTracks.map(({ channelLayout }) => channelLayout)).toEqual(['stereo', 'mono', 'mono']);
  set({ prefs });
});

test('a sequence without audio tracks is made in two steps too', async () => {
  await open('new-sequence');
  await userEvent.click(button('Tracks'));
  await type('Audio tracks', '0');
  await userEvent.click(button('Create'));
  expect([activeSequence()!.audioTracks, undo(), undo()]).toEqual([[], 'Sequence Audio Layout', 'New Sequence']);
});

test('settings follow each other where they must, and are one step; a film that has clips keeps its timebase', async () => {
  openSampleFilm();
  await open('sequence-settings');
  expect((field('Timebase').element() as HTMLSelectElement).disabled).toBe(true);
  await type('Frame width', '1');
  await type('Frame height', '640.6');
  await userEvent.selectOptions(field('Preview file format'), 'MXF OP1a');
  expect(chosen('Preview codec')).toBe('DNxHR LB');
  await userEvent.selectOptions(field('Pixel aspect ratio'), 'D1/DV PAL (1.0940)');
  await userEvent.selectOptions(field('VR projection'), 'Equirectangular');
  await userEvent.selectOptions(field('VR layout'), 'Stereoscopic Side by Side');
  await userEvent.selectOptions(field('VR projection'), 'None');
  await userEvent.selectOptions(field('VR projection'), 'Equirectangular');
  await keyboard('{Enter}');
  expect(getState().dialogs).toEqual([]);
  expect(activeSequence()!.settings).toMatchObject({
    frameWidth: 2, frameHeight: 641, previewFileFormat: 'MXF OP1a', previewCodec: 'DNxHR LB', pixelAspect: { num: 547, den: 500 },
    vr: { projection: 'equirectangular', layout: 'monoscopic', horizontalCaptured: 360, verticalCaptured: 180 },
  });
  expect(undo()).toBe('Sequence Settings');
});

test('an empty sequence takes another timebase, and shows one that is in no list', async () => {
  addSequence('Cut', { ...findSequencePreset('dslr-1080p30')!.settings, timebase: rational(15) });
  mutate('Mark', (_, sequence) => { Object.assign(sequence!, { markers: [createMarker({ start: 30, duration: 15 })], outPoint: 45 }); });
  await open('sequence-settings');
  expect(chosen('Timebase')).toBe('15 fps');
  await userEvent.selectOptions(field('Timebase'), '25.00 frames/second');
  await userEvent.click(button('OK'));
  expect(activeSequence()!.settings).toMatchObject({ timebase: { num: 25, den: 1 }, displayFormat: 'timecode-drop' });
  expect(activeSequence()).toMatchObject({ markers: [{ start: 50, duration: 25 }], inPoint: null, outPoint: 75 });
  expect(Object.values(getState().project.items).find(({ sequenceId }) => sequenceId)?.frameRate).toEqual({ num: 25, den: 1 });
  // A look at the settings leaves what can be redone.
  openDialog('sequence-settings');
  await userEvent.click(button('OK'));
  expect(undo()).toBe('Sequence Settings');
  openDialog('sequence-settings');
  await userEvent.click(button('OK'));
  expect(redo()).toBe('Sequence Settings');
});

test('captions keep their times: a sequence that has some keeps its timebase', async () => {
  addSequence('Cut', findSequencePreset('dslr-1080p30')!.settings);
  mutate('Captions', (_, sequence) => {
    const track = createCaptionTrack({ name: 'Deutsch' });
    sequence!.captionTracks = [{ ...track, cues: [{ id: 'cue', start: 100, duration: 50, text: 'Hallo' }] }];
  });
  await open('sequence-settings');
  expect((field('Timebase').element() as HTMLSelectElement).disabled).toBe(true);
});

test('a mask stays over the same part of the picture in a sequence of another shape', async () => {
  openSampleFilm();
  const masksNow = () => activeSequence()!.videoTracks[0]!.clips[0]!.effects[0]!.masks;
  mutate('Mask', (_, sequence) => { sequence!.videoTracks[0]!.clips[0]!.effects[0]!.masks = [createMask('ellipse', [[0.1, 0.1], [0.3, 0.3]])]; });
  const { frameWidth, frameHeight } = activeSequence()!.settings;
  await open('sequence-settings');
  await type('Frame height', String(frameHeight * 2));
  await keyboard('{Enter}');
  expect(activeSequence()!.settings).toMatchObject({ frameWidth, frameHeight: frameHeight * 2 });
  expect(masksNow()![0]!.points.flat()).toEqual([0.1, 0.3, 0.3, 0.4].map((place) => expect.closeTo(place, 6)));
});
