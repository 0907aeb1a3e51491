/*
 * Builds a small project in memory for tests, opens it through the test helper and then fills the
 * store around it. The project is completed first: clips, media items, an effect, a transition, a
 * marker, captions and a graphic. Only then are it and the pretended answers handed over, and the
 * selection and the open targets set by the ids made before. The caller gets the pretended main
 * process and those ids.
 */
import { createEffectInstance } from '../../src/core/model/effects';
import { effectById } from '../../src/core/catalogue/effectRegistry';
import { createMarker } from '../../src/core/model/clip';
import type { MediaInfo } from '../../src/core/model/media';
import { rational } from '../../src/core/time/rational';
import type { Answers, PretendedMain } from '../bridge/testing';
import { addTestItem, testClip, testTimeline } from '../model/timeline/testTimeline';
import { applyTransition } from '../model/timeline/transitions';
import { createGraphic, createLayer } from '../model/titles/graphic';
import { setSelection } from './core/store/selection';
import { getState, set } from './core/store/store';
import { openForTest } from './core/testing';
import { createCaptionTrack } from './interchange/captions/captionTrack';

const rate = rational(25);
const MEDIA: MediaInfo = {
  path: '/films/take.mov', fileName: 'take.mov', container: 'mov', sizeBytes: 1e6, durationSeconds: 20,
  video: { index: 0, codec: 'h264', width: 1920, height: 1080, frameRate: rate, pixelAspect: rational(1), fieldOrder: 'progressive', bitDepth: 8, hasAlpha: false, durationSeconds: 20 },
  audio: [{ index: 1, codec: 'aac', channels: 2, sampleRate: 48_000, layout: 'stereo', durationSeconds: 20 }],
};

/**
 * For tests: opens a film that has one of everything, all of it selected and the take in the source monitor, over a main process
 * that answers what is given. Answers the ids, named as dialogs and context menus are given them.
 */
export function openSampleFilm(answers: Answers = {}): { main: PretendedMain; ids: Record<string, string> } {
  // Three clips that touch, at 0–100, 100–200 and 200–300, so there are cuts at 100 and 200. The
  // source has 500 frames, which is 20 seconds at 25 a second, and an in point of 50 leaves
  // material before each clip as well as after it. Picture and sound that start together share a
  // link id, since it is made from the start alone.
  const clips = (track: string) => [0, 100, 200].map((start) => testClip(start, start + 100, {
    id: `${track} ${start}`, itemId: 'take', name: 'Ridge walk.mov', kind: track === 'V1' ? 'video' : 'audio', linkId: `link ${start}`, inPoint: 50, sourceDuration: 500,
  }));
  // V2 and A2 stay empty, so tests also have tracks without clips.
  const context = testTimeline({ V1: clips('V1'), V2: [], A1: clips('A1'), A2: [] });
  const { project, sequence } = context;
  // Two items with the same name and different ids. Each gets its own outer media object, while
  // the stream descriptions inside are still shared. The clips refer to the first one only.
  for (const id of ['take', 'second take']) addTestItem(context, { id, name: 'Ridge walk.mov', media: { ...MEDIA }, frameRate: rate, parentId: project.rootBinId });
  const [track, soundTrack] = [sequence.videoTracks[0]!, sequence.audioTracks[0]!];
  const clip = track.clips[0]!;
  const effect = createEffectInstance(effectById('gaussian-blur')!);
  clip.effects.push(effect);
  // Lies on the cut between the first two clips. The result may be missing, which the selection
  // and the ids below allow for.
  const transition = applyTransition(sequence, { effectId: 'cross-dissolve', trackId: track.id, cutAt: 100, durationFrames: 20 });
  const marker = createMarker({ name: 'Chapter', start: 50 });
  sequence.markers.push(marker);
  const cue = { id: 'cue', start: 0, duration: 50, text: 'We left before sunrise.' };
  // The second caption copies the first but for its id and start: they cover frames 0–50 and
  // 60–110, with a gap of 10 between them.
  const captions = createCaptionTrack({ cues: [cue, { ...cue, id: 'next cue', start: 60 }] });
  sequence.captionTracks.push(captions);
  const graphic = createGraphic('Title');
  const layer = createLayer('text');
  graphic.layers.push(layer);
  project.graphics[graphic.id] = graphic;
  // The playhead at 40 lies between the in and out points, and all three are inside the first
  // clip.
  sequence.inPoint = 20;
  sequence.outPoint = 80;
  sequence.playhead = 40;

  const main = openForTest(project, answers);
  // Comes after the opening, as these ids belong to the project that is opened there.
  setSelection({
    clipIds: [clip.id], focusedClipId: clip.id, itemIds: ['take', 'second take'], layerIds: [layer.id], cueIds: [cue.id, 'next cue'],
    transitionIds: transition ? [transition.id] : [],
  });
  // The rest of the source monitor's state is kept. Empty lists and no menu let a test count what
  // it opens itself.
  set({
    source: { ...getState().source, itemId: 'take' }, captionTrackId: captions.id, graphicsTarget: { clipId: clip.id, documentId: graphic.id },
    dialogs: [], toasts: [], contextMenu: null,
  });
  // Where two things are selected, such as items and captions, the ids name the first. The effect
  // has two: one for its instance on the clip, one for its kind in the catalogue.
  return {
    main,
    ids: {
      clipId: clip.id, trackId: track.id, soundTrackId: soundTrack.id, itemId: 'take', effectInstanceId: effect.id, effectId: effect.effectId, transitionId: transition?.id ?? '',
      markerId: marker.id, cueId: cue.id, layerId: layer.id,
    },
  };
}
