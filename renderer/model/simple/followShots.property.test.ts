import fc from 'fast-check';
import { freeze } from 'immer';
import { expect, test } from 'vitest';
import type { Clip } from '../../../src/core/model/clip';
import type { Project } from '../../../src/core/model/project';
import { UndoHistory } from '../history/undoHistory';
import { applyEdit } from '../store/edit';
import { sourceFrameAt } from '../time/sourceMoment';
import { clipEnd } from '../timeline/lookup';
import { addItem } from './addItem';
import { remove, removeRanges, split } from './cut';
import { freezeFrame } from './freeze';
import { mainTrack, overlayTrack, seqOf } from './lanes';
import { trim } from './length';
import { reorder } from './move';
import { normalise } from './normalise';
import { newProject } from './project';
import { lanesOf, testItem } from './testFilm';
import { addSticker } from './titles/simpleSticker';
import { addText } from './titles/simpleText';

const SHOTS = ['anna', 'bert', 'cleo', 'dora', 'emil'];
/** Frames of each shot, and where in that its name, its sticker and its picture on top begin and end. */
const LENGTH = 300;
const OVER = { name: [30, 150], sticker: [100, 160], photo: [170, 290] } as const;

/** Five people, each with a name, a sticker and a picture on top. */
function startFilm(): Project {
  const project = newProject('Film', '16:9');
  const photo = testItem(project, 'photo', { length: 0 });
  testItem(project, 'new', { length: 80 });
  for (const [i, who] of SHOTS.entries()) {
    const start = i * LENGTH;
    const [shot] = addItem(project, testItem(project, who, { length: 2 * LENGTH }));
    trim(project, shot!.id, 'start', LENGTH / 2);
    trim(project, shot!.id, 'end', -LENGTH / 2);
    const at = ([from, to]: readonly [number, number]) => [start + from, to - from] as const;
    const name = addText(project, 'lower-simple', ...at(OVER.name));
    const sticker = addSticker(project, 'heart', ...at(OVER.sticker));
    const [picture] = addItem(project, photo, { trackId: overlayTrack(seqOf(project)).id, frame: start + OVER.photo[0] });
    trim(project, picture!.id, 'end', OVER.photo[1] - OVER.photo[0] - picture!.duration);
    for (const clip of [name, sticker, picture!]) clip.name = who;
  }
  return freeze(applyEdit(project, normalise) ?? project, true);
}

interface Step {
  shot: number;
  frame: number;
  delta: number;
}

/** A place between two people, or at the film's end. */
function placeBetween(project: Project, frame: number): number {
  const { clips } = mainTrack(seqOf(project));
  const places = [...clips, undefined].flatMap((clip, i) => (i > 0 && clips[i - 1]!.itemId === clip?.itemId ? [] : i));
  return places[frame % places.length]!;
}

const EDITS: Record<string, (project: Project, id: string, step: Step) => unknown> = {
  delete: (project, id) => remove(project, [id]),
  move: (project, id, { frame }) => reorder(project, [id], placeBetween(project, frame)),
  'trim the start': (project, id, { delta }) => trim(project, id, 'start', delta),
  'trim the end': (project, id, { delta }) => trim(project, id, 'end', delta),
  insert: (project, _id, { frame }) => addItem(project, project.items.new!, { index: placeBetween(project, frame) }),
  split: (project, _id, { frame }) => split(project, 4 * frame),
  'remove silences': (project, id, { frame, delta }) => removeRanges(project, id, [[frame, frame + Math.abs(delta)], [frame + 100, frame + 110]]),
  freeze: (project, id, { frame }) => {
    const clip = mainTrack(seqOf(project)).clips.find((each) => each.id === id);
    return clip && freezeFrame(project, id, clip.start + (frame % clip.duration), 1);
  },
};

const piecesOf = (project: Project, who: string): Clip[] => mainTrack(seqOf(project)).clips.filter(({ itemId }) => itemId === who);
const coveredBy = (pieces: readonly Clip[], { start, duration }: Clip): number =>
  pieces.reduce((sum, piece) => sum + Math.max(0, Math.min(clipEnd(piece), start + duration) - Math.max(piece.start, start)), 0);

/** Where in a film a person is seen as at a frame of another one, in which they are seen in one piece. */
function momentOf(before: Project, who: string, frame: number, project: Project): number | undefined {
  const [whole, ...others] = piecesOf(before, who);
  if (!whole || others.length) return undefined;
  const pieces = piecesOf(project, who);
  const source = sourceFrameAt(whole, frame);
  const piece = pieces.find(({ inPoint, duration }) => inPoint <= source && source < inPoint + duration);
  // A picture that is held may come before it or behind it.
  return piece && !pieces.some(({ frameHold }) => frameHold) ? piece.start + source - piece.inPoint : undefined;
}

const clipsOver = (project: Project): Clip[] => seqOf(project).videoTracks.slice(1).flatMap((track) => track.clips);

/** What an edit makes of a clip that lay over somebody. */
function expectWithPerson(before: Project, was: Clip, edited: Clip, project: Project, is: Clip | undefined): void {
  const who = was.name;
  if (!is) {
    expect([who, coveredBy([edited], was) > was.duration / 2]).toEqual([who, true]);
    return;
  }
  const pieces = piecesOf(project, who);
  expect([who, coveredBy(pieces, is)]).toEqual([who, is.duration]);
  const moment = momentOf(before, who, was.start, project);
  // Who is seen for less time takes some of it back, and others are waited for.
  const isHeldBack = pieces.some((piece) => clipEnd(piece) === clipEnd(is)) || clipsOver(project).some((other) => clipEnd(other) === is.start);
  if (!isHeldBack) expect([who, is.start]).toEqual([who, moment ?? is.start]);
}

test('names, stickers and pictures on top stay with whom they were put on, after every step and once it is undone', () => {
  const step = fc.record({ edit: fc.constantFrom(...Object.keys(EDITS)), shot: fc.nat(7), frame: fc.nat(299), delta: fc.integer({ min: -200, max: 200 }) });
  fc.assert(fc.property(fc.array(step, { minLength: 1, maxLength: 10 }), (steps) => {
    const history = new UndoHistory();
    const films = [startFilm()];
    for (const { edit, ...given } of steps) {
      const before = films.at(-1)!;
      const { clips } = mainTrack(seqOf(before));
      const edited = clips[given.shot % clips.length];
      if (!edited) break;
      const project = applyEdit(before, (draft) => void EDITS[edit]!(draft, edited.id, given), normalise)!;
      const now = new Map(clipsOver(project).map((clip) => [clip.id, clip]));
      for (const was of clipsOver(before)) expectWithPerson(before, was, edited, project, now.get(was.id));
      if (project === before) continue;
      history.push(before, edit, films.length * 1000);
      films.push(project);
    }
    for (let project = films.pop()!; films.length; films.pop()) {
      project = history.undo(project)!;
      expect(lanesOf(project)).toEqual(lanesOf(films.at(-1)!));
    }
  }), { numRuns: 300, seed: 7 });
});
