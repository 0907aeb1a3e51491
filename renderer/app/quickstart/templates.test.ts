import { expect, test } from 'vitest';
import { filmLength, mainTrack, musicTrack, seqOf, textTracks } from '../../model/simple/lanes';
import { getLook } from '../../model/simple/look';
import { LOOKS } from '../../model/simple/looks';
import { newProject } from '../../model/simple/project';
import { layout, testItem } from '../../model/simple/testFilm';
import { TEXT_STYLES } from '../../model/simple/titles/textPresets';
import { cuts, TRANSITIONS, transitionIdOf } from '../../model/simple/transitions';
import { applyTemplate } from './applyTemplate';
import { carryOn } from './beatsOf';
import { secondsForSong } from './quickStarts';
import type { ProjectTemplate } from './templates';
import { TEMPLATES } from './templates';

const template = (id: string): ProjectTemplate => TEMPLATES.find((one) => one.id === id)!;

/** A film made of one video of this many frames. */
function filmOf(length: number, made: ProjectTemplate) {
  const project = newProject('Film', made.shape);
  applyTemplate(project, made, [testItem(project, 'a', { length })]);
  return project;
}

test.each(TEMPLATES)('$id names a look, a transition and text styles that exist', ({ look, transition, intro, outro }) => {
  expect(LOOKS.map(({ id }) => id)).toContain(look);
  expect(TRANSITIONS.map(({ id }) => id)).toContain(transition);
  for (const title of [intro, outro]) if (title) expect(TEXT_STYLES.map(({ id }) => id)).toContain(title.style);
});

test.each([
  [60, 'Our holiday 0-60'], [180, 'Our holiday 0-90'], [181, 'Our holiday 0-90, Until next time 91-181'],
])('a film of %i frames has the titles %s', (length, titles) => {
  const project = filmOf(length, template('holiday'));
  expect(textTracks(seqOf(project)).map(layout).filter(Boolean)).toEqual([titles]);
  expect(project.movri).toMatchObject({ template: 'holiday', shape: '16:9' });
  expect(getLook(mainTrack(seqOf(project)).clips[0]!)).toEqual({ id: 'warm', strength: 100 });
});

test.each([['holiday', undefined], ['story', 'fit-blur']])('pictures of the template %s sit in the frame by "%s"', (id, scaling) => {
  expect(mainTrack(seqOf(filmOf(60, template(id)))).clips.map(({ frameScaling }) => frameScaling)).toEqual([scaling]);
});

test('a montage has the template\'s transition at every fourth cut, 0.4 s long, and no pictures without the song', () => {
  const project = newProject('Film', '16:9');
  const clips = ['a', 'b'].map((id) => testItem(project, id));
  const song = testItem(project, 'song', { length: 600, picture: false });
  applyTemplate(project, template('sports'), clips, song, Array.from({ length: 40 }, (_, i) => i / 2));
  const sequence = seqOf(project);
  const { transitions } = mainTrack(sequence);
  const expected = cuts(sequence).filter((_, i) => [3, 7, 11, 15].includes(i));
  expect(transitions.map(({ cutAt }) => cutAt)).toEqual(expected);
  expect(transitions.map((each) => [transitionIdOf(each), each.duration])).toEqual(expected.map(() => ['wipe', 12]));
  expect([filmLength(sequence), layout(musicTrack(sequence))]).toEqual([600, 'song 0-600']);
});

test('a template with a beat makes a slideshow when there is none', () => {
  const project = newProject('Film', '16:9');
  const photos = ['a', 'b', 'c'].map((id) => testItem(project, id, { length: 0 }));
  applyTemplate(project, template('year-review'), photos, testItem(project, 'song', { length: 900, picture: false }), []);
  expect(layout(mainTrack(seqOf(project)))).toBe('a 0-60, b 60-120, c 120-180');
});

test.each([[[0, 0, 0], 5], [[300, 0], 5], [[0, 0], 7.5], [[600, 0], 2], [[0], 8], [[300], undefined]])(
  'beside videos of %j frames each photo shows for %s seconds of a 15-second song', (lengths, seconds) => {
    const project = newProject('Film', '16:9');
    const media = lengths.map((length, i) => testItem(project, `${i}`, { length }));
    expect(secondsForSong(media, testItem(project, 'song', { length: 450, picture: false }))).toBe(seconds);
  },
);

test('the beats of a long song go on to its end', () => {
  const beats = Array.from({ length: 600 }, (_, i) => 0.25 + i / 2);
  const carried = carryOn(beats, 363);
  expect(carried.at(-1)).toBeCloseTo(362.75);
  expect(carried.slice(598, 602)).toEqual([299.25, 299.75, 300.25, 300.75]);
  expect([carryOn(beats, 300), carryOn([], 363), carryOn([4], 363)]).toEqual([beats, [], [4]]);
});
