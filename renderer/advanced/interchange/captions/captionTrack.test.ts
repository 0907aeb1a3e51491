import { expect, test } from 'vitest';
import type { CaptionCue, CaptionTrack } from '../../../../src/core/model/captions';
import { createProject } from '../../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../../src/core/model/sequence';
import { spokenText } from '../../../model/captions/spokenText';
import { applyEdit } from '../../../model/store/edit';
import { addCaptionTrack, createCaptionTrack } from './captionTrack';
import { mergeCues, nudgeCue, splitCue, wordTimings } from './cueEdits';
import { reflowCues, wrapCaptionText } from './lineRules';

const cue = (id: string, start: number, end: number, text = id, more: Partial<CaptionCue> = {}): CaptionCue =>
  ({ id, start, duration: end - start, text, ...more });

/** A track after an edit, and its cues as "id start–end text". */
function edited(cues: CaptionCue[], edit: (track: CaptionTrack) => unknown): string[] {
  const track = applyEdit(createCaptionTrack({ cues }), (draft) => { edit(draft); })!;
  const nameOf = (id: string) => (cues.some((old) => old.id === id) ? id : 'new');
  return track.cues.map(({ id, start, duration, text }) => `${nameOf(id)} ${start}–${start + duration} ${text}`);
}

test('a new track takes the project\'s caption style, which is made for the first', () => {
  const sequence = createSequence('Film', defaultSequenceSettings());
  const project = applyEdit({ ...createProject(), sequences: { [sequence.id]: sequence } }, (draft) => {
    addCaptionTrack(draft, draft.sequences[sequence.id]!);
    addCaptionTrack(draft, draft.sequences[sequence.id]!, { name: 'talk.srt', cues: [cue('a', 0, 9)] });
  })!;
  const styles = Object.keys(project.captionStyles);
  expect(styles).toHaveLength(1);
  expect(project.sequences[sequence.id]!.captionTracks.map(({ name, styleId, cues }) => [name, styleId, cues.length]))
    .toEqual([['Captions 1', styles[0], 0], ['talk.srt', styles[0], 1]]);
  expect(createCaptionTrack()).toEqual({
    id: expect.any(String), name: 'Captions', format: 'subtitle', stream: 'CC1', language: 'en', cues: [], locked: false, hidden: false,
    maxLineLength: 42, minDurationSeconds: 1, gapFrames: 2, lines: 1,
  });
});

test.each<[string, string, number, string[]]>([
  ['by the time that has passed', 'one two three four', 35, ['a 10–35 one', 'new 35–110 two three four']],
  ['one word stays on each side', 'one two', 109, ['a 10–109 one', 'new 109–110 two']],
  ['a single word stays in front', 'one', 60, ['a 10–60 one', 'new 60–110 ']],
  ['both go on in their colour and place', '{\\an8}<font color="#ff0">one two</font> three', 35, [
    'a 10–35 {\\an8}<font color="#ff0">one</font>', 'new 35–110 {\\an8}<font color="#ff0">two</font> three',
  ]],
  ['between words that no blank parts', '今日は「学校」へ行きます。', 60, ['a 10–60 今日は「学校」', 'new 60–110 へ行きます。']],
  ['between lines that no blank parts', '今日は\n学校へ\nOK?', 95, ['a 10–95 今日は学校へ', 'new 95–110 OK?']],
  ['not at its start', 'one two', 10, ['a 10–110 one two']],
  ['not at its end', 'one two', 110, ['a 10–110 one two']],
])('a cue is split: %s', (_, text, frame, expected) => {
  expect(edited([cue('a', 10, 110, text)], (track) => splitCue(track, 'a', frame))).toEqual(expected);
});

test('both halves keep what the cue had, and its words stay in time', () => {
  const track = createCaptionTrack({ cues: [wordTimings(cue('a', 0, 40, 'one two', { speaker: 'Ann', x: 0.5 })), cue('b', 50, 60)] });
  const halves = splitCue(track, 'a', 20);
  expect(track.cues).toEqual([...halves, cue('b', 50, 60)]);
  expect(halves).toMatchObject([
    { speaker: 'Ann', x: 0.5, words: [{ start: 0, duration: 20, text: 'one' }] },
    { speaker: 'Ann', x: 0.5, words: [{ start: 20, duration: 20, text: 'two' }] },
  ]);
  expect(splitCue(track, 'none', 20)).toEqual([]);
});

