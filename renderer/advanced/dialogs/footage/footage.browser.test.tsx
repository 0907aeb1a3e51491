/*
 * Drives the footage dialogs in a real browser page and checks what they leave in the store. Each
 * test opens a dialog over a prepared film, whose item "take" has 500 frames at 25 frames per
 * second, fills it in by mouse or keyboard, and reads the project, the toasts or the status text
 * afterwards. Answers given to showDialog stand in for the bridge calls that pick, probe and
 * address files. Work that goes on after a dialog has closed is awaited with expect.poll, while
 * plain edits are checked directly after they are confirmed.
 */
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { MediaInfo } from '../../../../src/core/model/media';
import type { Project, ProjectItem } from '../../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../../src/core/model/sequence';
import { rational } from '../../../../src/core/time/rational';
import type { Answers } from '../../../bridge/testing';
import { addressOf } from '../../../media/testing/files';
import { breakOutToMono } from '../../../model/attributes/clipSound';
import { newEffect } from '../../../model/effects/effects';
import { createSubclip } from '../../../model/housekeeping/subclips';
import { CLEANING } from '../../../model/simple/cleanup';
import { clearPage } from '../../../ui/testing';
import { commandEnabled, dispatch } from '../../core/registry/commands';
import { register } from '../../core/registry/register';
import { adjustProject, undo } from '../../core/store/edits';
import { setSelection } from '../../core/store/selection';
import { getState, set, subscribe } from '../../core/store/store';
import { createCaptionTrack } from '../../interchange/captions/captionTrack';
import { showDialog } from '../../showDialog';

// Commands and dialogs are found by name, so they must be registered before the first test
// dispatches one. The eager glob loads the default exports of the dialogs in this folder and of
// the clip commands at once.
register(import.meta.glob(['./*.dialog.tsx', '../../commands/clip.commands.ts'], { eager: true, import: 'default' }));

// Takes away what a test has put on the page, so that the next one doesn't find two dialogs with
// the same labels.
afterEach(clearPage);

/**
 * A function and not a constant, like the ones below: an edit puts a new project into the store,
 * and an object kept from before would show the old state.
 */
const take = (): ProjectItem => getState().project.items.take!;
const cut = () => getState().project.sequences[getState().project.activeSequenceId!]!;
const firstClip = () => cut().videoTracks[0]!.clips[0]!;
/**
 * Exact, since a name is otherwise matched as a part of longer ones.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });

/** Opens a dialog over a film whose take was changed first. */
const open = (command: string, change: (item: ProjectItem) => void = () => undefined, answers: Answers = {}) =>
  showDialog(command, ({ items }) => change(items.take!), answers);

/** Without a mouse: its second press in half a second would be that of a double-click, which no dialog hears that has opened since. */
const confirm = async () => {
  // The event below is dispatched directly and doesn't wait for the button as userEvent would, so
  // the wait has to happen here.
  await expect.element(button('OK')).toBeEnabled();
  button('OK').element().dispatchEvent(new MouseEvent('click', { bubbles: true }));
};

/**
 * Fills the field in one go, replacing what was there, and leaves the dialog open.
 */
const type = async (label: string, text: string) => {
  await userEvent.fill(page.getByLabelText(label, { exact: true }), text);
};

test('what isn\'t touched of an interpretation stays, and clips follow another rate', async () => {
  const interpret = { pixelAspect: rational(4, 3), startTimecode: '01:00:00:00' };
  await open('clip.modify.interpretFootage', (item) => { Object.assign(item, { interpret, durationFrames: undefined }); });
  // Confirming without a change must leave the very same project object, which toBe checks by
  // identity. An equal copy would mean that an empty step was made.
  const { project } = getState();
  await confirm();
  expect(getState().project).toBe(project);

  await dispatch('clip.modify.interpretFootage');
  await userEvent.selectOptions(page.getByLabelText('Alpha Channel'), 'Ignore Alpha Channel');
  await confirm();
  // The pixel aspect and the timecode come through untouched, while the form's values for field
  // order and projection are stored along with the new alpha setting.
  expect(take().interpret).toEqual({ ...interpret, alpha: 'ignore', fieldOrder: 'progressive', vrProjection: 'none' });

  await dispatch('clip.modify.interpretFootage');
  // The checkbox is on while the file's own rate is used, and has to be cleared before another
  // rate can be typed.
  await userEvent.click(page.getByRole('checkbox', { name: 'Use frame rate from file (25.000 fps)' }));
  await userEvent.click(page.getByLabelText('Assume this frame rate'));
  // Control+A selects the old number so that typing replaces it, and Enter confirms the dialog.
  // 12.5 must arrive as the exact fraction 25/2.
  await userEvent.keyboard('{Control>}a{/Control}12.5{Enter}');
  await expect.poll(() => take().frameRate).toEqual(rational(25, 2));
  // 20 seconds of 25 frames last 40 now.
  expect(firstClip().sourceDuration).toBe(1000);
  await dispatch('clip.modify.interpretFootage');
  await userEvent.click(page.getByRole('checkbox', { name: 'Use frame rate from file (25.000 fps)' }));
  await confirm();
  // Going back to the file's rate restores the 500 frames and removes the rate from the
  // interpretation, rather than storing 25 there.
  expect([take().frameRate, firstClip().sourceDuration, take().interpret!.frameRate]).toEqual([rational(25), 500, undefined]);
});

