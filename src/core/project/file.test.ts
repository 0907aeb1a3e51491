/*
 * Takes projects into file text and back, and checks what is refused, what is filled in for old
 * files, and how copies and automatic saves are named. `film` builds a small project, and
 * `fileWith` writes one, lets a test alter the parsed file and turns it into text again, so that a
 * fault reaches `parseProjectFile` just as a stored file would bring it. Tests of filling in and
 * reordering call `migrateProject` directly, which lets them compare its input before and after.
 */
import { expect, test } from 'vitest';
import type { Clip } from '../model/clip';
import { createClip } from '../model/clip';
import type { Project } from '../model/project';
import { createProject } from '../model/project';
import { createSequence, defaultSequenceSettings } from '../model/sequence';
import { autosaveName } from './autosave';
import { copyProjectAs } from './copyProjectAs';
import { parseProjectFile, serializeProject } from './file';
import { migrateProject } from './migrate';
import { ProjectFileError } from './projectFileError';
import { underName } from './underName';

/**
 * The sequence is the project's only one, so the first value in `sequences` is this one, which
 * `firstTrack` relies on.
 */
function film(clips: Partial<Clip>[] = []): Project {
  const project = createProject('Film');
  const sequence = createSequence('Cut', defaultSequenceSettings());
  sequence.videoTracks[0]!.clips = clips.map(createClip);
  project.sequences[sequence.id] = sequence;
  project.activeSequenceId = sequence.id;
  return project;
}

const firstTrack = (project: Project) => Object.values(project.sequences)[0]!.videoTracks[0]!;

/** The text of a sound file after `change` worked on its envelope. */
function fileWith(change: (file: { version?: unknown; project: Record<string, unknown> & Project }) => void): string {
  // The single clip gives the damage tests something to spoil; an empty track would have no start,
  // name or effects to take away.
  const file = JSON.parse(serializeProject(film([{ duration: 5 }])));
  change(file);
  return JSON.stringify(file);
}

test('a project comes back equal, with fields that this version does not know', () => {
  // Object.assign adds a field that the type doesn't have. The project is dirty, the one read back
  // is not, and the last line checks that writing doesn't clear the mark on the open project
  // itself.
  const project = Object.assign(film([{ duration: 5 }]), { dirty: true, fromTheFuture: { depth: [1, null] } });
  const saved = { ...project, dirty: false };
  expect(parseProjectFile(serializeProject(project))).toEqual(saved);
  expect(project.dirty).toBe(true);
});

test('the file is indented JSON whose head names the program', () => {
  const lines = serializeProject(film(), '2.3.4').split('\n');
  expect(lines.slice(0, 6)).toEqual([
    '{', '  "magic": "corvel-video-project",', '  "version": 1,', '  "app": {',
    '    "name": "Movri Video Editor",', '    "version": "2.3.4"',
  ]);
  // Index 6 holds the brace that closes "app", so the date stands at 7. Its value changes with
  // each run, hence a pattern for its form.
  expect(lines[7]).toMatch(/^ {2}"savedAt": "\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z",$/);
  expect(lines.at(-1)).toBe('}');
});

const foreign = 'Not a Movri Video Editor project file.';
const override = 'Invalid project renderer override: expected GPU or Software Only.';
// A text in the second column has to occur in the message, a pattern has to match it; the first
// row needs one because the JSON parser's own words follow. Neither of the first two rows is whole
// JSON, but the second still has the head of a project file, so it is called damaged and not
// foreign.
test.each<[string, string | RegExp]>([
  ['{"magic":', /^Not a Movri Video Editor project: .+/],
  [serializeProject(film()).slice(0, 900), 'This project file is damaged: project can’t be read. Open an earlier version of it, or a backup.'],
  ['[]', foreign],
  ['7', foreign],
  ['null', foreign],
  ['{"magic":"corvel-video-project"}', foreign],
  ['{"magic":"other","project":{}}', foreign],
  [fileWith((file) => { file.version = 2; }),
    'This project was saved by a newer version of Movri Video Editor (file version 2).'],
  ...[null, 'default', 'GPU'].map((choice): [string, string] => [
    fileWith((file) => { Object.assign(file.project.settings, { rendererOverride: choice }); }), override,
  ]),
])('refuses %.60s', (text, message) => {
  // The reading is wrapped in a function because `toThrow` has to call it, here once for the
  // error's class and once for its message.
  const reading = () => parseProjectFile(text);
  expect(reading).toThrow(ProjectFileError);
  expect(reading).toThrow(message);
});

