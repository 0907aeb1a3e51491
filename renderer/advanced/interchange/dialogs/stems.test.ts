import { expect, test } from 'vitest';
import { filmOf, mixerHere, recordings } from '../../../audio/testing/films';
import { testTimeline } from '../../../model/timeline/testTimeline';
import { planStemTargets, trackAlone } from './stems';

test.each([
  ['My Edit: Final', ['A1', 'a/../b'], ['My_Edit_Final-A1', 'My_Edit_Final-a_.._b']],
  ['Interview.mov', ['A1'], ['Interview-A1']],
  ['Film', ['音楽', '台詞', 'Añadir'], ['Film-音楽', 'Film-台詞', 'Film-Añadir']],
  ['Film', ['Music', 'Voice', 'music'], ['Film-Music-1', 'Film-Voice', 'Film-music-3']],
])('each track of "%s" has a file of its own: %o', (name, tracks, files) => {
  const { sequence } = testTimeline(Object.fromEntries(tracks.map((_track, i) => [`A${i + 1}`, []])));
  sequence.name = name;
  sequence.audioTracks.forEach((track, i) => { track.name = tracks[i]!; });
  expect(planStemTargets(sequence, '/stems').map(({ outputPath }) => outputPath)).toEqual(files.map((file) => `/stems/${file}.wav`));
});

test('a track\'s file holds no other track, also where keyframes mute that one and let it be heard again', async () => {
  const { project, sequence } = filmOf([[{ itemId: 'voice', duration: 30 }], [{ itemId: 'music', duration: 30 }]]);
  sequence.audioTracks[1]!.keyframes = { mute: [{ time: 0, value: 1, interpolation: 'linear' }, { time: 10, value: 0, interpolation: 'linear' }] };
  const mixer = mixerHere(recordings({ voice: () => 0.25, music: () => 0.5 }));
  const middle = async (at: number) => (await mixer.render({ project, sequence: trackAlone(sequence, sequence.audioTracks[at]!.id) }, 0, 30))!.channels[0]!.at(-4800);
  expect([await middle(0), await middle(1)]).toEqual([0.25, 0.5]);
  mixer.dispose();
});