test.each(['clip.modify.interpretFootage', 'clip.modify.timecode'])('what no file stands behind isn\'t read in another way: %s', async (command) => {
  // A colour matte without media stands for items that are generated. The dialog gives its reason
  // instead of a form.
  await showDialog(command, ({ items }) => { Object.assign(items.take!, { kind: 'color-matte', media: undefined }); });
  await expect.element(page.getByText('Select clips backed by media files.')).toBeVisible();
});

test('all that is selected gets what is changed of an interpretation, and nothing else', async () => {
  const other = () => getState().project.items['second take']!;
  // Takes a function in place of a command name, because the Project panel must have the focus
  // before the command is dispatched: that makes the selected items its subject.
  await showDialog(() => {
    set({ focusedPanel: 'project' });
    void dispatch('clip.modify.interpretFootage');
  }, ({ items }) => { items['second take']!.interpret = { pixelAspect: rational(4, 3) }; });
  // The title names the first item and counts the others.
  await expect.element(page.getByRole('dialog', { name: 'Interpret Footage — Ridge walk.mov +1', exact: true })).toBeVisible();
  await userEvent.click(page.getByRole('checkbox', { name: 'Use frame rate from file (25.000 fps)' }));
  await userEvent.click(page.getByLabelText('Assume this frame rate'));
  await userEvent.keyboard('{Control>}a{/Control}50{Enter}');
  await expect.poll(() => [take().frameRate, other().frameRate]).toEqual([rational(50), rational(50)]);
  // Only the rate was changed in the form, so the second item keeps its own 4:3 pixels and doesn't
  // take over the square ones of the first.
  expect([take(), other()].map(({ interpret }) => interpret?.pixelAspect)).toEqual([rational(1), rational(4, 3)]);
  // One undo brings back both items, which shows that they were changed in a single step.
  undo();
  expect([take(), other()].map(({ frameRate, interpret }) => [frameRate, interpret])).toEqual([[rational(25), undefined], [rational(25), { pixelAspect: rational(4, 3) }]]);
});

// An itemId that comes with the command goes before the selection. The second item gets a name of
// its own here, so that the dialog's text tells which one it is about.
test.each(['clip.modify.interpretFootage', 'clip.modify.timecode', 'clip.replaceFootage'])('the menu of one of several selected items is about that one: %s', async (command) => {
  await showDialog(() => void dispatch(command, { itemId: 'second take' }), ({ items }) => { Object.assign(items['second take']!, { name: 'Second take', media: items.take!.media }); });
  await expect.element(page.getByRole('dialog')).toHaveTextContent('Second take');
});

test('a timecode that can\'t be read isn\'t taken, and the reason is said while it is typed', async () => {
  await open('clip.modify.timecode');
  // Words that are no timecode show the message and block OK. The valid one typed next has to lift
  // both.
  await type('Start at', 'ten past one');
  await expect.element(page.getByText('This is no timecode.', { exact: false })).toBeVisible();
  await expect.element(button('OK')).toBeDisabled();
  await type('Start at', '01:00:10;05');
  await confirm();
  // The semicolon is kept as it was typed, since it marks drop-frame timecode and a colon would
  // mean another count.
  expect(take().interpret).toEqual({ startTimecode: '01:00:10;05' });
  const { project } = getState();
  await dispatch('clip.modify.timecode');
  await confirm();
  // Compared by identity again: an unchanged form must not add anything to undo.
  expect(getState().project, 'OK alone is no step').toBe(project);
  await dispatch('clip.modify.timecode');
  await userEvent.selectOptions(page.getByRole('combobox'), 'Use media file timecode');
  await confirm();
  // The file's timecode is used by having none of one's own: the field is removed and an empty
  // interpretation stays.
  expect(take().interpret).toEqual({});
});

test('a subclip is a range of its file until it becomes a clip of its own', async () => {
  await open('clip.makeSubclip');
  // The first dialog serves to set up the film and is closed with Escape. The marks are taken up
  // by the second opening.
  set(({ source }) => ({ source: { ...source, clipMarks: { inPoint: 100, outPoint: null } } }));
  await userEvent.keyboard('{Escape}');
  await dispatch('clip.makeSubclip');
  await type('Subclip name', 'Summit');
  await userEvent.keyboard('{Enter}');
  // Looks the subclip up anew at each call, as every edit below replaces the project.
  const made = () => Object.values(getState().project.items).find(({ name }) => name === 'Summit')!;
  // Without an out point, to the end.
  expect(made()).toMatchObject({ kind: 'subclip', sourceItemId: 'take', subclipIn: 100, subclipOut: 500, durationFrames: 400 });

  // The subclip itself has to be the selected item of the focused panel for the next command to be
  // about it.
  setSelection({ itemIds: [made().id] });
  set({ focusedPanel: 'project' });
  await dispatch('clip.editSubclip');
  // Tab commits the field but leaves the dialog open, where Enter would confirm it.
  const setTime = async (label: string, time: string) => {
    await userEvent.click(page.getByLabelText(label, { exact: true }));
    await userEvent.keyboard(`{Control>}a{/Control}${time}{Tab}`);
  };
  // Two seconds are frame 50, which lies before the subclip's start at frame 100, so the range is
  // empty and OK is blocked.
  await setTime('End', '00:00:02:00');
  await expect.element(button('OK')).toBeDisabled();
  // A minute would be frame 1500, but the file ends at 500 and the end stops there. With the start
  // at ten seconds, frame 250, a length of 250 remains.
  await setTime('End', '00:01:00:00');
  await setTime('Start', '00:00:10:00');
  await confirm();
  expect(made()).toMatchObject({ subclipIn: 250, subclipOut: 500, durationFrames: 250 });

  await dispatch('clip.editSubclip');
  await userEvent.click(page.getByRole('checkbox', { name: 'Convert to Master Clip' }));
  await confirm();
  // As a master clip it has the whole file again, 500 frames instead of 250.
  expect(made()).toMatchObject({ kind: 'media', durationFrames: 500 });
  // The fields must be gone and not merely undefined, which is why "in" is used and not their
  // values.
  expect(['subclipIn', 'subclipOut', 'sourceItemId'].filter((field) => field in made())).toEqual([]);
});

