/*
 * Runs importing, relinking, refreshing and copy-making in a real browser window against a
 * pretended main process, and checks what ends up in the store. openForTest puts a project into
 * the store and installs a table of channel answers; the code under test asks for probes,
 * fingerprints, addresses and dialogs there, and the tests then read items, clips, history and
 * toasts back through getState. A test that needs other answers calls openForTest again before it
 * acts, usually with the current project, so that what was imported stays. Copies and proxies are
 * made after importMedia has resolved, which is why their results are polled for. The frame
 * numbers rest mostly on 25 frames a second: a plain film of 2.1 seconds has a picture stream of
 * 2.0 seconds, thus 50 frames.
 */
import { beforeEach, expect, test } from 'vitest';
import type { MediaInfo } from '../../../../src/core/model/media';
import type { ProjectItem } from '../../../../src/core/model/project';
import { createProject } from '../../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../../src/core/model/sequence';
import { defaultPreferences } from '../../../../src/core/project/preferences';
import { rational } from '../../../../src/core/time/rational';
import { soundSource } from '../../../audio/mix/mixGraph';
import type { Answers, PretendedMain } from '../../../bridge/testing';
import { addressOf, serveFile } from '../../../media/testing/files';
import { keepReadyCopy } from '../../../media/reading/readyCopies';
import { createSubclip } from '../../../model/housekeeping/subclips';
import { isUnderWay } from '../../../model/saving/underWay';
import { testClip } from '../../../model/timeline/testTimeline';
import refreshCommands from '../../commands/refresh.commands';
import { activeSequence, mutate, replaceProject, touchProject, undo } from '../../core/store/edits';
import { getState, set } from '../../core/store/store';
import { openForTest } from '../../core/testing';
import { currentRanges } from '../export/previews/renderedRanges';
import { rangeRenderHash } from '../export/previews/renderHash';
import { followCopies } from './editingCopies';
import { importFiles } from './importFiles';
import { importMedia } from './importMedia';
import { attachProxy, relinkItem } from './itemFiles';
import { copySettings, makeProxies } from './makeProxies';

/**
 * Also given to sequences as their timebase where in-points are checked, so that one second of
 * timecode is 25 frames of a clip and one hour is 90,000.
 */
const RATE = rational(25);

/**
 * Builds what a probe would answer for a path. The fields are spread last, so they replace whole
 * streams instead of merging into them: whoever passes a video or audio passes it complete. The
 * picture's length follows durationSeconds, less 0.1 and not below zero, but the default sound
 * stays at 2.1 seconds whatever length is asked for.
 */
function infoOf(path: string, fields: Partial<MediaInfo> = {}): MediaInfo {
  const { durationSeconds = 2.1 } = fields;
  const video = {
    index: 0, codec: 'h264', width: 160, height: 90, frameRate: RATE, pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false,
    durationSeconds: Math.max(0, durationSeconds - 0.1),
  } as const;
  // The sound is a little longer.
  return { path, fileName: path.split('/').at(-1)!, container: 'mp4', sizeBytes: 9, durationSeconds, video, audio: [{ index: 1, codec: 'aac', channels: 2, sampleRate: 48_000, layout: 'stereo', durationSeconds: 2.1 }], ...fields };
}

/**
 * Filled anew in beforeEach. The answer for 'media:url' reads it when it is asked, so the table
 * below can be built before there is a picture.
 */
let photoUrl = '';
/**
 * Chooses the answer by the path's ending. The photo is said to be 9 by 5 with a rotation of 90,
 * while the picture that is served for it is 5 by 9, so a test can tell which of the two an item
 * was given.
 */
const probe = ([path]: [string]): MediaInfo => {
  if (path.endsWith('.txt')) throw new Error(`ffprobe failed for ${path}: Invalid data`);
  const { video, ...rest } = infoOf(path);
  if (path.endsWith('.png')) return { ...rest, durationSeconds: 0, audio: [], video: { ...video!, width: 9, height: 5, rotation: 90 } };
  // At 10 frames a second, 0.1 seconds is one picture and 2 seconds are twenty. The address
  // differs too: a path with "logo" in it is served the still picture, another GIF the film.
  if (path.endsWith('.gif')) return { ...rest, durationSeconds: path.includes('logo') ? 0.1 : 2, audio: [], video: { ...video!, frameRate: rational(10) } };
  // Sound has no picture stream to take a length from, so its 3 seconds become 75 frames at 25 a
  // second.
  return path.endsWith('.wav') ? { ...rest, durationSeconds: 3 } : infoOf(path);
};
/**
 * The cue starts after one second, which is frame 25 of the sequence. The timed text below starts
 * after two, at frame 50, so the start shows which of the two was read.
 */
const CAPTIONS = '1\n00:00:01,000 --> 00:00:02,000\nHello\n';
const TIMED_TEXT = '<tt><body><div><p begin="2s" end="3s">Hallo</p></div></body></tt>';

/**
 * The usual answers, which tests spread and then override. The fingerprint has 77 before its colon
 * while infoOf says 9 bytes, so an item's sizeBytes shows where it was taken from. Captions are
 * picked by path: one with "empty" has no text, endings in "ml" of either case give timed text,
 * and the rest give SubRip. A transcode answers with the output path it was asked to write.
 */
const answers: Answers = {
  'sx:media.probe': probe, 'media:fingerprint': ([path]: string[]) => [`77:${path}`],
  'media:url': (path: string) => (/png$|logo/.test(path) ? photoUrl : addressOf('numbered.mp4')),
  'sx:media.readFile': ([path]: [string]) => new TextEncoder().encode(path.includes('empty') ? '' : /ml$/i.test(path) ? TIMED_TEXT : CAPTIONS),
  'sx:media.transcode': ([, output]: [string, string]) => output,
};
/**
 * Each toast as one string, "kind: text: detail", with empty parts left out so that no stray colon
 * appears.
 */
const told = () => getState().toasts.map(({ kind, text, detail }) => [kind, text, detail].filter(Boolean).join(': '));
/**
 * Kept for main.payloads, which lists what was sent over a channel. It has to be set to the result
 * of the latest openForTest wherever a test counts calls, or the count comes from the earlier
 * pretended main.
 */
let main: PretendedMain;

// Each test starts with a project that has one active sequence, which captions need. The picture
// is drawn upright, 5 wide and 9 high, against the probe's 9 by 5.
beforeEach(async () => {
  const canvas = new OffscreenCanvas(5, 9);
  canvas.getContext('2d')!.fillRect(0, 0, 5, 9);
  photoUrl = URL.createObjectURL(await canvas.convertToBlob());
  const project = createProject('Film', '/scratch');
  const sequence = createSequence('Cut', defaultSequenceSettings());
  project.sequences[sequence.id] = sequence;
  project.activeSequenceId = sequence.id;
  main = openForTest(project, answers);
  // Toasts and lost files live in the store beside the project. Left over from an earlier test,
  // they would turn up in told() or change what relinking takes for lost.
  set({ toasts: [], lostFiles: new Set() });
});