// Each row spoils one thing in a fresh project. Reflect.deleteProperty takes fields away that the
// types call needed, which TypeScript doesn't let `delete` do.
test.each<[string, (project: Project) => void]>([
  ['no sequences', (project) => { Reflect.deleteProperty(project, 'sequences'); }],
  ['no items', (project) => { Reflect.deleteProperty(project, 'items'); }],
  ['no root bin', (project) => { project.rootBinId = 'lost'; }],
  ['no clips', (project) => { Reflect.deleteProperty(firstTrack(project), 'clips'); }],
  ['a clip nowhere', (project) => { Reflect.deleteProperty(firstTrack(project).clips[0]!, 'start'); }],
  ['no sound mix', (project) => { Reflect.deleteProperty(Object.values(project.sequences)[0]!, 'master'); }],
  ['effects without values', (project) => { firstTrack(project).clips[0]!.effects = [{ id: 'fx' } as never]; }],
  ['a clip\'s name that is no text', (project) => { Object.assign(firstTrack(project).clips[0]!, { name: 5 }); }],
  ['a name that is no text', (project) => { Object.assign(project, { name: {} }); }],
  ['a frame in thirty years', (project) => { Object.values(project.sequences)[0]!.settings.timebase = { num: 1, den: 1e9 }; }],
  ['a clip for longer than anybody lives', (project) => { firstTrack(project).clips[0]!.duration = 1e300; }],
  ['a clip of what every object has', (project) => { firstTrack(project).clips[0]!.itemId = 'constructor'; }],
  ['a picture that no memory holds', (project) => { Object.values(project.sequences)[0]!.settings.frameWidth = 1e9; }],
  ['sound that nothing plays', (project) => { Object.values(project.sequences)[0]!.settings.audioSampleRate = 1e12; }],
  ['records in records without end', (project) => {
    // Each round steps into the record that it has just added, a thousand deep. No shape knows the
    // field `more`, so it is the depth that gets this file refused.
    for (let i = 0, inside: object = project; i < 1000; i++) inside = Object.assign(inside, { more: {} }).more;
  }],
  ['no frame rate', (project) => { Object.values(project.sequences)[0]!.settings.timebase = { num: 0, den: 1 }; }],
])('a file with %s is refused whole', (_, damage) => {
  // Only the beginning of the message is compared, so these rows don't fix which place is named.
  expect(() => parseProjectFile(fileWith((file) => damage(file.project)))).toThrow('This project file is damaged');
});

test('versions: none is the first, 0 becomes 1, a project keeps its own', () => {
  // JSON.stringify leaves out a field that is undefined, so the first case writes a file with no
  // version at all. There and with file version 1 the project's own 7 stays, while file version 0
  // gives 1.
  const read = (version: unknown, own: number) =>
    parseProjectFile(fileWith((file) => { file.version = version; file.project.version = own; })).version;
  expect([read(undefined, 7), read(0, 7), read(1, 7)]).toEqual([7, 1, 7]);
});

test('what old files lack is filled in, and clips are put in order', () => {
  // `b` and `c` start at the same frame, so the expected order also shows that clips with equal
  // starts keep their stored order.
  const stored = film([{ id: 'late', start: 50 }, { id: 'b', start: 10 }, { id: 'c', start: 10 }]);
  const speed = { rate: 2, reverse: true, maintainAudioPitch: false, interpolation: 'frame-blending' } as const;
  firstTrack(stored).clips[0]!.speed = speed;
  for (const key of ['graphics', 'textStyles', 'captionStyles', 'transcripts', 'effectPresets']) {
    Reflect.deleteProperty(stored, key);
  }
  // Index 1 is `b` before sorting; afterwards `b` is at index 0 and `late`, whose own speed must
  // survive, at index 2.
  for (const key of ['speed', 'effects']) Reflect.deleteProperty(firstTrack(stored).clips[1]!, key);
  Reflect.deleteProperty(firstTrack(stored), 'transitions');
  // Taken after the deletions, so that the last line can show that migrating fills in a copy and
  // leaves its input as it was.
  const before = structuredClone(stored);

  const project = migrateProject(stored, 1);
  const track = firstTrack(project);
  expect(track.clips.map((clip) => clip.id)).toEqual(['b', 'c', 'late']);
  expect(track.clips[2]!.speed).toEqual(speed);
  expect(track.clips[0]).toMatchObject({ effects: [], speed: { rate: 1, maintainAudioPitch: true } });
  expect(track.transitions).toEqual([]);
  expect(project).toMatchObject({ graphics: {}, textStyles: {}, captionStyles: {}, transcripts: {}, effectPresets: {} });
  expect(stored).toEqual(before);
});