test('the menu of an item makes a subclip of that one, whatever the source monitor shows', async () => {
  await open('clip.makeSubclip');
  await userEvent.keyboard('{Escape}');
  // These marks belong to what the source monitor shows. The command below names another item,
  // which therefore gets its full range from 0 to 500 and not one from 100.
  set(({ source }) => ({ source: { ...source, clipMarks: { inPoint: 100, outPoint: null } } }));
  await dispatch('clip.makeSubclip', { itemId: 'second take' });
  await confirm();
  expect(Object.values(getState().project.items).find(({ kind }) => kind === 'subclip')).toMatchObject({ sourceItemId: 'second take', subclipIn: 0, subclipOut: 500 });
  // With an empty source monitor, the selected item alone is enough to enable the command.
  set(({ source }) => ({ source: { ...source, itemId: null } }));
  setSelection({ itemIds: ['second take'] });
  expect(commandEnabled('clip.makeSubclip')).toBe(true);
});

test('subclips that are made with Enter alone have names of their own', async () => {
  await open('clip.makeSubclip');
  await userEvent.keyboard('{Enter}');
  // The dialog is already open for the first subclip, so the loop makes just the two further ones.
  for (let more = 0; more < 2; more++) {
    await dispatch('clip.makeSubclip');
    await userEvent.keyboard('{Enter}');
  }
  const { name } = take();
  // The first name has no number and counting starts at 2. Items that are no subclips map to an
  // empty list, which flatMap drops.
  expect(Object.values(getState().project.items).flatMap((item) => (item.kind === 'subclip' ? item.name : []))).toEqual(['', ' 2', ' 3'].map((end) => `${name} Subclip${end}`));
});

test('RAW settings change two values of the master clip\'s grade', async () => {
  // The file gets the ending of a RAW format and a grade that already has values, to show that the
  // dialog builds on both.
  await open('clip.sourceSettings', (item) => {
    item.media!.path = '/films/A001.R3D';
    item.masterEffects = [{ id: 'grade', effectId: 'ruzudod', name: 'Grade', enabled: true, params: { contrast: 20, exposure: 1 } }];
  });
  await userEvent.selectOptions(page.getByLabelText('Color Space'), 'LOGC');
  await confirm();
  // The colour space lands in the existing effect as its input LUT. Contrast and exposure stay,
  // and as the array must match in length, a second grade beside the first would fail here.
  expect(take().masterEffects).toMatchObject([{ id: 'grade', params: { contrast: 20, exposure: 1, inputLUT: 'alexa-logc-rec709' } }]);
});

/** The take's file, its picture and sound this long. */
function lasting(durationSeconds: number): MediaInfo {
  // The length is written in three places: the file, its picture and each of its sounds. All get
  // the same one, so that none of them contradicts the others.
  const { video, audio, ...media } = take().media!;
  return { ...media, durationSeconds, video: { ...video!, durationSeconds }, audio: audio.map((sound) => ({ ...sound, durationSeconds })) };
}

test('other footage takes the place of the old one with its own length, and its proxy goes', async () => {
  // Plays the part of the probe: a text file fails as an unreadable one would, and others last
  // four seconds.
  const probe = ([path]: [string]): MediaInfo => {
    if (path.endsWith('.txt')) throw new Error('There is no film in it.');
    return { ...lasting(4), path, fileName: 'new.mp4' };
  };
  // Changed between the runs. The answer for the file dialog reads it when it is called, so the
  // same answers serve both files.
  let chosen = '/films/notes.txt';
  const answers: Answers = {
    'sx:media.probe': probe, 'media:fingerprint': () => ['7:new'], 'media:url': () => addressOf('numbered.mp4'), 'sx:dialog.open': () => [chosen],
  };
  await open('clip.replaceFootage', (item) => { item.proxyPath = '/proxy.mp4'; }, answers);
  // The click on the checkbox turns the file's timecode off, as it starts switched on.
  const replace = async () => {
    await userEvent.click(button('Browse…'));
    await userEvent.click(page.getByRole('checkbox', { name: 'Use file timecode' }));
    await confirm();
  };
  await replace();
  await expect.poll(() => getState().toasts.at(-1)).toMatchObject({ kind: 'error', text: 'Could not read that file.', detail: 'There is no film in it.' });
  // A file that can't be read must leave the item as it was, its proxy included.
  expect(take().proxyPath).toBe('/proxy.mp4');

  chosen = '/films/new.mp4';
  await dispatch('clip.replaceFootage');
  await replace();
  await expect.poll(() => getState().toasts.at(-1)?.text).toBe('Replaced footage for Ridge walk.mov.');
  // Four seconds at 25 frames make 100. The name stays, and the timecode is written out as zero
  // because the file's own was switched off.
  expect(take()).toMatchObject({ name: 'Ridge walk.mov', durationFrames: 100, media: { path: '/films/new.mp4' }, interpret: { startTimecode: '00:00:00:00' } });
  expect([take().proxyPath, firstClip().sourceDuration]).toEqual([undefined, 100]);
  // The next run ends with the same words as the last, so without emptying the list the poll would
  // succeed on the old message.
  set({ toasts: [] });
  await dispatch('clip.replaceFootage');
  await replace();
  await expect.poll(() => getState().toasts.at(-1)?.text, { message: 'by the same file' }).toBe('Replaced footage for Ridge walk.mov.');
  // One undo leads back to the first file and its proxy, so replacing footage by the same file has
  // left no step of its own.
  undo();
  expect(take()).toMatchObject({ proxyPath: '/proxy.mp4', media: { path: '/films/take.mov' } });
});