test('files come in as what they are, one step each; those that can\'t be read are named', async () => {
  // Six paths go in and four items come out, in the order given: a failure takes out its own file
  // and doesn't stop those after it.
  const items = await importMedia(['/a/film.mp4', '/a/photo.png', '/a/notes.txt', '/a/song.wav', '/a/talk.srt', '/a/empty.srt']);
  // The film is 50 frames because its picture lasts 2.0 seconds; the 2.1 of the container would
  // give more. The photo gets five seconds, 5 × 25 = 125. Captions have neither length nor label.
  expect(items.map(({ name, durationFrames, label }) => [name, durationFrames, label])).toEqual([
    ['film.mp4', 50, 'violet'], ['photo.png', 125, 'violet'], ['song.wav', 75, 'caribbean'], ['talk.srt', undefined, undefined],
  ]);
  // The size is the 77 of the fingerprint, not the 9 of the probe.
  expect(items[0]!.media).toMatchObject({ still: false, decodable: true, fingerprint: '77:/a/film.mp4', sizeBytes: 77 });
  // As the window shows it, whatever FFmpeg makes of it.
  expect(items[1]!.media).toMatchObject({ still: true, video: { width: 5, height: 9 } });
  // The size measured in the window is already that of the upright picture. Were the probe's 90
  // degrees kept beside it, the photo would be turned a second time.
  expect(items[1]!.media!.video!.rotation).toBeUndefined();
  const { project, statusText, history } = getState();
  expect(history.entries.map(({ label }) => label)).toEqual(['Import', 'Import', 'Import', 'Import Captions']);
  // The root bin starts with the item that stands for the sequence, then come the imports in their
  // order. Later tests cut that first child off with slice(1).
  expect(project.items[project.rootBinId]!.children).toEqual([expect.stringMatching(/^item_seq_/), ...items.map(({ id }) => id)]);
  expect(project.sequences[project.activeSequenceId!]!.captionTracks.map(({ name, cues }) => [name, cues[0]!.start])).toEqual([['talk.srt', 25]]);
  expect([statusText, ...told()]).toEqual([
    'Imported 4 item(s)',
    expect.stringMatching(/^error: 2 file\(s\) could not be imported.: notes.txt: ffprobe failed .*\n\/a\/empty.srt: There are no captions/),
  ]);
});

test.each([
  ['Logo.SVG', 'This is a drawing. It goes into a title'], ['Lesson.pdf', 'These are pages. Save them as PNG pictures'], ['Lesson.PPTX', 'These are pages.'],
  ['Talk.ass', "Captions of this kind can't be read. Save them as SubRip or WebVTT"],
])('%s, which holds no media, is told how it comes in', async (name, hint) => {
  // The probe would answer these names with an ordinary film, and reading them would give SubRip
  // text, so the refusal has to come from the name's ending, in capitals or not.
  expect(await importMedia([`/a/${name}`])).toEqual([]);
  expect(told().join()).toContain(`${name}: ${hint}`);
});

// The probe finds a picture stream of 0 by 0, and the served bytes are HTML that no image decoder
// takes. With no sound either, nothing is left to import, and the file is named in the error.
test('a web page that was saved in place of a photo is no photo', async () => {
  const { video } = infoOf('');
  // As FFmpeg has it.
  const found = infoOf('/a/page.jpg', { durationSeconds: 0, audio: [], video: { ...video!, width: 0, height: 0 } });
  const url = serveFile(new Blob(['<html>']), 'page.jpg', found);
  openForTest(getState().project, { ...answers, 'sx:media.probe': () => found, 'media:url': () => url });
  expect(await importMedia(['/a/page.jpg'])).toEqual([]);
  expect(told().join()).toContain('page.jpg: There is neither picture nor sound in it.');
});

test('a GIF with one picture is a photo, and one that moves is a film', async () => {
  const items = await importMedia(['/a/logo.gif', '/a/dance.gif']);
  // Frames divided by the rate give seconds, so the two can be compared although their rates may
  // differ: the still gets the five seconds of a photo, the moving one keeps 20 / 10 = 2.
  expect(items.map(({ media, durationFrames, frameRate }) => [media!.still, durationFrames! / frameRate!.num])).toEqual([[true, 5], [false, 2]]);
});

// The second argument holds what the person chose, and it decides which folders become bins: those
// chosen and those below them, but not /card above. "/card/Day" is also the beginning of
// "/card/Day 1", so paths have to be compared by whole folder names, or b.mp4 would land in the
// wrong bin.
test('what folders hold comes into bins of their names, also at another time', async () => {
  const chosen = ['/card/Day 1', '/card/Day', '/card/song.wav'];
  await importMedia(['/card/Day/a.mp4', '/card/Day 1/b.mp4', '/card/Day 1/Close/c.mp4', '/card/song.wav'], chosen);
  // The second import finds the bin "Day 1" already there and adds to its end; a second bin of
  // that name would show up in the list below.
  await importMedia(['/card/Day 1/d.mp4'], chosen);
  const { items, rootBinId } = getState().project;
  // Turns the tree of bins into nested lists: an item with children becomes an object under its
  // name, anything else just its name.
  const listed = (binId: string): unknown[] => items[binId]!.children!.map((id) => (items[id]!.children ? { [items[id]!.name]: listed(id) } : items[id]!.name));
  expect(listed(rootBinId).slice(1)).toEqual([{ Day: ['a.mp4'] }, { 'Day 1': ['b.mp4', { Close: ['c.mp4'] }, 'd.mp4'] }, 'song.wav']);
});

test('whoever brings in a whole card sees how many files are still to come', async () => {
  const seen = new Set<string>();
  // Notes the status text at the moment each file is probed. The set drops repeats and keeps the
  // order of first sight.
  openForTest(getState().project, { ...answers, 'sx:media.probe': (asked: [string]) => { seen.add(getState().statusText); return probe(asked); } });
  await importMedia(Array.from({ length: 8 }, (_, i) => `/card/${i}.mp4`));
  // The count goes from 8 straight to 2: the first six probes are asked under the old text, the
  // last two under the new one. The expectation therefore depends on how many files are taken at a
  // time.
  expect([...seen]).toEqual(['Importing 8 file(s)…', 'Importing 2 file(s)…']);
});

