/*
 * Checks that a project's shaders can be compiled ahead of drawing, and that a faulty one fails
 * alone. The first test goes from a project to shader texts to linked programs; the second hands
 * `Programs` a broken text beside a good one. Both share a WebGL context on a canvas of one pixel,
 * as nothing is drawn, and each disposes of its own `Programs`.
 */
import { afterAll, expect, test } from 'vitest';
import { createClip } from '../../../src/core/model/clip';
import { createProject } from '../../../src/core/model/project';
import { createSequence, defaultSequenceSettings } from '../../../src/core/model/sequence';
import type { Transition } from '../../../src/core/model/transitions';
import { projectShaders } from '../projectShaders';
import { COPY_SHADER } from '../shaders/build';
import { effect } from '../testing/graphs';
import { createContext } from './context';
import { Programs } from './programs';

const gl = createContext(new OffscreenCanvas(1, 1));
afterAll(() => gl.getExtension('WEBGL_lose_context')?.loseContext());

test("a project's shaders are compiled before they are needed, in every form that a draw may take", async () => {
  const project = createProject('Film');
  const sequence = createSequence('Main', defaultSequenceSettings({ workingColorSpace: 'rec2020' }));
  project.sequences[sequence.id] = sequence;
  const [track] = sequence.videoTracks;
  // An effect that nobody knows must neither add a text nor stop the others from being collected.
  track?.clips.push(createClip({ effects: [effect('opacity'), effect('tint'), effect('gaussian-blur'), effect('unheard-of')] }));
  track?.clips.push(createClip({ effects: [effect('median'), effect('motion')] }));
  track?.transitions.push({ effectId: 'cross-dissolve', params: {} } as unknown as Transition);
  const texts = [...projectShaders(project)];
  // Copying, tint and dissolve with pictures that fill the frame or lie in it; the blurs and the motion only filling it, one also carried.
  expect(texts.length).toBe(10);
  expect(texts.filter((text) => text.includes('0.2627')).length).toBe(8);

  const programs = new Programs(gl);
  await programs.compile(texts);
  // The same object must come back for the same text: a program is linked once and then kept.
  for (const text of texts) expect(programs.get(text)).toBe(programs.get(text));
  programs.dispose();
});

test('a shader that is wrong says so every time, and hinders no other', async () => {
  const programs = new Programs(gl);
  const wrong = COPY_SHADER.replace('void main()', 'void main(');
  await programs.compile([wrong, COPY_SHADER]);
  expect(() => programs.get(wrong)).toThrow(/ERROR: 0:\d+/);
  // The second call compiles the text afresh, as the failed program wasn't kept, and must fail in
  // the same way.
  expect(() => programs.get(wrong)).toThrow(/ERROR: 0:\d+/);
  expect(programs.get(COPY_SHADER).has('u_stage')).toBe(true);
  programs.dispose();
});
