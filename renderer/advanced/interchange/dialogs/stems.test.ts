import { expect, test } from 'vitest';
import { testTimeline } from '../../../model/timeline/testTimeline';
import { planStemTargets } from './stems';

test.each([
  ['My Edit: Final', ['A1', 'a/../b'], ['My_Edit_Final-A1', 'My_Edit_Final-a_.._b']],
  ['Film', ['音楽', '台詞', 'Añadir'], ['Film-音楽', 'Film-台詞', 'Film-Añadir']],
  ['Film', ['Music', 'Voice', 'music'], ['Film-Music-1', 'Film-Voice', 'Film-music-3']],
])('each track of "%s" has a file of its own: %o', (name, tracks, files) => {
  const { sequence } = testTimeline(Object.fromEntries(tracks.map((_track, i) => [`A${i + 1}`, []])));
  sequence.name = name;
  sequence.audioTracks.forEach((track, i) => { track.name = tracks[i]!; });
  expect(planStemTargets(sequence, '/stems').map(({ outputPath }) => outputPath)).toEqual(files.map((file) => `/stems/${file}.wav`));
});