test('a folder that is brought in again brings what is new in it, and a file that is chosen itself comes again', async () => {
  // Read by the 'media:expand' answer at each call, so giving it a new list changes what the
  // folder holds without opening the project again.
  let card = ['/card/a.mp4', '/card/b.mp4'];
  openForTest(getState().project, {
    ...answers, 'media:expand': (paths: string[]) => paths.flatMap((path) => (path === '/card' ? card : path)), 'sx:media.exists': () => true,
    'sx:prefs.load': () => getState().prefs, 'sx:prefs.save': () => null,
  });
  const names = () => Object.values(getState().project.items).flatMap(({ media }) => media?.fileName ?? []);
  await importFiles(['/card']);
  card = [...card, '/card/c.mp4'];
  // All three items are returned, also the two that were there before, while the project gains
  // only c.mp4, as the names below show.
  expect((await importFiles(['/card'])).map(({ name }) => name)).toEqual(['a.mp4', 'b.mp4', 'c.mp4']);
  await importFiles(['/card']);
  expect([names(), told().at(-1)]).toEqual([['a.mp4', 'b.mp4', 'c.mp4'], 'info: The project has everything in that folder already.']);
  // A path that is chosen itself is not held against what the project has, so b.mp4 is there twice
  // from here on.
  await importFiles(['/card/b.mp4']);
  expect(names()).toEqual(['a.mp4', 'b.mp4', 'c.mp4', 'b.mp4']);
  // Marks c.mp4 offline and sets the flag to false on everything else. An offline item doesn't
  // count as having the file, so the folder brings c.mp4 once more, as the fifth name.
  mutate('Make Offline', ({ items }) => { for (const item of Object.values(items)) item.offline = item.name === 'c.mp4'; });
  await importFiles(['/card']);
  expect(names().slice(4)).toEqual(['c.mp4']);
});

test('timed text can be chosen, and comes in as captions, under each of its endings', async () => {
  const offered: Record<string, readonly string[]> = {};
  // The dialog notes the filters it is offered and answers with no files, as if it had been
  // cancelled, so the call without paths imports nothing.
  openForTest(getState().project, {
    ...answers, 'sx:dialog.open': ([{ filters }]: [{ filters: { name: string; extensions: string[] }[] }]) => {
      for (const { name, extensions } of filters) offered[name] = extensions;
      return [];
    },
  });
  await importFiles();
  expect(offered.Captions).toEqual(expect.arrayContaining(['srt', 'ttml', 'dfxp', 'xml']));
  await importMedia(['/a/deutsch.ttml', '/a/Deutsch.XML']);
  const { project, captionTrackId } = getState();
  const { captionTracks } = project.sequences[project.activeSequenceId!]!;
  // Both tracks start at 2 × 25 = 50, which shows that the timed text was parsed, under the ending
  // in capitals as well.
  expect(captionTracks.map(({ name, cues }) => [name, cues[0]!.start])).toEqual([['deutsch.ttml', 50], ['Deutsch.XML', 50]]);
  // What came in last is what the captions' panel shows.
  expect(captionTrackId).toBe(captionTracks[1]!.id);
});

test('captions without a sequence to say them in are refused', async () => {
  // This project gets no sequence, unlike the one from beforeEach, so there is nowhere to put a
  // caption track.
  replaceProject(createProject('Empty'));
  expect([await importMedia(['/a/talk.srt']), told()]).toEqual([[], [expect.stringMatching(/^error: 1 file.*Captions belong to a sequence/)]]);
});

test('what comes back after another project was opened is dropped', async () => {
  // Not awaited on purpose: the project has to change while the probe is still on its way.
  const importing = importMedia(['/a/film.mp4']);
  replaceProject(createProject('Other'));
  // The one item is the new project's root bin. The late result neither adds to it nor raises a
  // toast, and the caller gets an empty list instead of items that belong to no open project.
  expect([await importing, Object.keys(getState().project.items).length, told()]).toEqual([[], 1, []]);
});

test('imports get proxies where the project wants them, each under a name of its own', async () => {
  mutate('Settings', ({ settings }) => { Object.assign(settings.ingest, { enabled: true, mode: 'proxy', proxyPreset: 'prores-proxy' }); });
  // Two cameras' cards often hold the same file names. Both proxies go into one folder, so the
  // eight hex digits in the name have to differ, or the second would overwrite the first.
  const [one, two] = await importMedia(['/a/C0001.mp4', '/b/C0001.mp4', '/a/photo.png']);
  const proxyOf = (item = one) => getState().project.items[item!.id]!.proxyPath;
  // Proxies are set on the items after the import has resolved. The returned items don't show
  // them, hence the look into the store by id.
  await expect.poll(() => proxyOf(two)).toBeTruthy();
  expect([proxyOf(), proxyOf(two)].map((path) => /^\/scratch\/Proxies\/C0001_[0-9a-f]{8}_proxy\.mov$/.test(path!))).toEqual([true, true]);
  expect(proxyOf()).not.toBe(proxyOf(two));
  // Three files were imported but two transcoded: the photo gets no proxy.
  expect(main.payloads('sx:media.transcode')).toHaveLength(2);
  // An id that isn't in the project is passed over, and an unknown preset falls back to H.264 at a
  // width of 960 in an .mp4 file.
  await makeProxies([one!.id, 'gone'], 'unheard-of');
  expect(main.payloads('sx:media.transcode').at(-1)).toMatchObject(['/a/C0001.mp4', expect.stringMatching(/_proxy\.mp4$/), { format: 'h264', width: 960 }]);
});

test('the copy of a film whose name is as long as disks allow has one that they take', async () => {
  // The sign takes three bytes in UTF-8, so the name has 83 × 3 + 4 = 253 bytes and just fits the
  // usual limit of 255. An underscore, eight digits and "_proxy.mp4" instead of ".mp4" would make
  // it 268, so the base has to be shortened, and by bytes, not by characters.
  const [film] = await importMedia([`/a/${'映'.repeat(83)}.mp4`]);
  await makeProxies([film!.id], '');
  const [, copy] = main.payloads('sx:media.transcode').at(-1) as [string, string];
  expect(new TextEncoder().encode(copy.split('/').at(-1)).length).toBeLessThan(256);
});

test('copies of films with transparency keep it, whatever the preset', () => {
  const video = infoOf('/a/film.mov').video!;
  // The same H.264 preset is asked for twice, without and with alpha. The usual H.264 has no
  // alpha, so the second becomes ProRes with a pixel format that has it. The width stays, but a
  // bitrate meant for H.264 must not be carried over.
  const settings = [false, true].map((hasAlpha) => copySettings('proxy-h264-low', '', { ...video, hasAlpha }));
  expect(settings).toMatchObject([{ format: 'h264', width: 960 }, { format: 'prores', pixelFormat: 'yuva444p10le', width: 960 }]);
  expect(settings[1]!.targetBitrateMbps).toBeUndefined();
});