// At 25 frames the new file starts 1 second and 15 frames later, which is 40 frames. A clip that
// began at frame 50 of the old file finds the same picture at frame 10 of the new one; without the
// timecode it stays at 50.
test.each([[true, 10], [false, 50]])('a graded copy that begins 40 frames later shows the same pictures where its timecode is used: %s', async (isUsed, inPoint) => {
  await open('clip.replaceFootage', (item) => { item.media!.startTimecode = '10:00:00:00'; }, {
    'sx:media.probe': ([path]: [string]): MediaInfo => {
      const { media } = take();
      return { ...media!, path, startTimecode: '10:00:01:15', durationSeconds: 10, video: { ...media!.video!, durationSeconds: 10 } };
    },
    'media:fingerprint': () => ['7:new'], 'media:url': () => addressOf('numbered.mp4'), 'sx:dialog.open': () => ['/films/graded.mov'],
  });
  // Set while the dialog is open, so the replacement has to work from the in point that the clip
  // has on confirmation.
  adjustProject((_project, sequence) => { sequence!.videoTracks[0]!.clips[0]!.inPoint = 50; });
  await userEvent.click(button('Browse…'));
  if (!isUsed) await userEvent.click(page.getByRole('checkbox', { name: 'Use file timecode' }));
  await confirm();
  await expect.poll(() => take().media!.path).toBe('/films/graded.mov');
  expect(firstClip().inPoint).toBe(inPoint);
});

// The first case ends exactly with the clip and counts as success, the second is one frame short
// and gets the warning.
test.each([[0, 'success', undefined], [1, 'warning', 'The new file is shorter: some clips go on after its end.']])(
  'footage that ends %i frames before its clips do', async (missing, kind, detail) => {
    const answers: Answers = {
      'sx:media.probe': ([path]: [string]): MediaInfo => {
        // Worked out from the clip itself: the file lasts until the clip's last frame, less the
        // missing ones, divided by 25 for seconds.
        const { inPoint, duration } = firstClip();
        return { ...lasting((inPoint + duration - missing) / 25), path };
      },
      'media:fingerprint': () => ['7:new'], 'media:url': () => addressOf('numbered.mp4'), 'sx:dialog.open': () => ['/films/new.mov'],
    };
    await showDialog('clip.replaceFootage', ({ sequences }) => {
      // Leaves one clip on the first video track, so that later clips there don't reach beyond the
      // new end and spoil the case without a warning.
      const [track] = Object.values(sequences)[0]!.videoTracks;
      track!.clips.length = 1;
    }, answers);
    await userEvent.click(button('Browse…'));
    await confirm();
    await expect.poll(() => getState().toasts.at(-1)).toMatchObject({ kind, text: 'Replaced footage for Ridge walk.mov.', detail });
  });

test('footage whose new file is silent says that its sound is gone from the film', async () => {
  // Only the sound differs from the old file: the length stays the same, so the warning can't be
  // the one about a shorter file.
  await open('clip.replaceFootage', undefined, {
    'sx:media.probe': ([path]: [string]): MediaInfo => ({ ...take().media!, path, audio: [] }), 'media:fingerprint': () => ['7:new'],
    'media:url': () => addressOf('numbered.mp4'), 'sx:dialog.open': () => ['/films/graded.mov'],
  });
  await userEvent.click(button('Browse…'));
  await confirm();
  await expect.poll(() => getState().toasts.at(-1)).toMatchObject({
    kind: 'warning', detail: 'The new file has no sound: the film is silent where the old one was heard.',
  });
});