test('a bin that lies in itself is found once, and everything in it', () => {
  const stored = film();
  // Each of these bins first names `inner` as its parent, right or wrong, so the expected parents
  // have to come from following the children.
  const bin = (id: string, ...children: string[]) => { stored.items[id] = { id, kind: 'bin', name: id, parentId: 'inner', children, createdAt: 0 }; };
  bin('outer', 'inner', 'take');
  bin('inner', 'outer', 'take');
  bin('lost', 'lost');
  stored.items.lost!.parentId = 'lost';
  stored.items[stored.rootBinId]!.children = ['outer'];
  stored.items.take = { id: 'take', kind: 'media', name: 'take', parentId: 'take', createdAt: 0 };
  const { items } = migrateProject(stored, 1);
  // From the root, `outer` is found first and claims `inner` and `take`. `inner` lists both
  // `outer` and `take` again, but they have their places already, so its list ends up empty.
  // Nothing leads from the root to `lost`, which gets null for a parent and keeps its children.
  expect(['outer', 'inner', 'take', 'lost'].map((id) => [items[id]!.parentId, items[id]!.children])).toEqual([
    [stored.rootBinId, ['inner', 'take']], ['outer', []], ['outer', undefined], [null, ['lost']],
  ]);
});

test('a copy under another name has no file of its own', () => {
  const project = { ...film([{ duration: 5 }]), path: '/a.corvel', dirty: true };
  const copy = copyProjectAs(project, 'b');
  expect(copy).toEqual({ ...project, name: 'b', path: null, dirty: false });
  // Equal content isn't enough: a shared clip would let an edit in one project change the other.
  expect(firstTrack(copy).clips[0]).not.toBe(firstTrack(project).clips[0]);
});

test('a film that was named after its project goes on being so, others keep their names', () => {
  const project = createProject('Untitled project');
  for (const name of ['Untitled project', 'Interview']) {
    const sequence = createSequence(name, defaultSequenceSettings());
    project.sequences[sequence.id] = sequence;
    project.items[name] = { id: name, kind: 'sequence', name, parentId: project.rootBinId, sequenceId: sequence.id, createdAt: 0 };
  }
  // A media item with the very name of the project. It must keep it, since only sequences and
  // their items follow the project's name.
  project.items.take = { id: 'take', kind: 'media', name: 'Untitled project', parentId: project.rootBinId, createdAt: 0 };
  const { name, sequences, items } = underName(project, 'Lesson 1');
  expect([name, Object.values(sequences).map((sequence) => sequence.name)]).toEqual(['Lesson 1', ['Lesson 1', 'Interview']]);
  // Bins are left out because the project's root bin is among the items as well.
  expect(Object.values(items).filter(({ kind }) => kind !== 'bin').map((item) => item.name)).toEqual(['Lesson 1', 'Interview', 'Untitled project']);
  // With "Interview" already taken by another sequence, the first one keeps its old name, so the
  // two don't end up alike.
  expect(Object.values(underName(project, 'Interview').sequences).map((sequence) => sequence.name)).toEqual(['Untitled project', 'Interview']);
});

// Two digits are the least, not the most: 100 is written in full. The 123 milliseconds of the time
// don't appear in the name.
test.each([[3, '03'], [12, '12'], [100, '100']])('autosave %i ends in %s', (index, digits) => {
  expect(autosaveName('Film', index, new Date('2024-05-06T07:08:09.123Z')))
    .toBe(`Film-2024-05-06T07-08-09-${digits}.corvel`);
});