test.each([['copy', '/own/film.mp4'], ['transcode', '/own/film.mov']] as const)('where the project wants it, files come into its own folder: %s', async (mode, path) => {
  main = openForTest(getState().project, {
    ...answers, 'sx:media.copyFile': ([, output]: [string, string]) => output, 'sx:media.probe': ([file]: [string]) => ({ ...probe([file]), sizeBytes: file.length }),
  });
  mutate('Settings', ({ settings }) => { Object.assign(settings.ingest, { enabled: true, mode, primaryDestination: '/own' }); });
  // These items are snapshots from before the copying: film keeps its path on the card even after
  // the store has the new one, so pathOf looks each up by id.
  const [film, photo] = await importMedia(['/a/film.mp4', '/a/photo.png']);
  const pathOf = (item = film) => getState().project.items[item!.id]!.media!.path;
  // The photo is copied in both modes; the film becomes a .mov only where transcoding is wanted.
  // The photo is last in the queue, so once it has arrived the film is done as well.
  await expect.poll(() => pathOf(photo)).toBe('/own/photo.png');
  expect([pathOf(), film!.media!.path]).toEqual([path, '/a/film.mp4']);
  // Nobody's step: the card may be empty by now.
  expect([undo(), pathOf()]).toEqual(['Import', path]);
});

test('whoever closes the project, or the window, while files are copied into its folder learns which aren\'t there', async () => {
  // Holds the function that ends the copy being made at the moment. Each request for a copy puts
  // its own here, so the test decides when a file has arrived.
  let copied = (_path: string) => {};
  main = openForTest(getState().project, { ...answers, 'sx:media.copyFile': () => new Promise((done) => { copied = done; }) });
  mutate('Settings', ({ settings }) => { Object.assign(settings.ingest, { enabled: true, mode: 'copy', primaryDestination: '/own' }); });
  await importMedia(['/a/one.mp4', '/a/two.mp4', '/a/three.mp4']);
  copied('/own/one.mp4');
  // The second copy is asked for once the first has ended: files are copied one after the other.
  await expect.poll(() => main.payloads('sx:media.copyFile')).toHaveLength(2);
  expect(isUnderWay('copy')).toBe(true);
  replaceProject(createProject('Other'));
  // The copy that was running ends after its project was closed, so it counts as not brought in:
  // with the third file that makes two. A third copy must not be started, as nobody would end it
  // and the work would go on for good.
  copied('/own/two.mp4');
  await expect.poll(() => isUnderWay('copy')).toBe(false);
  expect(told()).toContainEqual(expect.stringMatching(/^warning: 2 files stay where they are/));
});

test('whoever comes back when files are copied into the project\'s folder learns which could not be', async () => {
  // The first file is copied and the other two fail. A failure must not end the queue, since both
  // names are expected in the toast, each with its reason.
  const copyFile = ([path]: [string]) => (path.includes('one') ? '/own/one.mp4' : Promise.reject(new Error('The disk is full.')));
  main = openForTest(getState().project, { ...answers, 'sx:media.copyFile': copyFile });
  mutate('Settings', ({ settings }) => { Object.assign(settings.ingest, { enabled: true, mode: 'copy', primaryDestination: '/own' }); });
  await importMedia(['/a/one.mp4', '/a/two.mp4', '/a/three.mp4']);
  await expect.poll(() => isUnderWay('copy')).toBe(false);
  // Errors wait for the person.
  expect(told().at(-1)).toBe('error: 2 files stay where they are: they could not be copied.: two.mp4: The disk is full.\nthree.mp4: The disk is full.');
});

test('files come in as the preferences say', async () => {
  const prefs = defaultPreferences();
  // Two seconds at the preferred 50 frames a second make the photo 100 frames, and the sound's
  // three seconds 150. The film has a rate of its own and keeps 25.
  Object.assign(prefs.general, { stillImageDefaultDuration: 2 });
  Object.assign(prefs.media, { indeterminateMediaTimebase: 50, timecodeOverrides: 'start-at-00', automaticallyGenerateProxies: true });
  prefs.audio.audioChannelMappingPreset = 'mono';
  set({ prefs });
  const [film, photo, song] = await importMedia(['/a/film.mp4', '/a/photo.png', '/a/song.wav']);
  const facts = [film, photo, song].map((item) => [item!.durationFrames, item!.frameRate!.num, item!.interpret]);
  // The photo has no sound and therefore gets no channel mapping, but the start timecode applies
  // to all three.
  expect(facts).toEqual([
    [50, 25, { startTimecode: '00:00:00:00', audioChannels: 'mono' }], [100, 50, { startTimecode: '00:00:00:00' }],
    [150, 50, { startTimecode: '00:00:00:00', audioChannels: 'mono' }],
  ]);
  await expect.poll(() => getState().project.items[film!.id]!.proxyPath).toMatch('/scratch/Proxies/film_');
  // beforeEach doesn't name the preferences, so they are put back here. Otherwise automatic
  // proxies and the rate of 50 could reach into later tests.
  set({ prefs: defaultPreferences() });
});

test('another file takes an item\'s place with its own length, and without the old proxy', async () => {
  const [film] = await importMedia(['/a/film.mp4']);
  mutate('Proxy', ({ items }) => { items[film!.id]!.proxyPath = '/old.mp4'; });
  // Only the picture is made longer; container and sound stay at 2.1 seconds. The expected 4 × 25
  // = 100 frames thus show that the picture's length counts.
  const video = { ...infoOf('/a/film.mp4').video!, durationSeconds: 4 };
  main = openForTest(getState().project, { ...answers, 'sx:media.probe': ([path]: [string]) => infoOf(path, { video }), 'sx:dialog.open': () => ['/b/long.mp4'] });
  await relinkItem(film!.id);
  expect(getState().project.items[film!.id]).toMatchObject({ durationFrames: 100, media: { path: '/b/long.mp4' } });
  // A proxy shows the old file's pictures, so it has to go when another file takes the place.
  expect([getState().project.items[film!.id]!.proxyPath, told().at(-1)]).toEqual([undefined, 'success: Media relinked.']);
});

test.each([['a proxy without sound leaves the film that of its own file', true], ['a proxy with sound is heard', false]])('%s', async (_, isSilent) => {
  const [film] = await importMedia(['/a/film.mp4']);
  const found = infoOf('/small.mp4', isSilent ? { audio: [] } : {});
  openForTest(getState().project, { ...answers, 'sx:media.probe': () => found, 'sx:dialog.open': () => [found.path] });
  // The proxy is probed when it is attached. If it has no sound, soundSource has to go on naming
  // the film's own file, or the film would fall silent.
  await attachProxy(film!.id);
  const item = getState().project.items[film!.id]!;
  expect([item.proxyPath, soundSource({}, item).path]).toEqual(['/small.mp4', isSilent ? '/a/film.mp4' : '/small.mp4']);
  // One that is made here has the film's own sound.
  openForTest(getState().project, { ...answers, 'sx:media.transcode': () => '/made.mp4' });
  // The made proxy replaces the attached one, and what was noted about the silent one must go with
  // it, or the sound would still come from /a/film.mp4.
  await makeProxies([film!.id], '');
  expect(soundSource({}, getState().project.items[film!.id]).path).toBe('/made.mp4');
});

