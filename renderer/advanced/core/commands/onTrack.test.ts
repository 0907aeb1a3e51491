/*
 * Takes a film whose song ducks under a voice-over through one gain edit while a track is flipped
 * and one after it is flipped back. The song has to be lowered at the end, and still after both
 * edits are undone.
 */
import { expect, test } from 'vitest';
import type { Sequence } from '../../../../src/core/model/sequence';
import { addItem, addVoiceOver } from '../../../model/simple/addItem';
import { isLowered, setDucking } from '../../../model/simple/ducking';
import { musicTrack } from '../../../model/simple/lanes';
import { normalise } from '../../../model/simple/normalise';
import { testFilm, testItem } from '../../../model/simple/testFilm';
import { activeSequence, adjustProject, mutate, undo } from '../store/edits';
import { openForTest } from '../testing';
import { flipping } from './onTrack';

const voiceOver = ({ audioTracks }: Sequence) => audioTracks.find(({ clips }) => clips.some(({ itemId }) => itemId === 'talk'))!;

test.each([['solo', musicTrack], ['muted', voiceOver]] as const)('music still makes room for speech after an edit while a track was %s for a moment', (name, trackOf) => {
  const project = testFilm(300);
  const [song] = addItem(project, testItem(project, 'song', { picture: false }));
  setDucking(song!, true);
  addVoiceOver(project, testItem(project, 'talk', { picture: false, length: 60 }), 100);
  normalise(project);
  openForTest(project);
  const isMakingRoom = () => isLowered(musicTrack(activeSequence()!).clips[0]!);
  // `adjustProject` makes no step, so the two undos below take back the two gain edits and not the
  // flips.
  const flip = () => adjustProject(flipping(trackOf(activeSequence()!).id, name));
  const edit = (gain: number) => mutate(`Gain ${gain}`, (_, sequence) => { musicTrack(sequence!).clips[0]!.gainDb = gain; });
  expect(isMakingRoom()).toBe(true);
  flip();
  // The voice-over is silent at this point: either its own track is muted, or the song's is
  // soloed.
  edit(-3);
  flip();
  edit(-4);
  expect(isMakingRoom()).toBe(true);
  undo();
  undo();
  expect(isMakingRoom()).toBe(true);
});
