import fc from 'fast-check';
import { freeze } from 'immer';
import { expect, test } from 'vitest';
import type { Clip } from '../../../src/core/model/clip';
import type { EffectInstance } from '../../../src/core/model/effects';
import type { LayerSide } from '../../../src/core/model/frameGraph';
import { evalParam, interpolateKeyframes } from '../../../src/core/model/keyframes';
import type { Project } from '../../../src/core/model/project';
import { animated, newEffect } from '../effects/effects';
import { setFades } from '../effects/fades';
import { setPip } from '../effects/pip';
import { buildFrameGraph } from '../frameGraph/buildFrameGraph';
import { applyEdit } from '../store/edit';
import { sourceFrameAt } from '../time/sourceMoment';
import { TIME_REMAPPING } from '../time/speedRamp';
import { allTracks, clipAt } from '../timeline/lookup';
import { addItem } from './addItem';
import { alone } from './alone';
import { split } from './cut';
import { setKenBurns } from './kenBurns';
import { filmLength, mainTrack, overlayTrack, seqOf, textTracks } from './lanes';
import { setSpeed, trim } from './length';
import { toOverlay } from './move';
import { normalise } from './normalise';
import { testFilm, testItem } from './testFilm';
import { addText } from './titles/simpleText';
import { applyToAllCuts } from './transitions';
import { setVolume } from './volume';

const rounded = (value: unknown): unknown => JSON.parse(JSON.stringify(value, (_, part: unknown) => (typeof part === 'number' ? Number(part.toFixed(6)) : part)));

const effectsAt = (effects: EffectInstance[], time: number) =>
  effects.filter(({ effectId }) => effectId !== TIME_REMAPPING).map(({ effectId, name, params }) =>
  [effectId, name, ...Object.entries(params).map(([id, param]) => [id, evalParam(param, time)])]);

/** A title's layers as they are at a frame of its clip. */
const titleAt = (project: Project, id: string, time: number) => project.graphics[id]!.layers.map(({ keyframes, ...layer }) =>
  ({ ...layer, ...Object.fromEntries(Object.entries(keyframes ?? {}).map(([property, keys]) => [property, interpolateKeyframes(keys, time)])) }));

function sideAt(project: Project, side: LayerSide | undefined) {
  if (!side) return undefined;
  const { source: { path, sourceFrame, graphicId, titleFrame = 0 }, effects, clipTime, placement, opacity } = side;
  return { picture: graphicId ? titleAt(project, graphicId, titleFrame) : [path, sourceFrame], effects: effectsAt(effects, clipTime), placement, opacity };
}

/** All that a frame shows and sounds like, whatever clips it is made of. */
function frameOf(project: Project, frame: number) {
  const sequence = seqOf(project);
  const layers = buildFrameGraph(project, sequence, frame).layers.map(({ transition, source, effects, clipTime, clipId, opacity }) => (transition
    ? [transition.progress, sideAt(project, transition.outgoingSide), sideAt(project, transition.incomingSide)]
    : sideAt(project, { clipId, source, effects, clipTime, opacity })));
  const sounds = sequence.audioTracks.map((track) => {
    const clip = clipAt(track, frame);
    return clip && [clip.itemId, sourceFrameAt(clip, frame), effectsAt(clip.effects, frame - clip.start)];
  });
  return rounded({ layers, sounds });
}

interface Settings {
  fadeIn: number;
  fadeOut: number;
  percent: number;
  rate: number;
  reverse: boolean;
  entrance: 'none' | 'slide' | 'pop' | 'fade';
  drawn: boolean;
}

const settings = fc.record({
  fadeIn: fc.constantFrom(0, 0, 0.3, 1), fadeOut: fc.constantFrom(0, 0, 0.3, 1), percent: fc.constantFrom(0, 50, 100),
  rate: fc.constantFrom(1, 2, 3), reverse: fc.boolean(), entrance: fc.constantFrom('none', 'slide', 'pop', 'fade'), drawn: fc.boolean(),
});

