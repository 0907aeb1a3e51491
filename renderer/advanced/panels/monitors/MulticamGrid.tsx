/*
 * Shows a tile for each camera of the multi-camera clip that cameraClip finds, and cuts to a
 * camera when its tile is pressed. A tile asks which source frame its camera would give at the
 * playhead and hands that to its own CameraScreen. It follows the store by a subscription instead
 * of by rendering, so a frame that plays needs no new render for its picture. A press selects the
 * clip and then calls switchCamera, and the pressed state comes back from the clip's angle at the
 * playhead.
 */
import { useLayoutEffect, useMemo, useRef } from 'react';
import { t } from '../../../../packages/app-core/i18n/translator';
import type { Clip } from '../../../../src/core/model/clip';
import type { Project, ProjectItem } from '../../../../src/core/model/project';
import { SourceFrameCache } from '../../../media/frames/sourceFrameCache';
import { clipFrameSource } from '../../../model/frameGraph/frameSource';
import { multicamAngleAt } from '../../../model/timeline/multicamAngles';
import { whenRestored } from '../../../ui';
import { cameraClip } from '../../core/commands/subjects';
import { switchCamera } from '../../core/commands/switchCamera';
import { activeSequence } from '../../core/store/edits';
import { selectClips } from '../../core/store/selection';
import { getState, subscribe } from '../../core/store/store';
import { useApp } from '../../core/store/useApp';
import { CameraScreen } from '../../media/playback/cameraScreen';

/**
 * The widest a column may get, in CSS pixels; columns shrink below it when the monitor is narrow.
 */
const MULTICAM_TILE_WIDTH = 160;

/** What the clip shows at a frame with this camera chosen throughout. */
function cameraSource(clip: Clip, angle: number, frame: number) {
  const { project } = getState();
  const sequence = activeSequence();
  // A copy with a single switch at time 0 makes the angle hold for the whole clip. The clip in the
  // project keeps its own switches.
  const chosen = { ...clip, multicam: { ...clip.multicam!, angle, switches: [{ time: 0, angle }] } };
  return sequence && clipFrameSource(project, sequence, chosen, frame);
}

/** What a camera filmed, also where it doesn't run. */
function cameraItem({ items, sequences }: Project, clip: Clip, angle: number): ProjectItem | undefined {
  // Goes from the clip to its item, to the sequence behind that item, and to the first clip on the
  // video track whose index is the angle. A link that is missing gives undefined, not an error.
  const cameras = sequences[items[clip.itemId ?? '']?.sequenceId ?? ''];
  return items[cameras?.videoTracks[angle]?.clips[0]?.itemId ?? ''];
}

interface MulticamTileProps {
  clip: Clip;
  /** From 0. */
  angle: number;
  isActive: boolean;
}

function MulticamTile({ clip, angle, isActive }: MulticamTileProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const screen = useRef<CameraScreen>(null);
  // Prefers the item that runs at the playhead, and falls back to what the camera filmed, so the
  // tile keeps its name while the camera is off.
  const item = useApp(({ project, playhead }) => project.items[cameraSource(clip, angle, playhead)?.itemId ?? ''] ?? cameraItem(project, clip, angle));
  // Layout effects end as the canvas goes: others, such as the timeline's, change the state in that same moment.
  useLayoutEffect(() => {
    // This effect stands before the one that follows the playhead, because effects run in order
    // and the first follow needs the screen.
    const own = screen.current = new CameraScreen(canvas.current!);
    return () => own.dispose();
  }, []);
  useLayoutEffect(() => {
    // Names the last request, so that store changes which don't touch this picture ask for
    // nothing.
    let shown = '';
    const follow = () => {
      const { project, playhead, playback: { playing: isPlaying } } = getState();
      const source = cameraSource(clip, angle, playhead);
      const media = project.items[source?.itemId ?? '']?.media;
      // Before it was switched on, a camera has no picture.
      canvas.current!.style.visibility = source ? '' : 'hidden';
      // Whether the film plays is part of the key: a pause on the same frame asks once more, now
      // for a still picture.
      const wanted = `${source?.itemId} ${source?.sourceFrame} ${isPlaying}`;
      // Without a source the key stays as it was, so coming back to the same frame just uncovers
      // the picture that is still on the canvas.
      if (!source || !media || wanted === shown) return;
      shown = wanted;
      screen.current?.show({ media, seconds: SourceFrameCache.seconds(project, source), isPlaying });
    };
    follow();
    // A restored canvas needs its picture again although the frame is the same, so the key is
    // cleared first.
    const ends = [subscribe(follow), whenRestored(canvas.current!, () => {
      shown = '';
      follow();
    })];
    return () => { for (const end of ends) end(); };
  }, [clip, angle]);
  const number = angle + 1;
  const camera = item?.name ?? t('Camera {n}', { n: number });
  const cut = () => {
    // The clip is selected before the cut, so that of two clips over each other the grid stays
    // with this one.
    selectClips([clip.id]);
    switchCamera(clip.id, angle);
  };
  return (
    <button type="button" aria-pressed={isActive} data-tip={t('{camera} — click to cut to this angle', { camera })} onClick={cut}>
      <canvas ref={canvas} />
      <span className="mv-cut">{number}. {item?.name ?? t('Offline')}</span>
    </button>
  );
}

/** A picture for each camera of the multi-camera clip that is meant under the playhead. A click cuts to it, also while the film plays. */
export function MulticamGrid() {
  const clip = useApp(cameraClip);
  const active = useApp(({ playhead }) => (clip ? multicamAngleAt(clip, playhead) : 0));
  // The count also sets the columns, by its square root rounded up: 2 cameras stand in 2 columns,
  // 5 in 3.
  const count = clip?.multicam?.angleCount ?? 0;
  const angles = useMemo(() => Array.from({ length: count }, (_, angle) => angle), [count]);
  if (!clip) return <p className="monitor-cameras is-empty">{t('No multi-camera clip under the playhead.')}</p>;
  return (
    <div className="monitor-cameras" role="group" aria-label={t('Cameras')} style={{ gridTemplateColumns: `repeat(${Math.ceil(Math.sqrt(count))}, minmax(0, ${MULTICAM_TILE_WIDTH}px))` }}>
      {angles.map((angle) => <MulticamTile key={`${clip.itemId} ${angle}`} clip={clip} angle={angle} isActive={angle === active} />)}
    </div>
  );
}