test('a file that is shorter than its clips is told when media are linked to it', async () => {
  const [film] = await importMedia(['/a/film.mp4']);
  mutate('Cut', ({ sequences, activeSequenceId }) => {
    // The clip uses all 50 frames of the old file, while the new one has 1 second, thus 25. The
    // container's length is left at 2.1, so the warning has to come from the streams.
    sequences[activeSequenceId!]!.videoTracks[0]!.clips = [testClip(0, 50, { itemId: film!.id, sourceDuration: 50 })];
  });
  const { video, audio } = infoOf('/a/film.mp4');
  const short = { video: { ...video!, durationSeconds: 1 }, audio: [{ ...audio[0]!, durationSeconds: 1.1 }] };
  main = openForTest(getState().project, { ...answers, 'sx:media.probe': ([path]: [string]) => infoOf(path, short), 'sx:dialog.open': () => ['/b/film.mp4'] });
  await relinkItem(film!.id);
  expect(getState().toasts.at(-1)).toMatchObject({ kind: 'warning', detail: 'The new file is shorter: some clips go on after its end.' });
});

test('projects and timelines that are imported like media say how they come in', async () => {
  expect(await importMedia(['/a/Film.corvel', '/a/Cut.OTIO', '/a/Cut.aaf', '/a/Cut.fcpxml'])).toEqual([]);
  // All four files share one toast, a line each. The first line also carries the toast's kind and
  // heading, which is why the texts are looked for inside the lines.
  expect(told().at(-1)!.split('\n')).toEqual([
    expect.stringContaining('Film.corvel: This is a project.'), expect.stringContaining('“Import OpenTimelineIO…”'), expect.stringContaining('“Import AAF…”'),
    expect.stringContaining('Import it as OpenTimelineIO or AAF.'),
  ]);
});

test('whoever finds one lost file finds the others in its folder', async () => {
  // The files that exist. Fingerprints are made from the name alone, so /a/song.wav and
  // /b/song.wav count as the same file. kept.wav is still in its place and must not move; gone.wav
  // is in neither folder and stays as it is.
  const there = ['/a/kept.wav', '/b/film.mp4', '/b/song.wav'];
  const moved = {
    ...answers, 'sx:dialog.open': () => ['/b/film.mp4'], 'media:missing': (paths: string[]) => paths.filter((path) => !there.includes(path)),
    'media:fingerprint': (paths: string[]) => paths.map((path) => `7:${path.split('/').at(-1)}`),
  };
  openForTest(getState().project, moved);
  const items = await importMedia(['/a/film.mp4', '/a/song.wav', '/a/kept.wav', '/a/gone.wav']);
  await relinkItem(items[0]!.id);
  expect(items.map(({ id }) => getState().project.items[id]!.media!.path)).toEqual(['/b/film.mp4', '/b/song.wav', '/a/kept.wav', '/a/gone.wav']);
  // Both links are undone together, as one step.
  expect(getState().history.undoLabel).toBe('Link Media');
});

// Both fingerprints have 7 before the colon, so an equal size alone must not keep a render. The
// path changes in both cases, so the render's hash has to depend on the file's content and not on
// where it lies.
test.each([['stays', '7:film', 1], ['goes with another file, even of the same size', '7:other', 0]])('what was rendered of a file that is found elsewhere %s', async (_, fingerprint, shown) => {
  const answersFor = (now: string) => ({ ...answers, 'sx:dialog.open': () => ['/b/film.mp4'], 'media:missing': () => [], 'media:fingerprint': (paths: string[]) => paths.map(() => now), 'sx:media.exists': () => true });
  openForTest(getState().project, answersFor('7:film'));
  const [film] = await importMedia(['/a/film.mp4']);
  touchProject((_project, sequence) => { sequence!.videoTracks[0]!.clips = [testClip(0, 50, { itemId: film!.id })]; });
  // Taken while the item still points to /a/film.mp4, and stored with the range as a render would.
  // currentRanges lists a range as long as this hash still fits.
  const hash = rangeRenderHash(getState().project, activeSequence()!, 0, 50);
  touchProject((_project, sequence) => { sequence!.renderedRanges = [{ start: 0, end: 50, file: '/scratch/Previews/film.mov', hash }]; });
  openForTest(getState().project, answersFor(fingerprint));
  await relinkItem(film!.id);
  expect(getState().project.items[film!.id]!.media!.path).toBe('/b/film.mp4');
  expect(currentRanges(getState().project, activeSequence()!)).toHaveLength(shown);
  // Undoing the link brings the old file's facts back, and the render is current again even where
  // it had been dropped: the range itself has to stay in the sequence.
  undo();
  expect(currentRanges(getState().project, activeSequence()!)).toHaveLength(1);
});

test('files of a timeline from elsewhere are no longer offline once one of them was found', async () => {
  // Both files have the same name, so the name can't tell them apart. The second is found by
  // carrying over the change of folder, from /elsewhere to /disk, with the rest of the path kept.
  const paths = ['/disk/1/film.mp4', '/disk/2/film.mp4'];
  openForTest(getState().project, {
    ...answers, 'sx:dialog.open': () => [paths[0]!], 'media:missing': (files: string[]) => files.filter((path) => !paths.includes(path)),
  });
  mutate('Timeline', ({ items }) => {
    for (const id of ['1', '2']) {
      // The items know a path but no streams, as after reading a timeline from another program.
      // The real file has to bring length and picture.
      const { video: _, ...media } = infoOf(`/elsewhere/${id}/film.mp4`, { audio: [] });
      items[id] = { id, kind: 'media', name: id, parentId: null, createdAt: 0, media, offline: true, label: id === '1' ? 'caribbean' : 'rose' };
    }
  });
  await relinkItem('1');
  for (const [i, path] of paths.entries()) {
    const item = getState().project.items[i + 1]!;
    // "caribbean" is the label that sound gets on import, so it turns to violet once the file
    // proves to have a picture. "rose" is nobody's default and is kept.
    expect(item).toMatchObject({ durationFrames: 50, media: { path, video: { width: 160 } }, label: ['violet', 'rose'][i] });
    expect(item.offline).toBeUndefined();
  }
});