test('marks of a file count as no letters when a text is spread, and colours go on from caption to caption', () => {
  const text = '<font color="#ff0">one two three</font> <font color="#0ff">four</font>';
  const rules = { maxLineLength: 10, lines: 1, minDurationSeconds: 1, gapFrames: 0 };
  expect(reflowCues([{ start: 0, duration: 100, text }], rules, 25).map((piece) => piece.text))
    .toEqual(['<font color="#ff0">one two</font>', '<font color="#ff0">three</font> <font color="#0ff">four</font>']);
  // Texts of several captions may be spread at once.
  expect(reflowCues([{ start: 0, duration: 100, text: '{\\an8}one two three four' }], rules, 25).map((piece) => piece.text)).toEqual(['{\\an8}one two', 'three four']);
});

test('a transcript in a script without blanks makes as many captions as its length asks for', () => {
  const text = '日本語の授業へようこそ。今日は<font color="#ff0">数字</font>を練習します。ゆっくり聞いて、後で繰り返してください。';
  const pieces = reflowCues([{ start: 0, duration: 250, text }], { maxLineLength: 12, lines: 1, minDurationSeconds: 1, gapFrames: 0 }, 25).map((piece) => piece.text);
  expect(pieces.join('')).toBe(text);
  expect(pieces.map((piece) => spokenText(piece).length <= 12 && !/^[。、]/.test(piece))).toEqual(Array(4).fill(true));
});

test('cues are merged from the first start to the latest end', () => {
  const cues = [cue('a', 0, 100), cue('b', 40, 45), cue('c', 50, 60), cue('d', 75, 80)];
  expect(edited(cues, (track) => mergeCues(track, ['d', 'c', 'a', 'gone']))).toEqual(['a 0–100 a c d', 'b 40–45 b']);
  expect(edited(cues, (track) => expect(mergeCues(track, ['a', 'gone'])).toBeUndefined())).toHaveLength(4);
  const halves = [cue('a', 0, 40, '今日は学校へ'), cue('b', 40, 80, '<i>行きます。</i>'), cue('c', 80, 90, 'OK?')];
  expect(edited(halves, (track) => mergeCues(track, ['a', 'b', 'c']))).toEqual(['a 0–90 今日は学校へ<i>行きます。</i> OK?']);
  const colored = [{ ...cue('a', 0, 40), text: '<c.yellow>Why?' }, { ...cue('b', 40, 80), text: 'No.' }];
  expect(edited(colored, (track) => mergeCues(track, ['a', 'b']))).toEqual(['a 0–80 <c.yellow>Why?</c> No.']);
});

test.each<[string, [number, number], string[]]>([
  ['a', [60, 0], ['b 50–60 b', 'a 70–80 a']],
  ['b', [-70, -20], ['b 0–1 b', 'a 10–20 a']],
  ['none', [5, 5], ['a 10–20 a', 'b 50–60 b']],
])('cue %s is nudged by %o', (id, [start, duration], expected) => {
  expect(edited([cue('a', 10, 20), cue('b', 50, 60)], (track) => nudgeCue(track, id, start, duration))).toEqual(expected);
});

test.each<[string, number, number, string]>([
  ['one two  three', 5, 1, 'one two three'],
  ['extraordinary is that', 7, 2, 'extraordinary\nis that'],
  [' one two\nthree four ', 7, 3, 'one two\nthree\nfour'],
  ['one two three four', 7, 2, 'one two\nthree four'],
  ['', 7, 2, ''],
])('%j in lines of %i, %i at most', (text, length, lines, expected) => expect(wrapCaptionText(text, length, lines)).toBe(expected));

test.each<[Partial<CaptionTrack>, string[]]>([
  [{ maxLineLength: 5 }, ['10–35 one two', '35–60 three four', '60–85 five six', '85–110 seven']],
  [{ maxLineLength: 5, minDurationSeconds: 2 }, ['10–60 one two', '60–110 three four', '110–160 five six', '160–210 seven']],
  [{ maxLineLength: 12, lines: 2 }, ['10–58 one two\nthree four', '60–108 five six\nseven']],
  [{}, ['10–108 one two three four five six seven']],
])('a transcript follows %o', (rules, expected) => {
  const transcript = [cue('', 10, 110, 'one two three four five six seven', { speaker: 'Ann' }), cue('', 200, 300, ' ')];
  const cues = reflowCues(transcript, createCaptionTrack(rules), 25);
  expect(cues.map(({ start, duration, text }) => `${start}–${start + duration} ${text}`)).toEqual(expected);
  expect(new Set(cues.map(({ speaker }) => speaker))).toEqual(new Set(['Ann']));
});

test('words share the time of their cue', () => {
  expect(wordTimings(cue('a', 100, 110, 'one two three')).words!.map(({ start, duration }) => [start, duration]))
    .toEqual([[100, 3], [103, 3], [107, 3]]);
  expect(wordTimings(cue('a', 100, 110, '')).words).toEqual([]);
});