test('parts of footage show its new file too, unless they were given another one', async () => {
  const answers: Answers = {
    'sx:media.probe': ([path]: [string]) => ({ ...take().media!, path }), 'media:fingerprint': () => ['7:new'],
    'media:url': () => addressOf('numbered.mp4'), 'sx:dialog.open': () => ['/films/new cut.mov'],
  };
  await showDialog('clip.replaceFootage', (project) => {
    // Two subclips of the same range, of which only "Fight" gets a file of its own below. The only
    // difference between them is thus the one under test.
    for (const name of ['Kiss', 'Fight']) createSubclip(project, 'take', name, { subclipIn: 50, subclipOut: 80, subclipHardBoundaries: false });
    const fight = Object.values(project.items).find(({ name }) => name === 'Fight')!;
    fight.media = { ...fight.media!, path: '/films/stunt.mov' };
    // Mono items refer to the take as their source too, and have to follow its new file as
    // subclips do.
    breakOutToMono(project, 'take', false);
  }, answers);
  await userEvent.click(button('Browse…'));
  await confirm();
  await expect.poll(() => take().media!.path).toBe('/films/new cut.mov');
  const parts = Object.values(getState().project.items).filter(({ sourceItemId }) => sourceItemId === 'take');
  // The subclips keep their start at 50 and their 30 frames. The mono items have no subclip range
  // and span all 500, with their channels counted from 1 in the name.
  expect(parts.map(({ name, media, subclipIn, durationFrames }) => [name, media!.path, subclipIn, durationFrames])).toEqual([
    ['Kiss', '/films/new cut.mov', 50, 30], ['Fight', '/films/stunt.mov', 50, 30],
    ...[1, 2].map((channel) => [`Ridge walk.mov [${channel}]`, '/films/new cut.mov', undefined, 500]),
  ]);
});

test('footage that is named after its new file takes along its clips, but those that have names of their own', async () => {
  const answers: Answers = {
    'sx:media.probe': ([path]: [string]) => ({ ...take().media!, path, fileName: 'Bread.mov' }), 'media:fingerprint': () => ['7:new'],
    'media:url': () => addressOf('numbered.mp4'), 'sx:dialog.open': () => ['/films/Bread.mov'],
  };
  await open('clip.replaceFootage', undefined, answers);
  // Renamed before the replacement, so that this clip no longer bears the name of its item while
  // the first one still does.
  adjustProject((_, sequence) => { sequence!.videoTracks[0]!.clips[1]!.name = 'Kneading'; });
  await userEvent.click(button('Browse…'));
  await userEvent.click(page.getByRole('checkbox', { name: 'Rename clip to file name' }));
  await confirm();
  await expect.poll(() => take().name).toBe('Bread.mov');
  // Only the clip that shared the item's old name takes the new one.
  expect(cut().videoTracks[0]!.clips.slice(0, 2).map(({ name }) => name)).toEqual(['Bread.mov', 'Kneading']);
});

test('the menu of a caption track in the Project panel changes that one, whichever sequence it is in', async () => {
  const tracks = ({ sequences }: Project) => Object.values(sequences).flatMap(({ captionTracks }) => captionTracks);
  await showDialog(() => void dispatch('clip.modify.captions', { itemId: 'take' }), (project) => {
    // A second sequence that isn't open, with a caption track whose id the clicked item refers to.
    // A search through the open sequence alone would miss it.
    const teaser = createSequence('Teaser', defaultSequenceSettings());
    teaser.captionTracks.push(createCaptionTrack({ id: 'french', name: 'French' }));
    project.sequences[teaser.id] = teaser;
    Object.assign(project.items.take!, { kind: 'captions', captionTrackId: 'french' });
  });
  await type('Language', 'fr');
  await type('Name', 'Français');
  await confirm();
  // The open sequence's track keeps "en", although it would be the choice without a clicked item.
  expect(tracks(getState().project).map(({ language }) => language)).toEqual(['en', 'fr']);
  expect(tracks(getState().project).at(-1)!.name).toBe('Français');
});

test('gain is set or added, to what sounds alone', async () => {
  await open('clip.audio.audioGain');
  // One picture clip and two sounds. The gains below list the video tracks first, so the fourth
  // and fifth values belong to the selected sounds and the first three must stay 0.
  setSelection({ clipIds: ['V1 0', 'A1 0', 'A1 100'] });
  const gains = () => [...cut().videoTracks, ...cut().audioTracks].flatMap(({ clips }) => clips.map(({ gainDb }) => gainDb));
  const change = async (label: string, value: string) => {
    await userEvent.click(page.getByRole('spinbutton', { name: label }));
    await userEvent.keyboard(`{Control>}a{/Control}${value}{Enter}`);
  };
  await change('Set Gain to', '-6');
  expect(gains()).toEqual([0, 0, 0, -6, -6, 0]);
  await dispatch('clip.audio.audioGain');
  await expect.element(page.getByText('Gain until now: -6.0 dB')).toBeVisible();
  // Whoever changes the value beside a choice means that choice.
  await change('Adjust Gain by', '2.5');
  // 2.5 is added to the -6 from before, which gives -3.5. As "set" it would have been 2.5.
  expect(gains()).toEqual([0, 0, 0, -3.5, -3.5, 0]);
  await dispatch('clip.audio.audioGain');
  // Typed without a click first: the value of the first choice has the focus when the dialog
  // opens, and typing replaces its 0.
  await userEvent.keyboard('-8{Enter}');
  // Set and not added: from -3.5 the result is -8 and not -11.5.
  expect(gains()).toEqual([0, 0, 0, -8, -8, 0]);
  // With a picture clip alone there is nothing to change, and the status text has to say so.
  setSelection({ clipIds: ['V1 0'] });
  await dispatch('clip.audio.audioGain');
  await userEvent.keyboard('6{Enter}');
  await expect.poll(() => getState().statusText).toBe('This clip has no sound.');
});

