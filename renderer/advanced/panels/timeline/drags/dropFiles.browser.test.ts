import { expect, test } from 'vitest';
import { allEnded } from '../../../../model/saving/underWay';
import { addressOf } from '../../../../media/testing/files';
import { allTracks } from '../../../../model/timeline/lookup';
import { activeSequence } from '../../../core/store/edits';
import { selectClips } from '../../../core/store/selection';
import { getState, set } from '../../../core/store/store';
import { openForTest } from '../../../core/testing';
import { testCut } from '../testing';
import { dropFiles } from './dropFiles';

/** A film, with sounds on the disk. All but "Wind.wav" are read only once `read` is called. */
function openFilm(): { read(): void; drop(name: string, at: number): Promise<void> } {
  const { project, sequence } = testCut(100, 100);
  let read = (): void => undefined;
  const isRead = new Promise<void>((resolve) => { read = resolve; });
  openForTest(project, {
    'media:expand': (paths: string[]) => paths, 'media:fingerprint': ([path]: string[]) => [path!], 'media:url': () => addressOf('numbered.mp4'), 'sx:media.exists': () => true,
    'sx:prefs.load': () => getState().prefs, 'sx:prefs.save': () => null,
    'sx:media.probe': async ([path]: [string]) => {
      if (!path.endsWith('Wind.wav')) await isRead;
      const audio = [{ index: 0, codec: 'pcm_s16le', channels: 2, sampleRate: 48_000, layout: 'stereo', durationSeconds: 2 }];
      return { path, fileName: path.split('/').at(-1)!, container: 'wav', sizeBytes: 9, durationSeconds: 2, audio };
    },
  });
  set({ focusedPanel: 'timeline' });
  return { read, drop: (name, at) => dropFiles([`/sounds/${name}`], { track: sequence.audioTracks[2]!, at, isInserting: false }) };
}

const selectedNames = () => allTracks(activeSequence()!).flatMap(({ clips }) => clips).filter(({ id }) => getState().selection.clipIds.includes(id)).map(({ name }) => name);

test('a file that is dropped twice before it is read comes into the project once', async () => {
  const { read, drop } = openFilm();
  const drops = [drop('Rain.wav', 0), drop('Rain.wav', 100)];
  read();
  await Promise.all(drops);
  expect(activeSequence()!.audioTracks[2]!.clips.map(({ name, start }) => `${name} ${start}`)).toEqual(['Rain.wav 0', 'Rain.wav 100']);
  expect(Object.values(getState().project.items).filter(({ name }) => name === 'Rain.wav')).toHaveLength(1);
  expect(selectedNames()).toEqual(['Rain.wav']);
});

test('a file that takes its time keeps no other waiting', async () => {
  const { read, drop } = openFilm();
  const slow = drop('Rain.wav', 0);
  await drop('Wind.wav', 100);
  const shown = () => activeSequence()!.audioTracks[2]!.clips.map(({ name }) => name);
  const before = shown();
  read();
  await slow;
  expect([before, shown()]).toEqual([['Wind.wav'], ['Rain.wav', 'Wind.wav']]);
});

test.each<[string, () => void, string[]]>([
  ['another clip', () => selectClips(['b video']), ['b']],
  ['the controls of the selected one', () => set({ focusedPanel: 'effect-controls' }), ['a']],
])('a file that is read late leaves the selection to whoever went on to %s', async (_, goOn, names) => {
  const { read, drop } = openFilm();
  selectClips(['a video']);
  const dropped = drop('Rain.wav', 0);
  goOn();
  read();
  await dropped;
  expect([activeSequence()!.audioTracks[2]!.clips.length, selectedNames()]).toEqual([1, names]);
});

test('whoever changes the editor finds files in the film that were dropped on it before', async () => {
  const { read, drop } = openFilm();
  void drop('Rain.wav', 0);
  read();
  await allEnded('import');
  expect(activeSequence()!.audioTracks[2]!.clips.map(({ name }) => name)).toEqual(['Rain.wav']);
});
