import { expect, test } from 'vitest';
import { evalNumberParam } from '../../../src/core/model/keyframes';
import { animated, newEffect } from '../effects/effects';
import { addItem } from '../simple/addItem';
import { mainTrack, seqOf } from '../simple/lanes';
import { setSpeed } from '../simple/length';
import { testFilm, testItem } from '../simple/testFilm';
import { buildFrameGraph } from './buildFrameGraph';
import { clipFrameSource } from './frameSource';

/** How far the camera was off in each picture. Of quicker cameras not all pictures are measured: those between are as far off as it seems. */
const offAt = (fps: number, picture: number): number => (fps > 30 ? picture : picture % 2 * 10);

test.each([24, 25, 30, 60, 120].flatMap((fps) => [0.25, 0.5, 1.5, 2].map((rate) => [fps, rate] as const)))(
  'a steadied film of %i frames a second stays steady at %f times its speed, also backwards', (fps, rate) => {
    for (const reverse of [false, true]) {
      const project = testFilm();
      addItem(project, testItem(project, 'shaky', { length: 60, fps }));
      const sequence = seqOf(project);
      const clip = mainTrack(sequence).clips[0]!;
      const measured = Array.from({ length: 60 }, (_, time): [number, number] => [time, offAt(fps, clipFrameSource(project, sequence, clip, time)!.sourceFrame)]);
      clip.effects = [newEffect('warp-stabilizer', undefined, { offsetX: animated<number>(...measured) })];
      setSpeed(project, clip.id, rate, { reverse });
      // The last pictures may lie beyond the last one that was measured.
      const frames = Array.from({ length: clip.duration }, (_, frame) => frame).slice(Math.ceil(2 / rate), -Math.ceil(2 / rate));
      const wrong = frames.flatMap((frame) => {
        const { source, effects, clipTime } = buildFrameGraph(project, sequence, frame).layers[0]!;
        const [off, corrected] = [offAt(fps, source.sourceFrame), evalNumberParam(effects[0]!.params.offsetX, clipTime)];
        return Math.abs(off - corrected) > 0.01 ? [[frame, source.sourceFrame, off, corrected]] : [];
      });
      expect([reverse, wrong]).toEqual([reverse, []]);
    }
  });
