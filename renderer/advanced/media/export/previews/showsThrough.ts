import type { Film } from '../../../../audio/soundMixer';
import { openMediaUrl } from '../../../../bridge/files';
import { prepareProject } from '../../../../media/export/exportedProject';
import { filmedBy } from '../../../../media/export/filmedFrames';
import { PixelCamera } from '../../../../media/export/pixelCamera';
import { SourceFrameCache } from '../../../../media/frames/sourceFrameCache';
import { withClipsBetween, withOnlyShown } from '../../../../model/housekeeping/usedItems';
import { clipEnd } from '../../../../model/timeline/lookup';
import { exportDrawer, exportRenderer } from '../exportDrawer';

/** Pixels of the longer side of the pictures that are looked at. */
const SIDE = 160;
/** Pictures that are looked at, at most. */
const MOST = 12;
/** The share of a picture that has to be transparent: its very edges may be where it fills the frame. */
const LEAST = 0.005;

/** Frames in the middle between any two at which a clip begins or ends, spread over the range. */
function moments({ sequence }: Film, from: number, to: number): number[] {
  const edges = sequence.videoTracks.flatMap(({ clips }) => clips.flatMap((clip) => [clip.start, clipEnd(clip)])).filter((frame) => frame > from && frame < to);
  const bounds = [...new Set([from, ...edges, to])].sort((a, b) => a - b);
  const middles = bounds.slice(1).map((end, i) => Math.floor((bounds[i]! + end) / 2));
  const step = Math.max(1, middles.length / MOST);
  return middles.filter((_, i) => Math.floor(i / step) !== Math.floor((i - 1) / step));
}

function isTransparent({ data }: ImageData): boolean {
  let clear = 0;
  for (let at = 3; at < data.length; at += 4) if (data[at]! < 128) clear++;
  return clear > LEAST * data.length / 4;
}

/** Whether the background of monitors shows through somewhere in a range, told by a few small pictures of it. */
export async function showsThrough(film: Film, from: number, to: number): Promise<boolean> {
  const { project, sequence } = film;
  const { frameWidth, frameHeight } = sequence.settings;
  const scale = SIDE / Math.max(frameWidth, frameHeight);
  const frames = new SourceFrameCache(openMediaUrl);
  try {
    const shown = await prepareProject(withOnlyShown(project, withClipsBetween(project, sequence, from, to)), frames);
    const shot = { project: shown, sequence, width: Math.max(2, Math.round(frameWidth * scale)), height: Math.max(2, Math.round(frameHeight * scale)) };
    const camera = new PixelCamera(shot, frames, exportDrawer(exportRenderer()), 'transparent');
    const looks = moments(film, from, to).map((frame) => ({ start: frame, end: frame + 1 }));
    for await (const picture of filmedBy(camera, shot, looks, frames)) if (isTransparent(picture)) return true;
    return false;
  } finally {
    frames.dispose();
  }
}