test('peaks are measured when that is asked for or needed, and the gain that they lack is added', async () => {
  // The address of a real sound file is given, since peaks can only be measured from actual
  // samples.
  await open('clip.audio.audioGain', undefined, { 'media:url': () => addressOf('numbered.mp4') });
  setSelection({ clipIds: ['A1 0', 'A1 100'] });
  await userEvent.click(page.getByRole('radio', { name: 'Normalize Max Peak to' }));
  await userEvent.click(button('Measure peaks'));
  // Reads the gain from the latest toast and is undefined until a measurement has been reported,
  // which is what the poll below waits for.
  const measured = () => /Measured peak: applying (.*) dB/.exec(getState().toasts.at(-1)?.text ?? '')?.[1];
  await expect.poll(measured).toBeDefined();
  const gain = Number(measured());
  await expect.element(page.getByText(`${measured()} dB`, { exact: true })).toBeVisible();
  // What was measured for another value doesn't count any more.
  await userEvent.click(page.getByLabelText('Normalize Max Peak to', { exact: true }).last());
  // Enter confirms at once, without measuring by hand: the stored result was for 0 dB, so the
  // dialog has to measure for -6 itself.
  await userEvent.keyboard('{Control>}a{/Control}-6{Enter}');
  const gains = () => cut().audioTracks[0]!.clips.map(({ gainDb }) => Number(gainDb.toFixed(1)));
  // A target 6 dB lower needs 6 dB less gain: a measured +0.2 would become -5.8. Both sides are
  // rounded to one decimal, as the toast shows no more, and the third clip wasn't selected.
  await expect.poll(gains).toEqual([gain - 6, gain - 6, 0].map((decibels) => Number(decibels.toFixed(1))));
});

test('peaks are those of the selected clips, wherever they lie and whatever sounds beside them', async () => {
  await showDialog('clip.audio.audioGain', ({ sequences, activeSequenceId }) => {
    // The length of 40 marks the two clips of interest, which the filters below rely on. One is
    // turned down at its place, the other is moved out to frame 2000.
    const [quiet, late] = sequences[activeSequenceId!]!.audioTracks[0]!.clips;
    Object.assign(quiet!, { inPoint: 0, duration: 40, gainDb: -12 });
    Object.assign(late!, { inPoint: 0, duration: 40, start: 2000 });
  }, { 'media:url': () => addressOf('numbered.mp4') });
  const gains = () => cut().audioTracks[0]!.clips.filter(({ duration }) => duration === 40).map(({ gainDb }) => Math.round(gainDb));
  setSelection({ clipIds: cut().audioTracks[0]!.clips.filter(({ start }) => start === 2000).map(({ id }) => id) });
  // Status texts replace each other quickly, so each is collected as the store changes instead of
  // being polled for.
  const told = new Set<string>();
  // subscribe returns its own unsubscribe function, which ends the collecting with the test.
  onTestFinished(subscribe(() => { told.add(getState().statusText); }));
  await userEvent.click(page.getByLabelText('Normalize Max Peak to', { exact: true }).last());
  await userEvent.keyboard('{Control>}a{/Control}-3{Enter}');
  // The file's loudest sample lies a little below full.
  await expect.poll(gains).toEqual([-12, -3]);
  // Progress was shown from the start, and the store isn't left busy when the work is done.
  expect([told.has('Measuring: 0 %'), getState().busy]).toEqual([true, false]);
});

// The file peaks close to 0 dB, so the clips stand at about -12 and 0. For the loudest peak to
// reach -3, both go down by 3, which keeps their distance. One by one, the quiet clip gets 9 more
// and the loud one 3 less.
test.each([
  ['Normalize Max Peak to', [-15, -3]],
  ['Normalize All Peaks to', [-3, -3]],
])('of a quiet and a loud clip, both are changed by "%s"', async (choice, expected) => {
  await showDialog('clip.audio.audioGain', ({ sequences, activeSequenceId }) => {
    const [quiet, loud] = sequences[activeSequenceId!]!.audioTracks[0]!.clips;
    Object.assign(quiet!, { inPoint: 0, duration: 40, gainDb: -12 });
    Object.assign(loud!, { inPoint: 0, duration: 40 });
  }, { 'media:url': () => addressOf('numbered.mp4') });
  const clips = () => cut().audioTracks[0]!.clips.filter(({ duration }) => duration === 40);
  // Both clips are selected in both cases, so that the different results come from the choice
  // alone.
  setSelection({ clipIds: clips().map(({ id }) => id) });
  await userEvent.click(page.getByLabelText(choice, { exact: true }).last());
  await userEvent.keyboard('{Control>}a{/Control}-3{Enter}');
  await expect.poll(() => clips().map(({ gainDb }) => Math.round(gainDb))).toEqual(expected);
});

