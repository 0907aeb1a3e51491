import { expect, test } from 'vitest';
import { rational } from '../../../src/core/time/rational';
import { itemDurationFrames } from '../timeline/items';
import { layout, testClip, testTimeline } from '../timeline/testTimeline';
import { createGraphic } from './graphic';
import { placeTitle } from './placeTitle';

const LONG = [0, 1000] as const;
const BEFORE = [0, 100] as const;

test.each<{ case: string; tracks: Record<string, readonly [number, number] | null>; wanted?: string; locked?: string; hidden?: string; at: string }>([
  { case: 'on top of all', tracks: { V1: LONG, V2: null, V3: null }, at: 'V3' },
  { case: 'not under a clip that would hide it', tracks: { V1: LONG, V2: null, V3: LONG }, at: 'V4' },
  { case: 'below a locked track', tracks: { V1: LONG, V2: null, V3: null }, locked: 'V3', at: 'V2' },
  { case: 'on the wanted track', tracks: { V1: BEFORE, V2: null }, wanted: 'V1', at: 'V1' },
  { case: 'on the nearest free one above it', tracks: { V1: LONG, V2: LONG, V3: null, V4: null }, wanted: 'V1', at: 'V3' },
  { case: 'not on a locked one', tracks: { V1: null, V2: null }, wanted: 'V1', locked: 'V1', at: 'V2' },
  { case: 'not on a hidden one', tracks: { V1: LONG, V2: null, V3: null }, hidden: 'V3', at: 'V2' },
  { case: 'on a new one where all are busy', tracks: { V1: LONG, V2: LONG }, wanted: 'V1', at: 'V3' },
])('a title goes $case', ({ tracks, wanted, locked, hidden, at }) => {
  const context = testTimeline(Object.fromEntries(Object.entries(tracks).map(([name, span]) => [name, span ? [testClip(...span)] : []])));
  const named = (name?: string) => context.sequence.videoTracks.find((track) => track.name === name);
  if (locked) named(locked)!.locked = true;
  if (hidden) named(hidden)!.hidden = true;
  context.sequence.playhead = 100;

  const clip = placeTitle(context, createGraphic('Names'), { trackId: named(wanted)?.id })!;
  expect(named(at)!.clips).toContain(clip);
  expect(layout(context, at)).toContain('100-225@0');
});

test('a title keeps its length when it is used again', () => {
  const context = testTimeline({ V1: [] });
  context.sequence.settings.timebase = rational(30000, 1001);
  const graphic = createGraphic('Credits');
  const clip = placeTitle(context, graphic, { at: 10, seconds: 20 })!;
  const item = context.project.items[clip.itemId!]!;
  expect([clip.start, clip.duration, itemDurationFrames(context.project, item, rational(25))]).toEqual([10, 599, 500]);
  expect(context.project.graphics[item.graphicId!]).toBe(graphic);
  expect(context.project.items[context.project.rootBinId]!.children).toContain(item.id);
});