// Each row: the facts known before, the clip's in-point, the facts of the found file, the expected
// in-point. For a shorter copy that starts a second later, 30 − 25 = 5; a longer original that
// starts a second earlier gives 5 + 25 = 30. Over midnight, 23:59:59:00 to 00:00:00:00 is also one
// second. Nothing moves where the lengths are equal, the found file has no timecode, or it starts
// an hour away from a shot of nine seconds.
test.each<[string, Partial<MediaInfo>, number, Partial<MediaInfo>, number]>([
  ['a timeline that counts by timecode', { startTimecode: '00:00:00:00', durationSeconds: 0 }, 90_030, { startTimecode: '01:00:00:00' }, 30],
  ['a timeline that counts from the first frame', { startTimecode: '00:00:00:00', durationSeconds: 0 }, 30, { startTimecode: '00:00:01:00' }, 30],
  ['what was noted before it was there', { startTimecode: '01:00:01:00', durationSeconds: 2.1 }, 5, { startTimecode: '01:00:00:00' }, 30],
  ['a shorter copy', { startTimecode: '01:00:00:00', durationSeconds: 9, fingerprint: '1' }, 30, { startTimecode: '01:00:01:00' }, 5],
  ['a shorter copy of a camera’s first take', { startTimecode: '00:00:00:00', durationSeconds: 9, fingerprint: '1', createdAt: '2026-01-01' }, 30, { startTimecode: '00:00:01:00' }, 5],
  ['a film of the simple editor that was cut shorter', { startTimecode: '00:00:00:00', durationSeconds: 9, fingerprint: '1' }, 60, { startTimecode: '00:00:01:00' }, 60],
  ['a shorter copy of what was recorded over midnight', { startTimecode: '23:59:59:00', durationSeconds: 9, fingerprint: '1' }, 30, { startTimecode: '00:00:00:00' }, 5],
  ['a longer original', { startTimecode: '01:00:01:00', durationSeconds: 1, fingerprint: '1' }, 5, { startTimecode: '01:00:00:00' }, 30],
  ['a copy with another timecode', { startTimecode: '01:00:00:00', durationSeconds: 2.1, fingerprint: '1' }, 30, { startTimecode: '01:00:01:00' }, 30],
  ['a copy without timecode', { startTimecode: '01:00:00:00', durationSeconds: 9, fingerprint: '1' }, 30, {}, 30],
  ['another shot', { startTimecode: '01:00:00:00', durationSeconds: 9, fingerprint: '1' }, 30, { startTimecode: '02:00:00:00' }, 30],
])('clips show the same pictures once their file is found: %s', async (_what, before, inPoint, found, expected) => {
  openForTest(getState().project, { ...answers, 'sx:dialog.open': () => ['/b/film.mp4'], 'sx:media.probe': ([path]: [string]) => infoOf(path, found) });
  mutate('Timeline', (project) => {
    // With a length of 0 nothing is known of the file itself, and the in-point may be a timecode:
    // 90,030 less the hour's 90,000 is 30. In the second such row, 30 already lies within the 50
    // frames of the file and stays. A start of 00:00:00:00 moves the clip in the row that has
    // createdAt beside it; in the row without, 60 stays although 60 − 25 = 35 would fit.
    project.items.film = { id: 'film', kind: 'media', name: 'film', parentId: null, createdAt: 0, media: infoOf('/a/film.mp4', before) };
    const sequence = project.sequences[project.activeSequenceId!]!;
    sequence.settings.timebase = RATE;
    sequence.videoTracks[0]!.clips = [testClip(0, 10, { itemId: 'film', inPoint })];
  });
  await relinkItem('film');
  const { project } = getState();
  expect(project.sequences[project.activeSequenceId!]!.videoTracks[0]!.clips[0]!.inPoint).toBe(expected);
});

// A wrong file must not spoil the in-point for good. In the second row the wrong file starts five
// seconds late, and 30 − 125 would lie before its first frame. Cutting that off at zero would lose
// the position, so the way back to 30 has to survive the first link.
test.each<[string, Partial<MediaInfo>, number, Partial<MediaInfo>]>([
  ['an earlier shot', { startTimecode: '01:00:00:00', durationSeconds: 60, fingerprint: '1' }, 375, { startTimecode: '00:59:50:00', durationSeconds: 5 }],
  ['a copy without that part', { startTimecode: '01:00:00:00', durationSeconds: 60, fingerprint: '1' }, 30, { startTimecode: '01:00:05:00', durationSeconds: 3 }],
  ['another shot for a timeline that counts by timecode', { startTimecode: '00:00:00:00', durationSeconds: 0 }, 90_030, { startTimecode: '02:00:00:00', durationSeconds: 5 }],
])('whoever first took a wrong file for a lost one sees the same pictures again once the right one is found: %s', async (_what, before, inPoint, wrong) => {
  const right = { startTimecode: '01:00:00:00', durationSeconds: 60 };
  // The dialog gives the wrong file until something has been probed, then the right one. It reads
  // main when it is called, by which time the assignment has been made.
  main = openForTest(getState().project, {
    ...answers, 'sx:dialog.open': () => [main.payloads('sx:media.probe').length === 0 ? '/b/wrong.mp4' : '/b/right.mp4'],
    'sx:media.probe': ([path]: [string]) => infoOf(path, path.includes('wrong') ? wrong : right),
  });
  mutate('Timeline', (project) => {
    project.items.film = { id: 'film', kind: 'media', name: 'film', parentId: null, createdAt: 0, media: infoOf('/a/film.mp4', before) };
    const sequence = project.sequences[project.activeSequenceId!]!;
    sequence.settings.timebase = RATE;
    sequence.videoTracks[0]!.clips = [testClip(0, 10, { itemId: 'film', inPoint })];
  });
  for (const name of ['wrong', 'right']) {
    await relinkItem('film');
    expect(getState().project.items.film!.media!.path).toBe(`/b/${name}.mp4`);
  }
  const { project } = getState();
  // The right file starts at one hour. An in-point that counts by timecode loses those 90,000
  // frames, 90,030 to 30, while 375 and 30 are below that and come back unchanged.
  expect(project.sequences[project.activeSequenceId!]!.videoTracks[0]!.clips[0]!.inPoint).toBe(inPoint % 90_000);
});

test('whoever finds the original of a small copy finds those of the others, also trimmed ones, but no other shots of the same names', async () => {
  const copy = (name: string, fields: Partial<MediaInfo> = {}) => infoOf(`/copies/${name}.mp4`, { fingerprint: `1:${name}`, ...fields });
  const copies = [
    copy('A1'), copy('A2'), copy('A3', { durationSeconds: 9, startTimecode: '01:00:00:00' }), copy('A4', { durationSeconds: 9, startTimecode: '05:00:00:00' }),
    { ...copy('A5'), path: '/other card/A5.mp4' }, { ...infoOf('/copies/A6.mp4', { durationSeconds: 0, audio: [] }), video: undefined },
    copy('A7', { durationSeconds: 9, startTimecode: '00:00:00:00' }),
  ];
  const originals = ['A1.mov', 'A2.xml', 'a2.MXF', 'A3.mov', 'A4.mov', 'A5.mov', 'A6.wav', 'A6.mxf', 'A7.mov'].map((name) => ({ name, path: `/originals/${name}`, directory: false, sizeBytes: 1, modifiedAt: 0 }));
  openForTest(getState().project, {
    ...answers, 'sx:dialog.open': () => ['/originals/A1.mov'], 'sx:media.listDirectory': () => originals,
    'sx:media.probe': ([path]: [string]) => {
      if (path.endsWith('.xml')) throw new Error('Invalid data');
      // A3 and A4 get a start of 01:00:01:00. That lies within the nine seconds of A3's copy,
      // which starts at 01:00:00:00, so A3 counts as trimmed and is linked.
      return infoOf(path, { startTimecode: /3|4/.test(path) ? '01:00:01:00' : '00:00:00:00' });
    },
  });
  mutate('Copies', (project) => {
    for (const media of copies) {
      const id = media.fileName.slice(0, 2);
      project.items[id] = { id, kind: 'media', name: id, parentId: null, createdAt: 0, media, offline: true };
    }
    const sequence = project.sequences[project.activeSequenceId!]!;
    sequence.settings.timebase = RATE;
    sequence.videoTracks[0]!.clips = [testClip(0, 10, { itemId: 'A3', inPoint: 30 })];
  });
  await relinkItem('A1');
  const { project } = getState();
  expect(copies.map(({ fileName }) => project.items[fileName.slice(0, 2)]!).map(({ media, offline }) => [media!.path, offline])).toEqual([
    ['/originals/A1.mov', undefined], ['/originals/a2.MXF', undefined], ['/originals/A3.mov', undefined], ['/copies/A4.mp4', true], ['/other card/A5.mp4', true],
    ['/originals/A6.mxf', undefined], ['/copies/A7.mp4', true],
  ]);
  // The trimmed A3 starts 25 frames later, so its clip moves from 30 to 5, as it would had A3 been
  // linked by hand.
  expect(project.sequences[project.activeSequenceId!]!.videoTracks[0]!.clips[0]!.inPoint).toBe(5);
});

