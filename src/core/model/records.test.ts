/*
 * Checks what the factories of the model hand out: records that share no object, ids that stay
 * unique, and the defaults of tracks, effects and parameters. Sharing is tested by identity, as
 * two new records may look alike but must not contain the same list or object. The test of ids
 * replaces `Math.random` for its duration and has to put it back.
 */
import { expect, test } from 'vitest';
import { createCaptionStyle } from './captions';
import { createClip, createMarker } from './clip';
import { createEffectInstance } from './effects';
import { defaultAppearance, defaultResponsive, defaultRoll, defaultTextStyle } from './graphics';
import { newId, reserveIds } from './ids';
import { DEFAULT_LABELS } from './labels';
import { angleParam, boolParam, numberParam, percentParam, pointParam } from './params';
import { createProject } from './project';
import { createSequence, createTrack, defaultSequenceSettings } from './sequence';

/**
 * Has list defaults both with and without keyframes, since a list is what an instance could end up
 * sharing with its definition.
 */
const effect = {
  id: 'blur', name: 'Blur',
  params: [
    pointParam('center', 'Center', [0.5, 0.5]), numberParam('radius', 'Radius', 4, 0, 100),
    boolParam('fast', 'Fast', true, { keyframable: false }), { ...pointParam('still', 'Still', [0, 1]), keyframable: false },
  ],
};

/** Every object inside a record, the record too. */
function partsOf(record: object): object[] {
  // `typeof null` is 'object' as well, so null needs its own check before the recursion.
  const inner = Object.values(record).filter((member): member is object => typeof member === 'object' && member !== null);
  return [record, ...inner.flatMap(partsOf)];
}

test.each<[string, () => object]>([
  ['projects', () => createProject('Film')],
  ['sequences', () => createSequence('Cut', defaultSequenceSettings(), 1, 1)],
  ['clips', () => createClip({ start: 5 })],
  ['markers', () => createMarker()],
  ['effects', () => createEffectInstance(effect)],
  ['titles', () => [defaultAppearance(), defaultTextStyle(), defaultResponsive(), defaultRoll(), createCaptionStyle()]],
])('new %s share nothing, neither with each other nor with a table', (_, create) => {
  const tables = new Set([...partsOf([...DEFAULT_LABELS]), ...partsOf(effect)]);
  const first = new Set(partsOf(create()));
  // A second call of `create` is compared with the first: any object found in both, or in a table,
  // stays in the list and fails the test.
  expect(partsOf(create()).filter((part) => first.has(part) || tables.has(part))).toEqual([]);
});

test('ids count up and never meet one that the open project holds', () => {
  // The last digit.
  const random = Math.random;
  Math.random = () => 0;
  try {
    // Cuts off the prefix and the last digit and reads the rest in base 36: 'clip_1a0' gives 1a,
    // which is 46.
    const counterOf = (id: string) => Number.parseInt(id.slice('clip_'.length, -1), 36);
    for (let i = 0; i < 40; i++) newId();
    expect(counterOf(newId('clip')) + 1).toBe(counterOf(newId('clip')));

    const next = () => newId('link');
    // Forges the id that the following call would give: 'link_150' has the count 15, or 41, so the
    // next is 42, giving 'link_160'.
    const taken = next().replace(/_(.*)0$/, (_, count: string) => `_${(Number.parseInt(count, 36) + 1).toString(36)}0`);
    // The forged id is held as a `linkId` deep inside, so looking at `id` members alone would miss
    // it.
    reserveIds({ sequences: { a: { clips: [{ id: 'clip_1', linkId: taken }] } } });
    expect(next()).not.toBe(taken);
  } finally {
    // Runs even when an expectation fails, or later tests would get zeros for random numbers.
    Math.random = random;
    reserveIds({});
  }
});

test('tracks', () => {
  expect(createTrack('audio', 2)).toMatchObject({
    name: 'A3', targeted: false, height: 44, channelLayout: 'stereo', inserts: [], sends: [], keyframes: {}, outputId: null,
  });
  const { videoTracks, audioTracks } = createSequence('Cut', defaultSequenceSettings(), 1, 0);
  expect([videoTracks.map((track) => [track.name, track.targeted]), audioTracks]).toEqual([[['V1', true]], []]);
});

test('an effect holds a value for each parameter; only one that can\'t be animated holds it bare', () => {
  expect(createEffectInstance(effect).params).toEqual({
    center: { animated: false, value: [0.5, 0.5], keyframes: [] },
    radius: { animated: false, value: 4, keyframes: [] },
    fast: true,
    still: [0, 1],
  });
  // Given `params` replace the defaults as a whole; an empty record isn't filled up.
  expect(createEffectInstance(effect, { params: {} }).params).toEqual({});
});

test('parameters: what is given last holds', () => {
  expect(angleParam('turn', 'Turn')).toEqual({ id: 'turn', name: 'Turn', type: 'angle', default: 0, min: -3600, max: 3600, unit: '°' });
  expect(percentParam('gain', 'Gain', 5, 0, 10, { unit: 'dB' })).toMatchObject({ unit: 'dB', max: 10 });
});