/** Two videos, two photos, an overlay and a title, all with settings that change over time. */
function film(clips: readonly Settings[]): Project {
  const project = testFilm(60, 90, 70);
  const photo = testItem(project, 'photo', { length: 0 });
  for (const index of [1, 3]) addItem(project, photo, { index });
  const sequence = seqOf(project);
  toOverlay(project, mainTrack(sequence).clips.at(-1)!.id);
  const all = [...mainTrack(sequence).clips, ...overlayTrack(sequence).clips];
  all.forEach((clip: Clip, i) => {
    const { fadeIn, fadeOut, percent, rate, reverse, entrance, drawn } = clips[i % clips.length]!;
    setSpeed(project, clip.id, rate, { reverse });
    setFades(sequence, clip, { fadeIn, fadeOut });
    setVolume(sequence, clip, percent);
    if (clip.name === 'photo') setKenBurns(sequence, clip, true);
    if (drawn && clip.name !== 'photo') {
      clip.effects.push(newEffect(TIME_REMAPPING, undefined, { speed: animated<number>([0, 100], [20, 250], [60, 40]) }));
    }
    if (drawn) clip.effects.push(newEffect('opacity', undefined, { opacity: animated<number>([0, 100], [15, 40], [50, 90]) }));
    if (drawn) clip.effects.unshift(newEffect('warp-stabilizer', undefined, { offsetX: animated(...Array.from({ length: 80 }, (_, k): [number, number] => [k, Math.sin(k)])) }));
    if (overlayTrack(sequence).clips.includes(clip)) setPip(sequence, clip, { corner: 'br', size: 40, entrance });
  });
  applyToAllCuts(project, 'dissolve', 0.2);
  addText(project, 'title-clean', 20, 60);
  return freeze(applyEdit(project, normalise)!, true);
}

test('a cut changes no frame of the film, and no sound', () => {
  fc.assert(fc.property(fc.array(settings, { minLength: 6, maxLength: 6 }), fc.nat(), fc.nat(), (clips, which, where) => {
    const project = film(clips);
    const sequence = seqOf(project);
    const all = [...mainTrack(sequence).clips, ...overlayTrack(sequence).clips, ...textTracks(sequence)[0]!.clips];
    const clip = all[which % all.length]!;
    // A half shorter than a transition would shorten that.
    const inside = clip.duration - 12;
    if (inside <= 0) return;
    const edited = applyEdit(project, (draft) => {
      expect(split(draft, clip.start + 6 + where % inside, [clip.id]).length).toBeGreaterThan(0);
    }, normalise)!;
    for (let frame = 0; frame < filmLength(sequence); frame++) expect([frame, frameOf(edited, frame)]).toEqual([frame, frameOf(project, frame)]);
  }), { numRuns: 30, seed: 7 });
});

/** The project with its ids numbered as they come: those of two edits differ. */
function withoutIds(project: Project): string {
  const numbers = new Map<string, number>();
  return JSON.stringify(project).replace(/"[a-z]+_[\w-]+"/g, (id) => {
    if (!numbers.has(id)) numbers.set(id, numbers.size);
    return `"#${numbers.get(id)}"`;
  });
}

test('a cut that is a step of its own makes the same film, and leaves the identity of the other clips', () => {
  fc.assert(fc.property(fc.array(settings, { minLength: 6, maxLength: 6 }), fc.nat(), fc.nat(), (clips, which, where) => {
    const project = film(clips);
    const all = allTracks(seqOf(project)).flatMap((track) => track.clips);
    const clip = all[which % all.length]!;
    const frame = clip.start + where % clip.duration;
    const together = applyEdit(project, (draft) => split(draft, frame, [clip.id]).length > 0);
    const byItself = applyEdit(project, (draft) => alone(draft, [clip.id], (each) => split(each, frame, [clip.id]).length > 0));
    const due = together && withoutIds(together);
    expect(byItself && withoutIds(byItself)).toBe(due);
    const kept = allTracks(seqOf(byItself ?? project)).flatMap((track) => track.clips).filter((each) => all.includes(each));
    expect(kept.length).toBeGreaterThanOrEqual(all.filter(({ linkId, id }) => id !== clip.id && linkId !== clip.linkId).length);
  }), { numRuns: 60, seed: 7 });
});

test('what was measured on the picture stays with it, however the clip is trimmed, cut, sped up or turned round', () => {
  const change = fc.record({ kind: fc.constantFrom('start', 'end', 'speed', 'split'), delta: fc.integer({ min: -40, max: 40 }), reverse: fc.boolean() });
  fc.assert(fc.property(fc.array(change, { minLength: 1, maxLength: 6 }), (changes) => {
    const project = testFilm(200);
    const clip = mainTrack(seqOf(project)).clips[0]!;
    clip.effects = [newEffect('warp-stabilizer', undefined, { offsetX: animated<number>(...Array.from({ length: 200 }, (_, k): [number, number] => [k, k])) })];
    for (const { kind, delta, reverse } of changes) {
      if (kind === 'speed') setSpeed(project, clip.id, 1 + Math.abs(delta) % 4, { reverse });
      else if (kind === 'split') split(project, Math.abs(delta) + 5);
      else trim(project, clip.id, kind as 'start' | 'end', delta);
    }
    for (const piece of mainTrack(seqOf(project)).clips) {
      for (let time = 0; time < piece.duration; time++) {
        const measured = Number(evalParam(piece.effects[0]!.params.offsetX, time));
        // Rounding to whole frames of a fast clip costs up to one of them, once for each change.
        expect(Math.abs(measured - sourceFrameAt(piece, piece.start + time))).toBeLessThanOrEqual(4 * changes.length);
      }
    }
  }), { numRuns: 200, seed: 7 });
});