test('a voice that is compressed is as loud as wanted, and one that is limited no louder than it can be', async () => {
  await showDialog('clip.audio.audioGain', ({ sequences, activeSequenceId }) => {
    const [compressed, limited] = sequences[activeSequenceId!]!.audioTracks[0]!.clips;
    // Above its threshold a compressor passes on only a part of added gain, so the level that is
    // lacking can't simply be added once.
    const effects = [newEffect('single-band-compressor', undefined, { threshold: -22, ratio: 3, knee: 6, makeup: 4 })];
    Object.assign(compressed!, { inPoint: 0, duration: 40, gainDb: -30, effects });
    // This limiter holds the sound at -10 dB, so the wanted -6 is out of reach however much gain
    // is added.
    Object.assign(limited!, { inPoint: 0, duration: 40, gainDb: -30, effects: [newEffect('hard-limiter', undefined, { maxAmplitude: -10 })] });
  }, { 'media:url': () => addressOf('numbered.mp4') });
  // Collects the gains from all messages and not just the last one, so that the number of
  // measurements can be checked as well.
  const told = () => getState().toasts.flatMap(({ text }) => /Measured peak: applying (.*) dB/.exec(text)?.[1] ?? []);
  const clips = () => cut().audioTracks[0]!.clips.filter(({ duration }) => duration === 40);
  setSelection({ clipIds: clips().map(({ id }) => id) });
  await userEvent.click(page.getByLabelText('Normalize All Peaks to', { exact: true }).last());
  await userEvent.keyboard('{Control>}a{/Control}-6{Enter}');
  await expect.poll(() => told().length).toBe(1);
  await expect.poll(() => clips()[0]!.gainDb).toBeGreaterThan(-30);
  // The search for more gain has to end: without a bound, a clip that never gets to its level
  // would be turned up further and further.
  expect(clips()[1]!.gainDb).toBeLessThan(10);

  set({ toasts: [] });
  // Measures the compressed clip a second time. If the first pass brought it to its level, hardly
  // anything is lacking now.
  setSelection({ clipIds: [clips()[0]!.id] });
  await dispatch('clip.audio.audioGain');
  await userEvent.click(page.getByRole('radio', { name: 'Normalize Max Peak to' }));
  await userEvent.click(page.getByLabelText('Normalize Max Peak to', { exact: true }).last());
  // Tab commits -6 without confirming, so that the button measures for this value.
  await userEvent.keyboard('{Control>}a{/Control}-6{Tab}');
  await userEvent.click(button('Measure peaks'));
  // closeTo with 0 digits allows a difference of less than half a decibel.
  await expect.poll(() => told().map(Number)).toEqual([expect.closeTo(0, 0)]);
});

// Starts once at the clip's normal level and once far below it, as the search must get across the
// range where more gain changes little from either side.
test.each([0, -20])('a voice that was cleaned up reaches its level from %i dB, though hardly any gain comes through its effects for a while', async (gainDb) => {
  await showDialog('clip.audio.audioGain', ({ sequences, activeSequenceId }) => {
    // Takes the effects and their values from the clean-up itself, so that the test follows when
    // those change.
    const effects = Object.values(CLEANING).map(([id, params]) => newEffect(id, undefined, params));
    Object.assign(sequences[activeSequenceId!]!.audioTracks[0]!.clips[0]!, { inPoint: 0, duration: 50, gainDb, effects });
  }, { 'media:url': () => addressOf('speech.webm') });
  const clip = () => cut().audioTracks[0]!.clips.find(({ duration }) => duration === 50)!;
  setSelection({ clipIds: [clip().id] });
  await userEvent.click(page.getByLabelText('Normalize Max Peak to', { exact: true }).last());
  await userEvent.keyboard('{Control>}a{/Control}-3{Enter}');
  // From 9 dB to 12 it gets hardly louder.
  await expect.poll(() => clip().gainDb, { timeout: 20_000 }).toBeGreaterThan(9);
});

test('a clip that runs into its limiter can be made quieter than that lets through', async () => {
  await showDialog('clip.audio.audioGain', ({ sequences, activeSequenceId }) => {
    const [limited] = sequences[activeSequenceId!]!.audioTracks[0]!.clips;
    // The limiter cuts at -6 while -9 is wanted. The measured peak lacks only -3, but that much
    // less would still run into the limiter and come out at -6: the gain has to go down to about
    // -9.
    Object.assign(limited!, { inPoint: 0, duration: 40, effects: [newEffect('hard-limiter', undefined, { maxAmplitude: -6 })] });
  }, { 'media:url': () => addressOf('numbered.mp4') });
  const clip = () => cut().audioTracks[0]!.clips.find(({ duration }) => duration === 40)!;
  setSelection({ clipIds: [clip().id] });
  await userEvent.click(page.getByLabelText('Normalize Max Peak to', { exact: true }).last());
  await userEvent.keyboard('{Control>}a{/Control}-9{Enter}');
  await expect.poll(() => Math.round(clip().gainDb)).toBe(-9);
});

// A measurement belongs to the mode and value it was started with. If the value changes meanwhile,
// its result must not be used for the new one.
test('a value that is changed while peaks are measured has its own gain', async () => {
  let goOn = (): void => undefined;
  // Holds back the file's address until goOn is called, which keeps the measurement waiting while
  // the test types.
  const isTyped = new Promise<void>((resolve) => { goOn = resolve; });
  await open('clip.audio.audioGain', undefined, { 'media:url': () => isTyped.then(() => addressOf('numbered.mp4')) });
  setSelection({ clipIds: ['A1 0'] });
  await userEvent.click(page.getByRole('radio', { name: 'Normalize Max Peak to' }));
  await userEvent.click(button('Measure peaks'));
  await userEvent.click(page.getByLabelText('Normalize Max Peak to', { exact: true }).last());
  // The measurement for 0 dB is still under way when the value becomes -6.
  await userEvent.keyboard('{Control>}a{/Control}-6{Tab}');
  const measured = () => getState().toasts.flatMap(({ text }) => /Measured peak: applying (.*) dB/.exec(text)?.[1] ?? []).map(Number);
  goOn();
  // Exactly one message has come by now, the one for the old value. Confirming then has to measure
  // for the new one.
  await expect.poll(measured).toHaveLength(1);
  await confirm();
  // The first result was for 0 dB, so the clip ends 6 dB below it, give or take half a decibel.
  await expect.poll(() => cut().audioTracks[0]!.clips[0]!.gainDb).toBeCloseTo(measured()[0]! - 6, 0);
});

