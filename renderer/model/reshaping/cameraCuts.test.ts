import { expect, test } from 'vitest';
import { applyDefaultTransitionAtPlayhead, placeTransition } from '../attributes/placeTransition';
import type { EditContext } from '../timeline/edit';
import { editPointTarget } from '../timeline/editPoint';
import { editPoints } from '../timeline/editPoints';
import { enableMulticam, multicamAngleAt } from '../timeline/multicamAngles';
import { followCameras } from '../timeline/multicamSound';
import { snapFrame } from '../timeline/snap';
import { layout, testClip, testTimeline } from '../timeline/testTimeline';
import { defaultTransitionSettings } from '../timeline/transitions';
import { cutAtCamera, rollCameras, switchCameraAngle } from './cameraCuts';
import { extendEditToPlayhead } from './trimToPlayhead';

/** Three cameras, of which the second is seen from frame 140 on and the first again from 180 on. The sound follows. */
function interview(): EditContext {
  const fields = { itemId: 'cameras', linkId: 'shot', inPoint: 50 };
  const context = testTimeline({ V1: [testClip(100, 300, { id: 'picture', ...fields })], A1: [testClip(100, 300, { id: 'sound', ...fields })] });
  for (const { clips } of [...context.sequence.videoTracks, ...context.sequence.audioTracks]) enableMulticam(clips[0]!, 3);
  switchCameraAngle(context, 'picture', 140, 1);
  switchCameraAngle(context, 'picture', 180, 0);
  followCameras(context.sequence);
  return context;
}

/** The frames at which another camera is seen, and heard. */
function changes({ sequence }: EditContext): number[][] {
  followCameras(sequence);
  return [sequence.videoTracks[0]!, sequence.audioTracks[0]!].map((track) => editPoints(track).filter((point) => point > 100 && point < 300));
}

test('a change of the camera is an edit point for whoever looks for one', () => {
  const { sequence } = interview();
  expect(editPoints(sequence.videoTracks[0]!)).toEqual([100, 140, 180, 300]);
  expect([editPointTarget(sequence, 150), snapFrame(sequence, 183, 5)]).toEqual([{ trackId: sequence.videoTracks[0]!.id, cutAt: 140 }, 180]);
});

test('a change of the camera rolls between its neighbours, whichever of picture and sound is pulled', () => {
  const context = interview();
  rollCameras(context, 'picture', 140, 12);
  expect(changes(context)).toEqual([[152, 180], [152, 180]]);
  rollCameras(context, 'sound', 180, -90);
  expect(changes(context)).toEqual([[152, 153], [152, 153]]);
  rollCameras(context, 'picture', 152, -500);
  expect(changes(context)).toEqual([[101, 153], [101, 153]]);
  // The clip's own ends don't move.
  rollCameras(context, 'picture', 300, -10);
  context.sequence.playhead = 160;
  extendEditToPlayhead(context);
  expect([changes(context)[0], layout(context, 'V1'), layout(context, 'A1')]).toEqual([[101, 160], ['100-300@50'], ['100-300@50']]);
});

test.each<[string, (context: EditContext) => void]>([
  ['at the playhead', ({ sequence }) => { applyDefaultTransitionAtPlayhead(sequence, 'video', defaultTransitionSettings(), 25); }],
  ['on a chosen clip', (context) => { placeTransition(context, 'cross-dissolve', ['picture', 'sound'], defaultTransitionSettings()); }],
])('a dissolve %s joins two cameras where they change: the picture is cut there, and its sound goes on', (_, place) => {
  const context = interview();
  const { sequence } = context;
  sequence.playhead = 143;
  place(context);
  const [{ clips, transitions }] = sequence.videoTracks as [typeof sequence.videoTracks[0]];
  expect([layout(context, 'V1'), layout(context, 'A1')]).toEqual([['100-140@50', '140-300@90'], ['100-300@50']]);
  expect(transitions).toMatchObject([{ cutAt: 140, side: 'both', start: 128, duration: 25 }]);
  // Each of them goes on with its own camera below the dissolve.
  expect([multicamAngleAt(clips[0]!, 150), multicamAngleAt(clips[1]!, 130), changes(context)[1]]).toEqual([0, 1, [140, 180]]);
  // There is nothing left to cut.
  expect(cutAtCamera(sequence, sequence.videoTracks[0]!, 140)).toBe(false);
});
