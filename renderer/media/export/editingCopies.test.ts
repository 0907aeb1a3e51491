import { afterAll, expect, test } from 'vitest';
import { buildMixGraph } from '../../audio/mix/mixGraph';
import { peakOf } from '../../audio/kernels/levels';
import { filmOf, mixerHere, recordings } from '../../audio/testing/films';
import { heardWithCopies, withCopies, withOriginals } from './editingCopies';

test.each([
  ['a stereo film', [2], 'copy.webm', [0, 1]],
  ['surround sound', [6], 'film.mts', [0, 1, 2, 3, 4, 5]],
  ['two microphones', [1, 1], 'film.mts', [0, 1]],
])('%s is heard whole, also where there is an editing copy, which may have two channels', (_, streams, file, wanted) => {
  const { project, sequence } = filmOf([[{ itemId: 'film.mts', duration: 10 }]]);
  const item = project.items['film.mts']!;
  item.proxyPath = 'copy.webm';
  item.media!.audio = streams.map((channels, index) => ({ ...item.media!.audio[0]!, index, channels, layout: '' }));
  const heard = (whole: typeof project) => buildMixGraph(whole, sequence, 0, 10).sources.map(({ path, channels }) => [path, channels.wanted]);
  expect(heard(project)).toEqual([[file, wanted]]);
  expect(heard(withOriginals(project))).toEqual([['film.mts', wanted]]);
  expect(heard(withCopies(project))).toEqual([['copy.webm', [0, 1]]]);
  item.hasSilentProxy = true;
  expect(heard(project)).toEqual([['film.mts', wanted]]);
});

const mixer = mixerHere(recordings({ 'copy.webm': () => 0.2, 'silent.webm': () => 0 }));
afterAll(() => mixer.dispose());

test.each([
  ['away', 'a copy', 'game.mkv', { proxyPath: 'copy.webm' }, 0.2],
  ['away', 'a silent copy', 'game.mkv', { proxyPath: 'silent.webm', hasSilentProxy: true }, 0],
  ['forgotten', 'a copy', '', { proxyPath: 'copy.webm' }, 0.2],
  ['forgotten', 'a silent copy', '', { proxyPath: 'silent.webm', hasSilentProxy: true }, 0],
])('a recording of game, microphone and chat whose file is %s is heard once from %s', async (_, _copy, path, copy, level) => {
  const { project, sequence } = filmOf([[0, 1], [2, 3], [4, 5]].map((channelMap) => [{ itemId: 'game.mkv', duration: 10, channelMap }]));
  const item = Object.assign(project.items['game.mkv']!, copy);
  item.media!.path = path;
  item.media!.audio = [0, 1, 2].map((index) => ({ ...item.media!.audio[0]!, index }));
  const heard = await mixer.render({ project: heardWithCopies(project, new Set(['game.mkv'])), sequence }, 0, 10, { strict: true });
  expect(heard!.channels.map(peakOf)).toEqual([expect.closeTo(level, 5), expect.closeTo(level, 5)]);
});