test('whoever asks for a peak once more while it is measured gets it once', async () => {
  let goOn = (): void => undefined;
  // Keeps the first request waiting for its file, so that the second one is made before any gain
  // has been applied.
  const isAskedTwice = new Promise<void>((resolve) => { goOn = resolve; });
  await showDialog('clip.audio.audioGain', ({ sequences, activeSequenceId }) => {
    Object.assign(sequences[activeSequenceId!]!.audioTracks[0]!.clips[0]!, { inPoint: 0, duration: 40, gainDb: -12 });
  }, { 'media:url': () => isAskedTwice.then(() => addressOf('numbered.mp4')) });
  const clip = () => cut().audioTracks[0]!.clips.find(({ duration }) => duration === 40)!;
  setSelection({ clipIds: [clip().id] });
  for (const time of [1, 2]) {
    // The dialog is open already the first time; Enter closes it, so the second request has to
    // open it again.
    if (time === 2) await dispatch('clip.audio.audioGain');
    await userEvent.click(page.getByLabelText('Normalize Max Peak to', { exact: true }).last());
    await userEvent.keyboard('{Control>}a{/Control}-3{Enter}');
  }
  goOn();
  // Two toasts mean that both requests have been measured, and only then does the final gain tell
  // anything.
  await expect.poll(() => getState().toasts.length).toBe(2);
  // From -12 the clip lacks about 9 dB to reach -3. Adding that twice would end near 6.
  await expect.poll(() => Math.round(clip().gainDb)).toBe(-3);
});

test('a file\'s channels become clips of their own, and stay what they are', async () => {
  // Two stereo streams make four channels, which shows that they are counted across streams and
  // not from 0 again in each.
  const stereo = { index: 1, codec: 'pcm_s24le', channels: 2, sampleRate: 48_000, layout: 'stereo', durationSeconds: 20 };
  await open('clip.audio.breakoutToMono', (item) => { item.media!.audio = [stereo, { ...stereo, index: 2 }]; });
  setSelection({ itemIds: ['take'] });
  await confirm();
  const { items } = getState().project;
  const copies = Object.values(items).filter(({ sourceItemId }) => sourceItemId === 'take');
  // Channel maps count from 0 and names from 1: the item called [3] plays channel 2, the first one
  // of the second stream.
  expect(copies.map(({ name, interpret }) => [name, interpret!.channelMap])).toEqual([0, 1, 2, 3].map((channel) => [`Ridge walk.mov [${channel + 1}]`, [channel]]));
  // The copies lie in a new bin named after the source, in the order of their channels.
  expect(items[copies[0]!.parentId!]).toMatchObject({ name: 'Ridge walk.mov Mono', children: copies.map(({ id }) => id) });
});

test('from the Project panel, the channels of its items are changed, and no clip that is selected elsewhere', async () => {
  await showDialog(() => {
    set({ focusedPanel: 'project' });
    // A timeline clip is selected together with an item. The focused Project panel decides that
    // the item is meant, and the take must stay without a channel format.
    setSelection({ clipIds: ['A1 0'], itemIds: ['second take'] });
    void dispatch('clip.modify.audioChannels', { itemId: 'second take' });
  });
  await userEvent.selectOptions(page.getByLabelText('Clip Channel Format'), 'Mono');
  await confirm();
  const { project } = getState();
  expect(['take', 'second take'].map((id) => project.items[id]!.interpret?.audioChannels)).toEqual([undefined, 'mono']);
  await dispatch('clip.modify.audioChannels');
  await userEvent.selectOptions(page.getByLabelText('Clip Channel Format'), 'Mono');
  await confirm();
  // The second time nothing differs from what the item has, so the project must remain the same
  // object.
  expect(getState().project, 'the same once more is no step').toBe(project);
  setSelection({ clipIds: [] });
  // Selected items are enough to enable the command, without any clip.
  expect(commandEnabled('clip.modify.audioChannels')).toBe(true);
});

test('a clip that plays one channel does so wherever its item is used next', async () => {
  await open('clip.modify.audioChannels');
  setSelection({ clipIds: ['A1 0'] });
  await userEvent.selectOptions(page.getByLabelText('Clip Channel Format'), 'Mono');
  await confirm();
  // The choice is stored twice: on the item, where later uses find it, and on the clip as a map to
  // its first channel.
  expect([take().interpret, cut().audioTracks[0]!.clips[0]!.channelMap]).toEqual([{ audioChannels: 'mono' }, [0]]);
  await dispatch('clip.modify.audioChannels');
  // Nothing is chosen here because the form opens with stereo.
  await confirm();
  // For stereo the clip's map is removed again, while the item keeps the format in writing.
  expect([take().interpret, cut().audioTracks[0]!.clips[0]!.channelMap]).toEqual([{ audioChannels: 'stereo' }, undefined]);
});