test('lost files that were trimmed meanwhile go on showing the same pictures when they are found beside another', async () => {
  const names = ['film', 'trimmed'];
  // The fingerprint of film fits, that of trimmed doesn't: 5:new against 9:old. By fingerprint
  // alone trimmed would stay lost; the answer for 'media:replaced' names it as a file that took
  // the old one's place.
  openForTest(getState().project, {
    ...answers, 'sx:dialog.open': () => ['/b/film.mp4'], 'media:missing': (paths: string[]) => paths.filter((path) => !path.startsWith('/b/')),
    'media:fingerprint': (paths: string[]) => paths.map((path) => (path.includes('trimmed') ? '5:new' : '7:film')), 'media:replaced': () => ['/b/trimmed.mp4'],
    'sx:media.probe': ([path]: [string]) => infoOf(path, path.includes('trimmed') ? { startTimecode: '01:00:01:00' } : {}),
  });
  mutate('Films', (project) => {
    for (const id of names) {
      const media = infoOf(`/a/${id}.mp4`, id === 'film' ? { fingerprint: '7:film' } : { fingerprint: '9:old', durationSeconds: 9, startTimecode: '01:00:00:00' });
      project.items[id] = { id, kind: 'media', name: id, parentId: null, createdAt: 0, media };
    }
    const sequence = project.sequences[project.activeSequenceId!]!;
    sequence.settings.timebase = RATE;
    sequence.videoTracks[0]!.clips = [testClip(0, 10, { itemId: 'trimmed', inPoint: 30 })];
  });
  // Both paths are marked as lost. Linking film then looks for the other one beside it in /b.
  set({ lostFiles: new Set(['/a/film.mp4', '/a/trimmed.mp4']) });
  await relinkItem('film');
  const { project } = getState();
  expect(project.items.trimmed!.media).toMatchObject({ path: '/b/trimmed.mp4', startTimecode: '01:00:01:00' });
  expect(project.sequences[project.activeSequenceId!]!.videoTracks[0]!.clips[0]!.inPoint).toBe(5);
});

test('a file that got another name is found for its subclips, too', async () => {
  const [film] = await importMedia(['/a/film.mp4']);
  let part = '';
  // The subclip is an item of its own with its own media, so a new path has to be written to both
  // items where both are meant.
  mutate('Part', (project) => { part = createSubclip(project, film!.id, 'Part', { subclipIn: 10, subclipOut: 20, subclipHardBoundaries: false })!.id; });
  const paths = () => [film!.id, part].map((id) => getState().project.items[id]!.media!.path);
  openForTest(getState().project, { ...answers, 'sx:dialog.open': () => ['/b/renamed.mp4'] });
  // While it is there, another file is meant for the one item.
  await relinkItem(part);
  expect(paths()).toEqual(['/a/film.mp4', '/b/renamed.mp4']);
  undo();
  set({ lostFiles: new Set(['/a/film.mp4']) });
  // Now the old path is lost, so whatever used it follows, also under a name that no search by
  // name would find. The subclip keeps its range of 10 to 20.
  await relinkItem(film!.id);
  expect(paths()).toEqual(['/b/renamed.mp4', '/b/renamed.mp4']);
  expect(getState().project.items[part]).toMatchObject({ subclipIn: 10, subclipOut: 20, durationFrames: 10 });
});

test('subclips show the same part of a shorter copy', async () => {
  const longer = infoOf('/a/film.mp4', { startTimecode: '01:00:00:00', durationSeconds: 9, fingerprint: '1' });
  let part = '';
  mutate('Part', (project) => {
    project.items.film = { id: 'film', kind: 'media', name: 'film', parentId: null, createdAt: 0, media: longer };
    // The range and the clip's in-point both count from the first frame of the file. The copy
    // starts 25 frames later, so 35 to 45 becomes 10 to 20 and 37 becomes 12. Were just one of
    // them moved, the clip would start outside its subclip.
    part = createSubclip(project, 'film', 'Part', { subclipIn: 35, subclipOut: 45, subclipHardBoundaries: true })!.id;
    const sequence = project.sequences[project.activeSequenceId!]!;
    sequence.settings.timebase = RATE;
    sequence.videoTracks[0]!.clips = [testClip(0, 5, { itemId: part, inPoint: 37 })];
  });
  openForTest(getState().project, { ...answers, 'sx:dialog.open': () => ['/b/film.mp4'], 'sx:media.probe': ([path]: [string]) => infoOf(path, { startTimecode: '01:00:01:00' }) });
  set({ lostFiles: new Set(['/a/film.mp4']) });
  await relinkItem('film');
  const { project } = getState();
  expect(project.items[part]).toMatchObject({ subclipIn: 10, subclipOut: 20, durationFrames: 10 });
  expect(project.sequences[project.activeSequenceId!]!.videoTracks[0]!.clips[0]).toMatchObject({ inPoint: 12, sourceDuration: 20 });
});

test('a refresh finds what has changed, gone and come back', async () => {
  const [film, song] = await importMedia(['/a/film.mp4', '/a/song.wav']);
  // Opens the same project with new answers, in which one path can't be probed, and runs the
  // command. The flag is compared with true because an item that was never offline may have none.
  const refresh = async (lost: string) => {
    main = openForTest(getState().project, { ...answers, 'sx:media.releaseDecoders': () => null, 'sx:media.probe': ([path]: [string]) => {
      if (path === lost) throw new Error('File not found');
      return probe([path]);
    } });
    await refreshCommands['file.refreshAllProjects'].run();
    return [getState().statusText, ...[film, song].map((item) => getState().project.items[item!.id]!.offline === true)];
  };
  expect(await refresh('/a/song.wav')).toEqual(['Refreshed 1 file, 1 offline', false, true]);
  // The file that came back loses its offline mark and counts among the refreshed again.
  expect(await refresh('')).toEqual(['Refreshed 2 files', false, false]);
});

test('clips that count by timecode show their pictures once a refresh finds their file', async () => {
  mutate('Timeline', (project) => {
    const media = infoOf('/a/film.mp4', { startTimecode: '00:00:00:00', durationSeconds: 0 });
    // The path is right from the start and the item is merely offline, so no linking takes place.
    // The refresh itself has to turn 90,030 into 30, once the probe tells that the file starts at
    // one hour.
    project.items.film = { id: 'film', kind: 'media', name: 'film', parentId: null, createdAt: 0, media, offline: true };
    const sequence = project.sequences[project.activeSequenceId!]!;
    sequence.settings.timebase = RATE;
    sequence.videoTracks[0]!.clips = [testClip(0, 10, { itemId: 'film', inPoint: 90_030 })];
  });
  openForTest(getState().project, {
    ...answers, 'sx:media.releaseDecoders': () => null, 'sx:media.probe': ([path]: [string]) => infoOf(path, { startTimecode: '01:00:00:00' }),
  });
  await refreshCommands['file.refreshAllProjects'].run();
  const { project } = getState();
  expect(project.sequences[project.activeSequenceId!]!.videoTracks[0]!.clips[0]!.inPoint).toBe(30);
});

test('photos that the simple editor left to be prepared are seen once their film is opened here, which changes nothing of it', async () => {
  // The helper's answers by method: a job is started and is done at the first question about its
  // state. Methods that aren't listed get an empty object.
  const jobs: Record<string, unknown> = { 'media.job.start': { job: 1 }, 'media.job.status': { state: 'done', output: '/copies/photo.jpg', bytes: 1 } };
  openForTest(createProject('Other', '/scratch'), {
    ...answers, 'project:proxyDir': () => '/copies', helper: ({ method }: { method: string }) => jobs[method] ?? {},
  });
  // Called while another project is open, so that the opening of the film below is what sets the
  // copies going.
  followCopies();
  const project = createProject('Film', '/scratch');
  const media = infoOf('/a/photo.heic', { still: true, decodable: false, audio: [] });
  project.items.photo = { id: 'photo', kind: 'media', name: 'photo', parentId: project.rootBinId, createdAt: 0, media };
  replaceProject(project);
  // The item still names its own file; the prepared picture is set as its proxy, and decodable
  // turns true because there is now something to show.
  await expect.poll(() => getState().project.items.photo).toMatchObject({ proxyPath: '/copies/photo.jpg', media: { path: '/a/photo.heic', decodable: true } });
  // Preparing a copy is no edit: the project must not ask to be saved, and there must be nothing
  // to undo.
  expect([getState().dirty, getState().history.undoLabel]).toEqual([false, undefined]);
});

test('footage that the simple editor prepares plays from its copy here too, as soon as that is ready', async () => {
  openForTest(createProject('Other', '/scratch'), answers);
  followCopies();
  const project = createProject('Film', '/scratch');
  for (const name of ['early', 'late']) {
    const media = infoOf(`/a/${name}.mp4`, { decodable: false });
    project.items[name] = { id: name, kind: 'media', name, parentId: project.rootBinId, createdAt: 0, media };
  }
  // Lists the proxies that are set, in the order of the items; an item without one adds nothing.
  const seen = () => Object.values(getState().project.items).flatMap(({ proxyPath }) => proxyPath ?? []);
  // Ready before the film is opened, so it has to be picked up on opening. The late one is
  // announced while the film is open, and the item has it as soon as the call returns, without
  // polling.
  keepReadyCopy('/a/early.mp4', '/copies/early.webm');
  replaceProject(project);
  await expect.poll(seen).toEqual(['/copies/early.webm']);
  keepReadyCopy('/a/late.mp4', '/copies/late.webm');
  expect(seen()).toEqual(['/copies/early.webm', '/copies/late.webm']);
  expect([getState().dirty, getState().history.undoLabel]).toEqual([false, undefined]);
});

test('a photo keeps its copy while both are on a disk that is away, and shows it once that is back', async () => {
  // Whatever lies on /stick is away: both files of the photo, but of the film just the copy.
  openForTest(createProject('Other', '/scratch'), { ...answers, 'media:missing': (paths: string[]) => paths.filter((path) => path.startsWith('/stick')) });
  followCopies();
  const project = createProject('Film', '/scratch');
  const [photo, film] = [['photo', '/stick/photo.heic'], ['film', '/a/film.mp4']].map(([id, path]): ProjectItem => (
    { id: id!, kind: 'media', name: id!, parentId: project.rootBinId, createdAt: 0, media: infoOf(path!), proxyPath: `/stick/${id!}.movri-proxy.jpg` }));
  Object.assign(project.items, { photo, film });
  replaceProject(project);
  // The film's own file is there, so the dead copy is dropped. This is awaited first as a sign
  // that the check has run; the photo's unchanged path would prove nothing before that.
  await expect.poll(() => getState().project.items.film!.proxyPath).toBeUndefined();
  expect(getState().project.items.photo!.proxyPath).toBe('/stick/photo.movri-proxy.jpg');
});

test('footage whose copy for editing is gone is seen from its own file once its film is opened; attached proxies are back with their disk', async () => {
  // The beginning of the paths that are away, read at each question, so the test can bring a disk
  // back without opening the project anew.
  let gone = '/gone';
  openForTest(createProject('Other', '/scratch'), { ...answers, 'media:missing': (paths: string[]) => paths.filter((path) => path.startsWith(gone)) });
  followCopies();
  const project = createProject('Film', '/scratch');
  const proxies = ['/gone/film.movri-proxy.webm', '/gone/film_proxy.mp4', '/here/film.movri-proxy.webm'];
  for (const proxyPath of proxies) {
    // The proxy's path doubles as the id, which makes three items of the same film that differ in
    // their copies.
    project.items[proxyPath] = { id: proxyPath, kind: 'media', name: 'film', parentId: project.rootBinId, createdAt: 0, media: infoOf('/a/film.mp4'), proxyPath };
  }
  replaceProject(project);
  const seen = () => Object.values(getState().project.items).flatMap(({ proxyPath }) => proxyPath ?? []);
  await expect.poll(seen).toEqual(proxies.slice(2));
  // From now on just the .movri-proxy file under /gone is away, and film_proxy.mp4 is there again.
  gone = '/gone/film.movri';
  // Coming back to the window is what starts the next check. The attached proxy returns, so its
  // path has to be remembered while it is not in use; the copy for editing stays dropped.
  window.dispatchEvent(new Event('focus'));
  await expect.poll(seen).toEqual(proxies.slice(1));
  expect([getState().dirty, getState().history.undoLabel]).toEqual([false, undefined]);
});
